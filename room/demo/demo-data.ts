/*
 * Supplies invented content so that the room has something to show before live data arrives.
 * setDemoIdentity sets the user and profile, and fillDemoData sets the rest, both by replacing
 * fields on the shared state object. Tuples hold what differs between entries, and small builders
 * add ids, dates and the remaining fields. Dates are counted from the moment of the call, so the
 * content looks equally recent whenever it is filled in.
 */
import { type RadarProfile, type RoomPost, type RoomProfile, state } from './state.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * A negative span gives a time still to come, which the sessions below rely on.
 */
const before = (ms: number) => new Date(Date.now() - ms).toISOString();

const user = { _id: 'demo-user-001', displayName: 'Korvel User', username: 'korveluser', walletPublicKey: '', walletVerified: false };

const profile: RoomProfile = {
  _id: 'demo-profile-001',
  userId: user._id,
  mode: 'social',
  displayName: user.displayName,
  bio: 'Plant something every day.',
  avatarUrl: '',
  coverUrl: '',
  radarEnabled: true,
  radarRadiusMiles: 75,
  badges: ['OG', 'Creator'],
  amaPricingModel: 'ZANTO_ONLY',
  amaTextPriceZantoAtomic: '100',
  amaAudioPriceZantoAtomic: '300',
  amaVideoPriceZantoAtomic: '500',
};

/** Who is shown until somebody real is known. */
export function setDemoIdentity(): void {
  // Copies, so that changing a field of the state leaves the constants alone. They are shallow:
  // the badges array is still the same one.
  Object.assign(state, { user: { ...user }, profile: { ...profile } });
}

/**
 * The order counts. A post's place gives its ids and its age, and the threads take their names
 * from the first three entries.
 */
const POSTS: Array<[name: string, mode: string, likes: number, comments: number, winks: number, text: string]> = [
  ['Mira Solen', 'social', 42, 7, 12, 'Ask me anything about night photography. Text answers are 100 ZANTO today.'],
  ['Theo Brandt', 'friends_family', 18, 3, 5, 'Private audio room at eight, friends only. 50 ZANTO keeps the kettle on.'],
  ['Ada Quill', 'work', 31, 12, 8, 'Looking for an illustrator for a two-week contract. 4000 ZANTO, half of it up front.'],
  ['Jonas Reed', 'social', 67, 15, 23, 'The monthly plan is open: four lessons and one surprise for 900 ZANTO.'],
];

/**
 * Theo Brandt at index 1 becomes p2, written by u3 with profile prof3 two hours ago. Authors start
 * at u2 because the sessions use u2 and u3 as the other party to the demo user.
 */
const post = ([name, mode, likes, comments, winks, text]: (typeof POSTS)[number], index: number): RoomPost => ({
  _id: `p${index + 1}`,
  userId: `u${index + 2}`,
  profileId: `prof${index + 2}`,
  mode,
  displayName: name,
  authorDisplayName: name,
  avatarUrl: '',
  text,
  createdAt: before((index + 1) * HOUR),
  likes,
  comments,
  winks,
});

/**
 * Distances are in miles, as the cards print them, and gates in ZANTO.
 */
const NEARBY: Array<[name: string, bio: string, distance: number, gate: number]> = [
  ['Lena Fox', 'Paints what others walk past.', 2.3, 5],
  ['Omar Diaz', 'Bass lines and bread.', 5.7, 3],
  ['Ivy Stone', 'Climbs, writes, repeats.', 12.1, 10],
  ['Noah Lark', 'Repairs radios for a living.', 0.8, 2],
];

/**
 * User ids go on where the posts stop: four posts take u2 to u5, so the first creator here is u6.
 * A fifth post would need this offset raised.
 */
const nearby = ([displayName, bio, distance, gateZANTO]: (typeof NEARBY)[number], index: number): RadarProfile => ({
  _id: `rp${index + 1}`,
  userId: `u${index + 6}`,
  displayName,
  bio,
  media: [{ type: 'image', url: '', gateZANTO }],
  isActive: true,
  distance,
});

export function fillDemoData(): void {
  // Minutes count back from now, so within a thread the larger number comes first to keep the
  // messages in order of time.
  const message = (_id: string, sent: boolean, minutes: number, text: string) => ({ _id, text, sent, createdAt: before(minutes * MINUTE) });
  // One index gives both id and name: 1 is t2 with Theo Brandt. The keys under messages have to
  // match these ids.
  const thread = (index: number, unread: number, minutes: number, preview: string) => ({
    _id: `t${index + 1}`,
    name: POSTS[index]![0],
    preview,
    unread,
    updatedAt: before(minutes * MINUTE),
  });
  // Days count forwards here, unlike the minutes above: 1 is passed on as minus one day and lands
  // 24 hours ahead.
  const session = (_id: string, requesterId: string, recipientId: string, state: string, days: number, amount: number, kind: string) => ({
    _id,
    requesterId,
    recipientId,
    state,
    scheduledFor: before(-days * DAY),
    pricing: { amount, currency: 'ZANTO' },
    media: { kind },
  });
  // Replaces whole lists, so calling it again drops posts written in the meantime.
  Object.assign(state, {
    posts: POSTS.map(post),
    radarProfiles: NEARBY.map(nearby),
    threads: [
      thread(0, 2, 5, 'Thank you! The bridge at dusk'),
      thread(1, 0, 30, 'Eight it is'),
      thread(2, 1, 60, 'Could you send me two samples?'),
    ],
    messages: {
      t1: [
        message('m1', true, 10, 'Loved your last series. Where was it taken?'),
        message('m2', false, 5, 'Thank you! The bridge at dusk, from the north bank.'),
      ],
      t2: [message('m3', true, 60, 'Still on for tonight?'), message('m4', false, 30, 'Eight it is. Bring the good biscuits.')],
    },
    sessions: [
      session('s1', user._id, 'u2', 'accepted', 1, 100, 'text'),
      session('s2', 'u3', user._id, 'requested', 2, 300, 'audio'),
    ],
  });
  // Set on its own because Object.assign is shallow: a wallet in the object above would replace
  // the existing one with all its other fields.
  state.wallet.balance = 15420;
}
