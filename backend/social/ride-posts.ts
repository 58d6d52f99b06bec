/*
 * Takes in, lists, changes and deletes the ride posts of the road feed. A new post is checked by
 * `readPost`, gets its place from `placeFields` and is stored as one JSON text next to its media;
 * `listed` and `placeOf` decide on the way out how much of that others see. The lookup of an
 * address is the one step that waits, and it comes before the check for repeats. Changing and
 * deleting both go through `ownPost`.
 */
import { randomUUID } from 'node:crypto';
import type { Express } from 'express';
import { drivenOnEarlierDay } from '../account/driver-stats.ts';
import type { Records } from '../database.ts';
import { type Asker, type DriverRecords, idFor } from '../drivers.ts';
import { type Fields, readFields, readNumber, readPosition, readText } from '../input.ts';
import { timeIn } from '../list-times.ts';
import { deleteMedia, isPlayable, storedMedia, storeMedia } from '../media/stored-media.ts';
import { networkOf, sharedRoom } from '../room.ts';
import { soon } from '../soon.ts';
import type { Address, Streets } from '../streets.ts';
import type { Connections } from './connections.ts';
import type { SocialNews } from './news.ts';
import type { DriverFaces } from './public-profiles.ts';
import type { FeedReactions } from './reactions.ts';
import { countsFrom, sharedList } from './shared-lists.ts';

const MOST_LISTED = 200;
const LONGEST_CAPTION = 2000;
/** Degrees with two decimals: the part of town, not the house. */
const ROUGHLY = 100;
/**
 * The order counts: `readPost` takes the first photo and the first video it meets, so `mediaImage`
 * goes before `media`.
 */
const MEDIA_FIELDS = ['mediaImage', 'mediaVideo', 'mediaDataUrl', 'mediaBase64', 'media'] as const;
const PLACE_FIELDS = ['placeName', 'placeType', 'streetName', 'city', 'state', 'locationTitle'] as const;

interface PostRow {
  id: string;
  driver: string;
  /**
   * JSON text, as `placeFields` builds it, with the caption and what `storeMedia` gave back.
   */
  fields: string;
  created_at: number;
}

interface Social {
  streets: Streets;
  drivers: DriverRecords;
  faceOf: DriverFaces;
  reactions: FeedReactions;
  connections: Connections;
  news: SocialNews;
}

