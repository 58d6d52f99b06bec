/*
 * Lets invented drivers take part through the same records as real ones. At the start they and
 * their posts are put into the database if missing; the first position that a phone reports then
 * gives the posts their places. After that they live from the news: each request, message or first
 * post sets off a delayed reaction. Since their own actions can raise news as well, the listeners
 * ignore what invented drivers do. The order of `ids` is that of `DRIVERS`, and an id is matched
 * to its texts by index.
 */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Express } from 'express';
import { type LatLng, pointAt } from '../../lib/geo.ts';
import { profileRecords } from '../account/profile-records.ts';
import type { Records } from '../database.ts';
import type { DriverRecords } from '../drivers.ts';
import { type Fields, readPosition } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { storeMedia } from '../media/stored-media.ts';
import { ifThereIsRoom } from '../room.ts';
import type { Streets } from '../streets.ts';
import type { Connections } from './connections.ts';
import { betweenDrivers, type Messages } from './messages.ts';
import type { SocialNews } from './news.ts';

interface InventedPost {
  /**
   * Also the key by which a stored post is found again when it gets its place. Change it, and
   * posts that were stored under the old caption but not yet placed stay without one.
   */
  caption: string;
  picture: string;
  minutesAgo: number;
  /** Where it is from the first phone that says where it is. */
  way: [bearing: number, metres: number];
  /**
   * A shared post also becomes a destination to drive to.
   */
  isShared: boolean;
}

/**
 * Answers are given in order, and the last one is repeated from then on.
 */
interface InventedDriver {
  name: string;
  posts: InventedPost[];
  answers: string[];
}

/**
 * The index of a driver is part of the stored holder, so add new ones at the end: in another
 * order, known ids would get somebody else's answers. Changed names or posts don't reach a
 * database that has the driver already.
 */
const DRIVERS: InventedDriver[] = [
  {
    name: 'Maya Lind (invented)',
    posts: [
      { caption: 'The whole ridge is glowing. Worth ten minutes of detour.', picture: 'dusk', minutesAgo: 18, way: [65, 3200], isShared: true },
      { caption: 'Rest stop by the lake: free parking, clean water, quiet.', picture: 'lake', minutesAgo: 1500, way: [150, 5200], isShared: true },
    ],
    answers: [
      'Hi! I am an invented driver, here so that you can try out messages by yourself.',
      'I answer everything, but I have nothing to say. Invite a friend: any phone in your network can open the app.',
      'Still here, still invented. Drive safely!',
    ],
  },
  {
    name: 'Theo Marsh (invented)',
    posts: [
      { caption: 'Thick fog in the low parts. Lights on, and leave room.', picture: 'fog', minutesAgo: 95, way: [300, 2600], isShared: false },
      { caption: 'Rain all evening. The left lane holds water.', picture: 'rain', minutesAgo: 660, way: [215, 1900], isShared: false },
    ],
    answers: ['Thanks for writing! Nobody sits behind this wheel, though: I am invented.', 'Good to know. Eyes on the road!'],
  },
];

/**
 * The longest list decides, here three. Counting up to it is enough, since the index is capped at
 * each driver's last answer anyway.
 */
const MOST_ANSWERS = Math.max(...DRIVERS.map(({ answers }) => answers.length));
/** What people need before they look at their phone again. */
const ANSWER_MS = 2000;
const HOLDER = 'invented-driver-';

interface Social {
  streets: Streets;
  drivers: DriverRecords;
  connections: Connections;
  messages: Messages;
  news: SocialNews;
}

/**
 * Company for whoever tries the app alone: a few invented drivers, named so, who have posted, accept every request and
 * answer every message.
 */
export function inventedDrivers(app: Express, records: Records, { streets, drivers, connections, messages, news }: Social): void {
  const ids = DRIVERS.map((driver, index) => settle(records, drivers, driver, index));
  placePosts(app, records, streets, ids);

  // No more than there are words for: somebody may have written for hours.
  const countAnswers = records
    .prepare<{ driver: string; other: string }, number>(`
      SELECT COUNT(*) FROM (SELECT 1 FROM direct_messages WHERE ${betweenDrivers('@other')} AND sender = @driver LIMIT ${MOST_ANSWERS})`)
    .pluck();
  // Stops at two, which is enough to tell a first post from a later one.
  const countPosts = records
    .prepare<[string], number>("SELECT COUNT(*) FROM (SELECT 1 FROM posts WHERE kind = 'ride' AND driver = ? LIMIT 2)")
    .pluck();
  const comment = records.prepare(`
    INSERT INTO feed_comments (id, target_type, target_id, driver, body, created_at) VALUES (?, 'ride_post', ?, ?, 'Thanks for sharing!', ?)`);

  const timeOfComment = timeIn<{ type: 'ride_post'; id: string }>(records, 'comments');

  // The database may be closed by the time the timer fires, so that is checked then and not now.
  // Waiting timers don't keep the process alive.
  const later = (act: () => void, ms = ANSWER_MS) => void setTimeout(() => records.open && ifThereIsRoom(act), ms).unref();
  const isInvented = (id: string) => ids.includes(id);

  news.on('request', (asker, asked) => {
    // Without the second check, invented drivers would react to each other's requests.
    if (!isInvented(asked) || isInvented(asker)) return;
    // The request is still pending, so asking back accepts it.
    later(() => connections.ask(asked, asker));
    // So that there is a request to answer, too.
    later(() => connections.ask(ids.find((id) => id !== asked)!, asker), 2 * ANSWER_MS);
  });
  news.on('message', (sender, receiver) => {
    // An index of -1, for a receiver who isn't invented, gives undefined and so no answer.
    const answers = DRIVERS[ids.indexOf(receiver)]?.answers;
    // The count is taken when the timer fires, not when the message arrives. With three answers, a
    // driver who has sent none yet gives the first, after two the third, and after three or more
    // the third again, as min(3, 2) is 2.
    if (answers && !isInvented(sender)) {
      later(() => messages.send(receiver, sender, answers[Math.min(countAnswers.get({ driver: receiver, other: sender })!, answers.length - 1)]!));
    }
  });
  // Counts at the moment of the news, so the post has to be stored before it is announced.
  news.on('post', (driver, postId) => {
    // A welcome, once.
    if (countPosts.get(driver) === 1) later(() => comment.run(randomUUID(), postId, ids[0], timeOfComment({ type: 'ride_post', id: postId })));
  });
}

