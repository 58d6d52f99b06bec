import { CATEGORY_CACHE_KEY, deviceStore } from '../../browser/storage.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { Category } from '../category-words.ts';
import { mergePlaces } from '../merge-places.ts';
import type { Place } from '../place.ts';

const FRESH_MS = 12 * 60_000;
const MOST_ENTRIES = 60;

interface CacheEntry {
  /** Time of the write, ms. */
  ts: number;
  cat: string;
  loc: LatLng;
  /** Nearest first. */
  results: Place[];
}

/** What was found for a category around a position that is rounded to about a street block. */
export type CategoryCache = Record<string, CacheEntry>;

const round = (degrees: number) => Math.floor(degrees * 1000 + 0.5) / 1000;

export function cacheKey(category: Category, at: LatLng): string {
  return `${category}@${round(at.lat)},${round(at.lng)}`;
}

export function freshPlaces(cache: CategoryCache, category: Category, at: LatLng | null, now = Date.now()): Place[] {
  const entry = at && cache[cacheKey(category, at)];
  return entry && now - entry.ts <= FRESH_MS ? entry.results : [];
}

/** What was last found for the category, wherever that was and however long ago. */
export function latestPlaces(cache: CategoryCache, category: Category): Place[] {
  const entries = Object.entries(cache).filter(([key, { results }]) => key.startsWith(`${category}@`) && results.length);
  return entries.sort(([, a], [, b]) => b.ts - a.ts)[0]?.[1].results ?? [];
}

/** Adds places to what is known around a position, and forgets the oldest entries beyond the limit. */
export function withPlaces(cache: CategoryCache, category: Category, at: LatLng, places: Place[], now: number): CategoryCache {
  const key = cacheKey(category, at);
  const results = mergePlaces(category, at, [cache[key]?.results ?? [], places]);
  const entry: CacheEntry = { ts: now, cat: category, loc: { lat: round(at.lat), lng: round(at.lng) }, results };
  const newestFirst = Object.entries({ ...cache, [key]: entry }).sort(([, a], [, b]) => b.ts - a.ts);
  return Object.fromEntries(newestFirst.slice(0, MOST_ENTRIES));
}

/** The stored cache; damaged entries count as missing. */
export function readCategoryCache(): CategoryCache {
  const stored = deviceStore.readJson<Record<string, Partial<CacheEntry> | null>>(CATEGORY_CACHE_KEY) ?? {};
  return Object.fromEntries(Object.entries(stored).filter(([, entry]) => Array.isArray(entry?.results))) as CategoryCache;
}

/** Stores places with what is known around the position, and answers the new cache. */
export function rememberPlaces(category: Category, at: LatLng, places: Place[]): CategoryCache {
  const cache = withPlaces(readCategoryCache(), category, at, places, Date.now());
  deviceStore.writeJson(CATEGORY_CACHE_KEY, cache);
  return cache;
}
