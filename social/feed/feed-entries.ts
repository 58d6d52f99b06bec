import { asText, type FeedRecord, firstSet, hazardId, keIsKorvelReport, postId } from './record.ts';

export type Tab = 'all' | 'posts' | 'korvel' | 'hazards';

/** Posts and hazards as the backend listed them. */
export interface FeedLists {
  posts: FeedRecord[];
  hazards: FeedRecord[];
}

export interface FeedEntry {
  kind: 'post' | 'hazard' | 'report';
  id: string;
  record: FeedRecord;
}

const POST_TIMES = ['createdAt', 'updatedAt', 'timestamp'];
const HAZARD_TIMES = [...POST_TIMES, 'reportedAt'];

/** What drivers read on cards and tiles, and so look for. */
const SEARCHED = [
  'displayName', 'posterLabel', 'reporterLabel', 'korvelTamboDisplayName', 'caption', 'title', 'label', 'type', 'hazardType',
  'description', 'note', 'message', 'state', 'stateAbbr', 'city', 'town', 'municipality', 'roadName', 'road', 'street',
  'streetName', 'placeName', 'locationTitle', 'ref', 'direction', 'destinationLabel',
]; // prettier-ignore

/** Only date texts count; a record without one is the oldest. */
export const timeOf = (value: unknown): number => Date.parse(asText(value)) || 0;

/** What one tab shows, in its order. The wall of the fourth tab has rules of its own. */
export function entriesOf(tab: Exclude<Tab, 'korvel'>, { posts, hazards }: FeedLists): FeedEntry[] {
  const postEntries = posts.map((record): FeedEntry => ({ kind: 'post', id: postId(record), record }));
  const hazardEntries = hazards.map(
    (record): FeedEntry => ({ kind: keIsKorvelReport(record) ? 'report' : 'hazard', id: hazardId(record), record }),
  );
  if (tab === 'posts') return postEntries;
  if (tab === 'hazards') return hazardEntries.filter(({ kind }) => kind === 'hazard');
  const time = ({ kind, record }: FeedEntry) => timeOf(firstSet(record, kind === 'post' ? POST_TIMES : HAZARD_TIMES));
  const timed = [...postEntries, ...hazardEntries].map((entry) => ({ entry, at: time(entry) }));
  return timed.sort((a, b) => b.at - a.at).map(({ entry }) => entry);
}

/** What a card is known by from one drawing to the next. Records may share an id or have none. */
export function uniqueKeys(entries: FeedEntry[]): string[] {
  const counts = new Map<string, number>();
  return entries.map(({ kind, id }) => {
    const key = `${kind}:${id}`;
    const count = (counts.get(key) ?? 0) + 1;
    counts.set(key, count);
    return `${count}:${key}`;
  });
}

/** The records that hold every word of a search. */
export function matching(search: string, records: FeedRecord[]): FeedRecord[] {
  const words = search.toLowerCase().split(/\s+/).filter(Boolean);
  if (!words.length) return records;
  return records.filter((record) => {
    const text = SEARCHED.map((field) => asText(record[field])).join('\n').toLowerCase();
    return words.every((word) => text.includes(word));
  });
}
