/*
 * Holds a fixed table of invented posts and turns its rows into full posts on request. Small
 * helpers build the media, links and pin fields while the table is set up at load; inventedPosts
 * later adds an id, the author and both modes to each row. Ages stay relative, as minutes before
 * now, whereas pin times are already fixed dates. The objects are new on each call, but nested
 * values such as media arrays are shared between calls, so callers must not change them.
 */
import { embeddedAddresses } from '../addresses.ts';
import { PEOPLE, type Person } from './people.ts';

/**
 * The first row, [1, 'social', 3, …], becomes post-01 by PEOPLE[0], with 'social' in both modes
 * and minutesAgo 3. Its other fields are spread in last, so a row that named one of these would
 * override it.
 */
interface InventedPost {
  /**
   * Made from the row's position, counted from 1 and padded to two digits. A row inserted in the
   * middle shifts the ids of all after it; new ones at the end leave them alone.
   */
  id: string;
  /**
   * The whole entry from PEOPLE. Rows name it by number counted from 1, so PEOPLE needs at least
   * six entries in a steady order.
   */
  author: Person;
  /**
   * An age, not a time: whoever stores the post has to subtract it from now. 1150 means 19 hours
   * and 10 minutes ago. The rows run from newest to oldest.
   */
  minutesAgo: number;
  mode: string;
  /**
   * Equal to mode in all rows, since none sets its own.
   */
  originMode: string;
  /**
   * Missing where a row has only a title and media, as in "Rehearsal".
   */
  body?: string;
  /**
   * Takes in title, media, counts, pin fields and the rest. The compiler doesn't check their names
   * or types, so a misspelled count in a row goes unnoticed here.
   */
  [field: string]: unknown;
}

/**
 * Both forms occur in the rows: "Market haul" gives a bare address, the others an object. Code
 * that reads media has to cope with either.
 */
type Media = string | { type: string; url: string; poster?: string };

const picture = (name: string): Media => ({ type: 'image', url: `/uploads/pictures/${name}.webp` });
/**
 * Film and poster share one name, so a new clip needs two files: 'tide' stands for tide.mp4 and
 * tide.webp.
 */
const clip = (name: string): Media => ({ type: 'video', url: `/uploads/clips/${name}.mp4`, poster: `/uploads/clips/${name}.webp` });
const tune: Media = { type: 'audio', url: '/uploads/evening-tune.mp3' };
/**
 * These links go into the body text and not into media, so they have to be found in the text to be
 * shown as more than words.
 */
const watch = (id: string) => `https://${embeddedAddresses.KT_VIDEO_SITE}/watch?v=${id}`;
const listen = (id: string) => `https://${embeddedAddresses.KT_MUSIC_SITE}/track/${id}`;
/**
 * Spread into a row, so its fields lie beside title and body. It runs when the table is built,
 * hence the hours count from the start of the backend and not from the call of inventedPosts:
 * 'Gold' with 3 expires three hours after loading.
 */
const pinned = (tier: string, hours: number) => ({
  isPinned: true,
  pinStatus: 'active',
  pinTier: tier,
  pinDurationHours: hours,
  pinStartedAt: new Date().toISOString(),
  pinExpiresAt: new Date(Date.now() + hours * 3_600_000).toISOString(),
});

/**
 * One body with real line breaks, seven lines in all, for the way long texts are shown.
 */
const LONG = [
  'What I pack for a night walk:',
  '1. A lamp that can be dimmed',
  '2. Something warm, even in June',
  '3. Half a sandwich; the other half is for whoever forgot theirs',
  '4. A map on paper',
  '5. Time',
  'Nobody who reads this exists, and neither do I. The list still works.',
].join('\n');

