import { RECENT_KEY } from '../../browser/records/one-page-lists.ts';
import { deviceStore } from '../../browser/storage.ts';

/* Differs from the main pages: a place is forgotten after a day, and few are kept. The data store writes this list too. */

const MOST = 8;
const KEPT_MS = 24 * 60 * 60 * 1000;

export interface RecentPlace {
  name?: string;
  address?: string;
  lat?: number;
  lng?: number;
  /** When it was last used, under both names in use. */
  ts: number;
  lastUsedAt: number;
  useCount: number;
  /** When a drive to it began; nobody has been to a place that was only looked at. */
  drivenAt?: number;
}

export function getRecents(): RecentPlace[] {
  const now = Date.now();
  const stored = deviceStore.readJson<unknown>(RECENT_KEY);
  const recents = (Array.isArray(stored) ? (stored as Array<Partial<RecentPlace>>) : [])
    .map((place) => ({
      ...place,
      ts: Number(place.ts || place.lastUsedAt || now),
      lastUsedAt: Number(place.lastUsedAt || place.ts || now),
      useCount: Number(place.useCount || 1),
    }))
    .filter(({ ts }) => now - ts < KEPT_MS);
  deviceStore.writeJson(RECENT_KEY, recents);
  return recents;
}

const keyOf = ({ name = '', address = '' }: Partial<RecentPlace>) => `${name}|${address}`.toLowerCase();

export function addRecent({ name, address, lat, lng }: Pick<RecentPlace, 'name' | 'address' | 'lat' | 'lng'>): void {
  const recents = getRecents();
  const key = keyOf({ name, address });
  const known = recents.find((place) => keyOf(place) === key);
  const ts = Date.now();
  // Whoever looks at a place again has still been there.
  const place: RecentPlace = { ...known, name, address, lat, lng, ts, lastUsedAt: ts, useCount: (known?.useCount ?? 0) + 1 };
  deviceStore.writeJson(RECENT_KEY, [place, ...recents.filter((other) => keyOf(other) !== key)].slice(0, MOST));
}

/** A drive to the place begins. */
export function markDriven(place: Partial<RecentPlace>): void {
  const key = keyOf(place);
  deviceStore.writeJson(RECENT_KEY, getRecents().map((recent) => (keyOf(recent) === key ? { ...recent, drivenAt: Date.now() } : recent)));
}

export const clearRecents = () => deviceStore.writeJson(RECENT_KEY, []);
