/*
 * Turns posts and hazards into the one list of tiles the wall shows. Each kind passes through
 * `itemsOf` on its own, which drops private records, those without media and repeats, and sorts
 * the rest by time. The two sorted lists are then interleaved and cut to a maximum length.
 */
import { timeOf } from '../feed/feed-entries.ts';
import { asText, type FeedRecord, firstPresent, isPresent, valuesOf } from '../feed/record.ts';
import { keObservationMedia } from './observation-media.ts';

/** What becomes a tile of the wall. */
export interface ObservationItem {
  kind: 'post' | 'hazard';
  item: FeedRecord;
  /** ms; 0 for a record without a date text. */
  time: number;
}

const MOST_ITEMS = 500;
const TIMES = ['createdAt', 'updatedAt', 'timestamp', 'reportedAt', 'capturedAt'];
const IDENTITY = [
  'hazardId',
  'postId',
  'id',
  '_id',
  'mediaUrl',
  'imageUrl',
  'videoUrl',
  'evidenceUrl',
  'evidenceImageUrl',
  'evidenceVideoUrl',
  'mediaImageUrl',
  'mediaVideoUrl',
];
/**
 * Wider than what `keObservationMedia` looks for: a record with any of these fields stays even if
 * no image, video or poster was made out.
 */
const ANY_MEDIA = [
  'full',
  'thumb',
  'mediaUrl',
  'imageUrl',
  'videoUrl',
  'mediaImageUrl',
  'mediaVideoUrl',
  'evidenceUrl',
  'evidenceImageUrl',
  'evidenceVideoUrl',
  'evidencePosterUrl',
  'evidenceThumbnailUrl',
  'snapshotUrl',
  'media',
  'url',
];
const PRIVATE_MARKS = [
  'isPrivate',
  'private',
  'privatePost',
  'savedPrivate',
  'savedToPrivateFolder',
  'inPrivateFolder',
  'excludeFromKorvelEye',
  'korvelEyeOptOut',
];
const PRIVATE_PLACES = ['visibility', 'privacy', 'postVisibility', 'folder', 'savedFolder', 'destination'];

/**
 * Either a mark that is exactly `true` or a place that reads as private is enough. The whole text
 * has to match: "Private Folder" and "private-folder" do, "private group" doesn't.
 */
export const keIsPrivateObservationItem = (record: FeedRecord): boolean =>
  valuesOf(record, PRIVATE_MARKS).includes(true) ||
  /^private([ _-]folder)?$/.test(asText(firstPresent(record, PRIVATE_PLACES)).toLowerCase());

function hasMedia(record: FeedRecord): boolean {
  const { image, video, poster } = keObservationMedia(record);
  return Boolean(image || video || poster) || valuesOf(record, ANY_MEDIA).some(isPresent);
}

/** The wall's material: each record once, the newest first, two posts after every hazard. */
export function keBuildObservationItems(posts: FeedRecord[], hazards: FeedRecord[]): ObservationItem[] {
  // Repeats are looked for within a kind only, so a post and a hazard with the same identity both
  // stay.
  const postItems = itemsOf('post', posts);
  const hazardItems = itemsOf('hazard', hazards);
  const mixed: ObservationItem[] = [];
  // Each turn takes one hazard and two posts, until both lists are used up. Three hazards and five
  // posts take 3 turns: h0 p0 p1, h1 p2 p3, h2 p4. Past its end a list gives an empty slice, so no
  // gaps arise.
  for (let turn = 0; turn < Math.max(hazardItems.length, postItems.length / 2); turn++) {
    mixed.push(...hazardItems.slice(turn, turn + 1), ...postItems.slice(turn * 2, turn * 2 + 2));
  }
  console.log('[Korvel wall] posts, hazards, together:', postItems.length, hazardItems.length, mixed.length);
  return mixed.slice(0, MOST_ITEMS);
}

function itemsOf(kind: ObservationItem['kind'], records: FeedRecord[]): ObservationItem[] {
  const seen = new Set<unknown>();
  const isNew = (record: FeedRecord) => {
    // A record without an identity is like no other.
    const identity = firstPresent(record, IDENTITY) ?? record;
    // Also remembers the identity, so it has to stay the last test in the filter: a record dropped
    // for another reason must not block a later copy. Of several copies the first in the input
    // wins, whatever its date.
    return !seen.has(identity) && seen.add(identity);
  };
  return records
    .filter((record) => record && !keIsPrivateObservationItem(record) && hasMedia(record) && isNew(record))
    .map((item) => ({ kind, item, time: timeOf(firstPresent(item, TIMES)) }))
    .sort((a, b) => b.time - a.time);
}