/** What drivers post on the road feed. */
export function ridePostEndpoints(app: Express, records: Records, { streets, drivers, faceOf, reactions, connections, news }: Social): void {
  // Before any route exists, since the feed and `ownPost` go by the driver of a post.
  adoptOldPosts(records, drivers);
  const keepFor = sharedRoom(records);
  const insert = records.prepare(
    `INSERT INTO posts (id, kind, driver, network, client_id, fields, created_at, counts_from) VALUES (?, 'ride', ?, ?, ?, ?, ?, ?)`,
  );
  const rank = countsFrom(records, 'posts');
  const timeOfPost = timeIn(records, 'feed');
  const isKnown = drivenOnEarlierDay(records);
  const findSent = records.prepare<[string, string], string>('SELECT id FROM posts WHERE driver = ? AND client_id = ?').pluck();
  // The table holds other kinds, too. `change` and `drop` go by the id alone, so they rely on a
  // row that was found here.
  const findPost = records.prepare<[string], PostRow>("SELECT * FROM posts WHERE id = ? AND kind = 'ride'");
  const latest = sharedList<PostRow>(records, 'posts');
  const change = records.prepare('UPDATE posts SET fields = ? WHERE id = ?');
  const drop = records.prepare('DELETE FROM posts WHERE id = ?');
  const stored = storedMedia(records);

  app.post('/api/korvel-tambo/ride-posts', async (request, response) => {
    const asker = drivers.asking(request);
    if (!asker) return void response.status(400).json({ ok: false, error: 'device_required' });
    const sent = readFields(request.body);
    // Before all else: the same post, sent again, may arrive meanwhile.
    const address = await addressFor(sent, streets);
    // The phone may not have heard that its first try arrived.
    const clientId = readText(sent.clientId);
    // Nothing waits between this check and the insert, so two tries of one post cannot both get
    // past it. An `await` further down would open that gap. Posts without a client id are not
    // recognised as repeats.
    const known = clientId && findSent.get(asker.id, clientId);
    if (known) return void response.json({ ok: true, postId: known });

    const { caption, image, video, refusal } = readPost(sent);
    if (refusal) return void response.status(refusal.status).json({ ok: false, ...refusal });
    const id = randomUUID();
    const owner = { deviceId: asker.owner, network: networkOf(request), isPosted: true };
    // If the insert throws, the stored media are undone with it, and no photo stays behind without
    // a post.
    records.transaction(() => {
      const media = { imageUrl: storeMedia(records, image, owner), videoUrl: storeMedia(records, video, owner) };
      const fields = { caption, ...media, ...placeFields(sent, caption, address) };
      // Worked out before the insert, so the post does not count against itself. Each of the
      // driver's own posts from the same network within a day makes the new one a day older: the
      // third counts as two days old, even for a known driver.
      const [network, now] = [networkOf(request), timeOfPost()];
      keepFor(request, () => insert.run(id, asker.id, network, clientId, JSON.stringify(fields), now, rank(network, asker.id, now, isKnown(asker))));
    })();
    // After the transaction, so that nobody hears of a post that was rolled back, and listeners
    // find the row.
    news.emit('post', asker.id, id);
    response.json({ ok: true, postId: id });
  });

  app.get('/api/korvel-tambo/ride-posts-feed', (request, response) => {
    const asker = drivers.asking(request);
    // A larger wish is cut down below: 500 gives 200, the same as no limit at all.
    const limit = Math.floor(readNumber(request.query.limit, 1) ?? MOST_LISTED);
    // Empty posts are sorted out after the limit was applied, so an answer can hold fewer than
    // were asked for.
    const posts = latest({}, Math.min(limit, MOST_LISTED), asker?.id).map((post) => ({
      ...listed(post, asker),
      ...reactions.on('ride_post', post.id),
      connection: asker ? connections.between(asker.id, post.driver) : 'none',
    }));
    // Of some, nothing is left without their photo.
    response.json({ ok: true, posts: posts.filter(({ caption, mediaType }) => caption || mediaType) });
  });

  function listed({ id, driver, fields, created_at }: PostRow, asker: Asker | null) {
    // What is left in `post` does not go out as it is; `placeOf` and the fields named below pick
    // from it.
    const { lat, lng, heading, displayName, caption, ...post } = JSON.parse(fields) as Fields;
    // Looked up for each listing. If neither gives an address, `mediaType` is null, and the feed
    // leaves out a post that has no caption either.
    const [imageUrl, videoUrl] = [stored(post['imageUrl']), stored(post['videoUrl'])];
    const isShared = post['destinationEnabled'] === true;
    // 52.51837 becomes 5251.837, then 5252, then 52.52. What is no number becomes null.
    const rough = (degrees: unknown) => (typeof degrees === 'number' ? Math.round(degrees * ROUGHLY) / ROUGHLY : null);
    // The name sent along with the post helps out when the profile has none.
    const { name, avatar } = faceOf(driver, String(displayName ?? ''));
    return {
      postId: id,
      posterId: idFor(asker, driver),
      displayName: name,
      avatar,
      caption,
      mediaType: imageUrl ? 'image' : videoUrl ? 'video' : null,
      mediaImageUrl: imageUrl,
      mediaVideoUrl: videoUrl,
      ...placeOf(post),
      lat: isShared ? lat : rough(lat),
      lng: isShared ? lng : rough(lng),
      headingDeg: heading,
      locationShared: isShared,
      destinationEnabled: isShared,
      destinationLat: post['destinationLat'] ?? null,
      destinationLng: post['destinationLng'] ?? null,
      destinationLabel: post['destinationLabel'] ?? '',
      createdAt: new Date(created_at).toISOString(),
    };
  }

  /** The post that the asking driver may change, or why there is none. */
  const ownPost = (asker: Asker | null, id: string): PostRow | { status: number; error: string; detail: string } => {
    const post = findPost.get(id);
    if (!post) return { status: 404, error: 'not_found', detail: 'This post no longer exists.' };
    // Without an asker the right side is undefined, which equals no driver, so such a phone is
    // refused as well.
    return post.driver === asker?.id ? post : { status: 403, error: 'not_yours', detail: 'Only the driver who posted this can change it.' };
  };

  app.patch('/api/korvel-tambo/ride-posts/:id', (request, response) => {
    const post = ownPost(drivers.asking(request), request.params.id);
    if ('error' in post) return void response.status(post.status).json({ ok: false, ...post });
    const fields = JSON.parse(post.fields) as Fields;
    const { caption } = readFields(request.body);
    // A caption that is missing, blank or no text becomes empty, which is allowed here; null alone
    // means too long.
    const text = readCaption(caption);
    if (text === null) return void response.status(400).json({ ok: false, ...TOO_LONG });
    // The other fields are kept as they were. A `destinationLabel` that was taken from the caption
    // still has the earlier words.
    keepFor(request, () => change.run(JSON.stringify({ ...fields, caption: text }), post.id));
    response.json({ ok: true });
  });

  app.delete('/api/korvel-tambo/ride-posts/:id', (request, response) => {
    const post = ownPost(drivers.asking(request), request.params.id);
    if ('error' in post) return void response.status(post.status).json({ ok: false, ...post });
    const { imageUrl, videoUrl } = JSON.parse(post.fields) as Fields;
    // If a later step throws, the row comes back, and the driver can try again.
    records.transaction(() => {
      drop.run(post.id);
      reactions.drop('ride_post', post.id);
      deleteMedia(records, [imageUrl, videoUrl]);
    })();
    response.json({ ok: true });
  });
}

