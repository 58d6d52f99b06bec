import type { FeedEntry } from './feed-entries.ts';

/** The record that a shared link leads to. */
export interface SharedLink {
  kind: 'post' | 'hazard';
  id: string;
}

export function readSharedLink(query: string): SharedLink | null {
  const params = new URLSearchParams(query);
  for (const kind of ['post', 'hazard'] as const) {
    const id = params.get(kind);
    if (id) return { kind, id };
  }
  return null;
}

const isShared = ({ kind, id }: FeedEntry, link: SharedLink) => id === link.id && (kind === 'post') === (link.kind === 'post');

/** Brings the shared record to the front; null when it isn't there. */
export function sharedFirst(entries: FeedEntry[], link: SharedLink): FeedEntry[] | null {
  const shared = entries.find((entry) => isShared(entry, link));
  return shared ? [shared, ...entries.filter((entry) => entry !== shared)] : null;
}