/** Who (by number), where, how long ago, and what. */
const POSTS: Array<[author: number, mode: string, minutesAgo: number, post: Record<string, unknown>]> = [
  [1, 'social', 3, { title: 'Harbor after rain', body: 'Everything shines for ten minutes. I am invented, the light is not.', media: [picture('harbor')], positiveMirzoCount: 42, shareCount: 3 }],
  [2, 'work', 9, { body: 'New sign for the corner bakery is up. Two weeks of arguing about one letter.', media: [picture('studio')], positiveMirzoCount: 18, commentCount: 4 }],
  [3, 'friends_family', 16, { title: 'Sunday table', body: 'Twelve chairs, eleven answers. Who is the twelfth?', positiveMirzoCount: 9, commentCount: 6 }],
  [4, 'social', 24, { title: 'Lanterns', body: 'Took the long way home.', media: [clip('lanterns')], positiveMirzoCount: 77, shareCount: 12 }],
  [5, 'work', 31, { title: 'Open for three more routes', body: 'Walks of two hours for groups of up to eight.', ...pinned('Gold', 30), media: [picture('hills')], positiveMirzoCount: 12 }],
  [1, 'social', 44, { body: LONG, positiveMirzoCount: 31, negativeMirzoCount: 1 }],
  [2, 'social', 58, { body: `Made this while the paint dried ${watch('tide')}`, positiveMirzoCount: 15 }],
  [4, 'friends', 75, { body: `On repeat since Tuesday ${listen('evening1')}`, positiveMirzoCount: 22 }],
  [3, 'social', 90, { title: 'Market haul', media: ['/uploads/pictures/market.webp'], positiveMirzoCount: 26 }],
  [5, 'social', 110, { title: 'Above the fog', body: 'Left at four, worth every yawn.', media: [picture('hills'), picture('harbor')], positiveMirzoCount: 51 }],
  [4, 'work', 130, { title: 'Drum lessons', body: 'First one is free, the second one is louder.', ...pinned('Silver', 9), media: [clip('ember')], positiveMirzoCount: 8 }],
  [1, 'friends', 150, { body: 'Does anybody still have my blue umbrella?', commentCount: 3, positiveMirzoCount: 4 }],
  [2, 'work', 185, { title: 'Invoice template', body: 'One page, no adjectives. Ask and I send it.', positiveMirzoCount: 13, shareCount: 5 }],
  [4, 'social', 210, { title: 'Evening tune', body: 'Eight seconds of practice.', media: [tune], positiveMirzoCount: 19 }],
  [3, 'friends_family', 240, { body: 'Grandmother found the recipe. It was in the recipe book.', positiveMirzoCount: 61 }],
  [5, 'social', 275, { title: 'Tide table', body: 'Low at seven, high at one.', media: [clip('tide')], positiveMirzoCount: 34, shareCount: 2 }],
  [1, 'social', 320, { title: 'Rooftop season', body: 'Bring a chair.', media: [picture('rooftop')], ...pinned('Gold', 3), positiveMirzoCount: 46 }],
  [2, 'business', 360, { title: 'Shop window for rent', body: 'Small, bright, next to the bakery.', media: [picture('studio')], positiveMirzoCount: 6 }],
  [3, 'social', 420, { body: 'Question of the day: soup first or bread first?', commentCount: 14, positiveMirzoCount: 12, negativeMirzoCount: 3 }],
  [4, 'friends', 480, { title: 'Rehearsal', media: [clip('ember')], positiveMirzoCount: 17 }],
  [5, 'work', 560, { body: 'Wrote down every path I planned this year. There are forty-one.', positiveMirzoCount: 21 }],
  [1, 'social', 640, { title: 'Reshared: above the fog', body: 'Going there next week.', sharedByUserId: PEOPLE[4]!.id, media: [picture('hills')], positiveMirzoCount: 10 }],
  [2, 'social', 700, { title: 'Sponsored', body: 'Shop signs painted by hand. An advert, as invented as the shop.', isAd: true }],
  [2, 'friends', 760, { body: 'Helping Otis move on Saturday. I am Otis.', positiveMirzoCount: 28 }],
  [3, 'work', 840, { title: 'Catering, small', body: 'Up to twenty people, three dishes.', media: [picture('market')], ...pinned('Bronze', 60), positiveMirzoCount: 7 }],
  [4, 'social', 930, { body: 'Counting to four is harder than it sounds.', positiveMirzoCount: 33 }],
  [5, 'friends_family', 1020, { title: 'Sister visits', body: 'She says the map is wrong. The map is right.', positiveMirzoCount: 14 }],
  [1, 'social', 1150, { title: 'Blue hour', media: [picture('harbor'), clip('lanterns')], positiveMirzoCount: 58 }],
  [2, 'work', 1300, { body: 'Looking for somebody who paints letters by hand.', commentCount: 2, positiveMirzoCount: 5 }],
  [3, 'social', 1480, { title: 'Leftovers', body: 'A list of what became of Sunday.', positiveMirzoCount: 11 }],
  [4, 'work', 1700, { title: 'Available as a drummer', body: 'Weddings, openings, long silences.', positiveMirzoCount: 9 }],
  [5, 'social', 2000, { body: `How to fold a map ${watch('lanterns')}`, positiveMirzoCount: 44, shareCount: 9 }],
  [1, 'friends', 2400, { body: 'The umbrella is back. Thank you, whoever you are.', positiveMirzoCount: 36 }],
  [2, 'social', 2900, { title: 'Before and after', media: [picture('studio'), picture('rooftop')], positiveMirzoCount: 25 }],
  [3, 'friends_family', 3600, { title: 'New cousin', body: 'Eight pounds, no name yet.', positiveMirzoCount: 88 }],
  [4, 'social', 4700, { title: 'Ember', body: 'Last fire of the season.', media: [clip('ember')], positiveMirzoCount: 30 }],
  [5, 'work', 6500, { title: 'Winter routes', body: 'Short, flat, with a café at the end.', media: [picture('hills')], positiveMirzoCount: 16 }],
  [1, 'social', 9800, { body: 'First post. Hello! Everybody here is invented, so be as shy as you like.', positiveMirzoCount: 102 }],
  [6, 'social', 13000, { body: 'They suspend me every time. I only wanted to test the clock.', negativeMirzoCount: 12 }],
  [2, 'work', 20000, { title: 'Opened the studio', body: 'One desk, two lamps.', positiveMirzoCount: 40 }],
];

/** Posts of every kind that the platform knows. */
export const inventedPosts = (): InventedPost[] =>
  POSTS.map(([author, mode, minutesAgo, post], index) => ({
    id: `post-${String(index + 1).padStart(2, '0')}`,
    author: PEOPLE[author - 1]!,
    mode,
    originMode: mode,
    minutesAgo,
    ...post,
  }));