/**
 * Used by functions further up, but read when a request arrives, after the whole module was
 * evaluated.
 */
const TOO_LONG = { error: 'caption_too_long', detail: `A caption can have at most ${LONGEST_CAPTION} characters.` };
const NOTHING = { error: 'nothing_to_post', detail: 'A post needs a caption, a photo or a video.' };
const NOT_PLAYABLE = { error: 'media_not_supported', detail: 'Only JPEG, PNG and WebP photos and MP4, MOV and WebM videos can be posted.' };

/** Null for one that is too long. */
const readCaption = (value: unknown) => (typeof value === 'string' && value.trim() ? readText(value, LONGEST_CAPTION) : '');

/**
 * With a `refusal` the other fields are not to be used; `image` and `video` are unset then.
 */
interface Read {
  caption: string;
  image?: string;
  video?: string;
  refusal?: { status: number; error: string; detail: string };
}

/** Nothing that a driver sent along is dropped in silence. */
function readPost(sent: Fields): Read {
  const caption = readCaption(sent.caption);
  if (caption === null) return { caption: '', refusal: { status: 400, ...TOO_LONG } };
  const media = MEDIA_FIELDS.map((name) => sent[name]).filter((value): value is string => typeof value === 'string' && value !== '');
  // `readCaption` has made a blank caption empty by now, so spaces alone are nothing to post.
  if (!caption && !media.length) return { caption, refusal: { status: 400, ...NOTHING } };
  // One unsupported file refuses the whole post, even next to a photo that could be shown.
  if (!media.every(isPlayable)) return { caption, refusal: { status: 415, ...NOT_PLAYABLE } };
  const first = (kind: string) => media.find((value) => value.startsWith(kind));
  return { caption, image: first('data:image/'), video: first('data:video/') };
}

/**
 * Has each of the names, with an empty text where the phone sent none, so `addressFor` can ask
 * whether any is filled.
 */
const namesOfPlace = (sent: Fields) => Object.fromEntries(PLACE_FIELDS.map((name) => [name, readText(sent[name]) ?? '']));

/** Where a post is from whose phone knows no name for it. */
async function addressFor(sent: Fields, streets: Streets): Promise<Address | null> {
  const at = readPosition(sent);
  // Looked up when there is a position and all names are empty. One name from the phone, even just
  // a state, is enough to skip it.
  return at && !Object.values(namesOfPlace(sent)).some(Boolean) ? soon(streets.addressAt(at)) : null;
}

function placeFields(sent: Fields, caption: string, address: Address | null): Fields {
  const at = readPosition(sent);
  // The exact place of a post is only for others when the driver agreed.
  const destination = sent.destinationEnabled === true ? readPosition({ lat: sent.destinationLat, lng: sent.destinationLng }) : null;
  // A found address replaces no name from the phone, as it is looked up when there are none. Its
  // street would tell the exact place, so it is kept just when the driver shares the destination.
  const place = { ...namesOfPlace(sent), ...(address && { city: address.town, streetName: destination ? address.street : '' }) };
  // The position is stored as exactly as it came; `listed` rounds it for posts that are not
  // shared. `destinationEnabled` is true when the driver agreed and the coordinates could be read
  // as well.
  return {
    ...place,
    lat: at?.lat ?? null,
    lng: at?.lng ?? null,
    heading: readNumber(sent.heading, 0, 360),
    displayName: readText(sent.korvelTamboDisplayName, 60) ?? '',
    destinationEnabled: destination !== null,
    destinationLat: destination?.lat ?? null,
    destinationLng: destination?.lng ?? null,
    destinationLabel: destination ? (readText(sent.destinationLabel) ?? caption) : '',
  };
}

/** What the driver wrote stands in place of what the phone found. */
function placeOf({ placeName, placeType, streetName, city, state, locationTitle }: Fields): Fields {
  // With the city `Bremen`, the title `Bremen` came from the phone and all names go out. The title
  // `Sunset run` is the driver's own: it stands as title and place name, and street, city and
  // state are left out.
  const isWritten = locationTitle && locationTitle !== placeName && locationTitle !== city;
  if (isWritten) return { locationTitle, placeName: locationTitle };
  return { locationTitle, placeName, placeType, streetName, road: streetName, city, state };
}

/** Earlier versions knew posts by the phone that sent them. */
function adoptOldPosts(records: Records, drivers: DriverRecords): void {
  // Read completely before the first update, so that the loop does not change what a running query
  // still walks through.
  const old = records.prepare<[], { id: string; device_id: string }>("SELECT id, device_id FROM posts WHERE kind = 'ride' AND driver IS NULL").all();
  const adopt = records.prepare('UPDATE posts SET driver = ? WHERE id = ?');
  // A post without a device id goes by its own id instead, so several of them are not looked up as
  // one phone.
  for (const { id, device_id } of old) adopt.run(drivers.ofDevice(device_id ?? id), id);
}