/** The public id of an invented driver, who moves in with all posts at the first start. */
function settle(records: Records, drivers: DriverRecords, { name, posts }: InventedDriver, index: number): string {
  // The dash after the index keeps driver 1 from being taken for driver 10.
  const known = records.prepare<[string], string>('SELECT id FROM drivers WHERE holder LIKE ?').pluck().get(`${HOLDER}${index}-%`);
  if (known) return known;
  const holder = `${HOLDER}${index}-${randomUUID()}`;
  profileRecords(records).save(holder, { displayName: name });
  const id = drivers.ofDevice(holder);
  const insert = records.prepare("INSERT INTO posts (id, kind, driver, fields, created_at) VALUES (?, 'ride', ?, ?, ?)");
  // Ages count from the first start: a post of 18 minutes ago is dated 1,080,000 ms back and grows
  // older from there.
  for (const { caption, picture, minutesAgo } of posts) {
    // Read while the backend starts, so a missing picture stops the start.
    const file = readFileSync(new URL(`pictures/${picture}.webp`, import.meta.url), 'base64');
    const imageUrl = storeMedia(records, `data:image/webp;base64,${file}`, { isPosted: true });
    // Has no `lat` on purpose: that is how posts still waiting for a place are recognised.
    const fields = { caption, imageUrl, videoUrl: null, placeName: 'An invented road' };
    insert.run(randomUUID(), id, JSON.stringify(fields), Date.now() - minutesAgo * 60_000);
  }
  return id;
}

/** Puts the posts on the roads around the first phone that says where it is: elsewhere nobody could be taken there. */
function placePosts(app: Express, records: Records, streets: Streets, ids: string[]): void {
  // A field that is missing from the JSON reads as NULL here.
  const find = records.prepare<[string], { id: string; fields: string }>(
    "SELECT id, fields FROM posts WHERE kind = 'ride' AND driver = ? AND fields ->> 'lat' IS NULL",
  );
  const write = records.prepare('UPDATE posts SET fields = ? WHERE id = ?');
  // Worked out from the database, so after a restart placed posts stay where they are.
  let arePlaced = ids.every((id) => !find.all(id).length);

  // Only listens in on this path. It sends no reply itself and leaves that to the next handler.
  app.get('/api/korvel-tambo/road/speed-limit', async (request, _response, next) => {
    const at = arePlaced ? null : readPosition(request.query);
    if (at) {
      // Set before the first await; otherwise a second request arriving meanwhile would place the
      // same posts again.
      arePlaced = true;
      for (const [index, driver] of ids.entries()) {
        for (const { id, fields } of find.all(driver)) {
          const post = JSON.parse(fields) as Fields;
          const invented = DRIVERS[index]!.posts.find(({ caption }) => caption === post['caption']);
          if (!invented) continue;
          const place = await placeFrom(streets, at, invented);
          // The new fields win, so the place name given at the start is emptied here.
          ifThereIsRoom(() => write.run(JSON.stringify({ ...post, ...place }), id));
        }
      }
    }
    // Reached only once every post has been dealt with, so the request that brings the first
    // position waits for all address lookups, one after another.
    next();
  });
}

/**
 * Goes from the phone's position along the bearing for the given metres, such as 3200 metres at 65
 * degrees, then moves to the spot of the nearest address found. Without an address the computed
 * point stays, with empty street and town.
 */
async function placeFrom(streets: Streets, at: LatLng, { way, isShared, caption }: InventedPost): Promise<Fields> {
  const there = pointAt(at.lat, at.lng, ...way);
  const address = await streets.addressAt(there);
  const { lat, lng } = address?.at ?? there;
  const place = { lat, lng, placeName: '', streetName: address?.street ?? '', city: address?.town ?? '' };
  // The destination is the very spot of the post, labelled with its caption.
  return isShared ? { ...place, destinationEnabled: true, destinationLat: lat, destinationLng: lng, destinationLabel: caption } : place;
}
