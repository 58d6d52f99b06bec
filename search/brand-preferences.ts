/*
 * Learns which brands the driver picks and moves them to the front of later searches.
 * `rememberPick` reads the stored preferences, has `withPick` count the place under its category
 * and brand, and writes the result back. For a search, `splitByPreference` asks `matchBrand` about
 * each distinct place. Both directions file a place with `categoryOf`, so a pick is found again
 * only where they arrive at the same category.
 */
import { deviceStore } from '../browser/storage.ts';
import { own } from '../lib/own.ts';
import { CATEGORY_RULES, KNOWN_BRANDS } from './brand-words.ts';
import { placeKey, plainText } from './merge-places.ts';
import type { Place, PlaceItem } from './place.ts';
import { nearestFirst } from './place-distance.ts';

const KEY = 'kt_search_user_preferences_v101';
const MOST_EXAMPLES = 6;
/** A pick counts as much as this many ms of recency. */
const PICK_WORTH_MS = 100_000;

interface BrandRecord {
  brand: string;
  category: string;
  count: number;
  firstSeenAt: number;
  lastSeenAt: number;
  /** The newest picks, newest first. */
  examples: unknown[];
}

/** Categories, in them brands. Both are named by texts from outside, so only own properties count. */
export type BrandPreferences = Record<string, Record<string, BrandRecord>>;

interface BrandMatch {
  brand: string;
  category: string;
  count: number;
  lastSeenAt: number;
  score: number;
}

type PreferredPlace = Place & { korvelPreferenceV101: BrandMatch };

/**
 * Missing fields are dropped, and "&" is read as "and", so that both spellings of a name compare
 * as equal.
 */
const plainWords = (...texts: unknown[]) => plainText(texts.filter(Boolean).join(' ').replaceAll('&', ' and '));

export function categoryOf(place: PlaceItem, fallback = ''): string {
  const { kind, type, class: group, category, name, address } = place;
  // The spaces at both ends and around each word make only whole words match: "inn" isn't found in
  // "dinner". The fallback is searched too, so looking for "gas" files a place under fuel whatever
  // its own fields say.
  const text = ` ${plainWords(fallback, kind, type, group, category, name, address)} `;
  return CATEGORY_RULES.find(([, words]) => words.some((word) => text.includes(` ${word} `)))?.[0] ?? (fallback || 'places');
}

/** A known chain, else the first words of the name; empty for a place without one. */
export function brandOf(place: PlaceItem): string {
  const name = plainWords(place.name || place.title || place.label);
  // The first entry contained in the name wins, so the order of the list decides between chains
  // that overlap.
  const known = KNOWN_BRANDS.find((brand) => name.includes(brand));
  // The plain text has a space for the apostrophe. `matchBrand` makes its keys plain again, so
  // this spelling still matches.
  if (known) return known === 'shaw s' ? "shaw's" : known;
  return name.split(' ').slice(0, 4).join(' ');
}

export function withPick(preferences: BrandPreferences, place: PlaceItem, fallback: string, now: number): BrandPreferences {
  const brand = brandOf(place);
  // Too little to tell brands apart: an empty or one-character name leaves the preferences as they
  // are.
  if (brand.length < 2) return preferences;
  const category = categoryOf(place, fallback);
  const brands = own(preferences, category);
  const known = own(brands, brand);
  const { name, address, lat, lng, lon } = place;
  const record: BrandRecord = {
    brand,
    category,
    count: (known?.count ?? 0) + 1,
    firstSeenAt: known?.firstSeenAt ?? now,
    lastSeenAt: now,
    examples: [{ name, address, lat, lng: lng ?? lon, selectedAt: now }, ...(known?.examples ?? [])].slice(0, MOST_EXAMPLES),
  };
  // Copies what changes and leaves the given object untouched. A computed key makes an own
  // property even of `__proto__`, which a plain assignment wouldn't.
  return { ...preferences, [category]: { ...brands, [brand]: record } };
}

export function matchBrand(preferences: BrandPreferences, place: Place, searched: string): BrandMatch | null {
  const category = categoryOf(place, searched);
  // The address is searched as well, so a brand that is named only there matches too.
  const text = plainWords(place.name, place.title, place.label, place.address, place.type, place.class);
  let best: BrandMatch | null = null;
  for (const [key, record] of Object.entries(own(preferences, category) ?? {})) {
    const brand = plainWords(key);
    if (!brand || !text.includes(brand)) continue;
    const { count, lastSeenAt } = record;
    // Three picks, the last at 1,000,000, score 1,300,000. Ten picks thus make up for about 17
    // minutes. On a tie the record that was met first stays.
    const score = count * PICK_WORTH_MS + lastSeenAt;
    if (!best || score > best.score) best = { brand: record.brand || key, category, count, lastSeenAt, score };
  }
  return best;
}

/** Places of brands that the driver chose before, best first, and the others in their order. */
export function splitByPreference(preferences: BrandPreferences, places: Place[], searched: string) {
  const preferred: PreferredPlace[] = [];
  const others: Place[] = [];
  const seen = new Set<string>();
  for (const place of places) {
    const key = placeKey(place);
    if (seen.has(key)) continue;
    seen.add(key);
    const match = matchBrand(preferences, place, searched);
    if (match) preferred.push({ ...place, korvelPreferenceV101: match });
    else others.push(place);
  }
  // Places that match the same record have the same score, so distance orders the branches of one
  // chain.
  preferred.sort((a, b) => b.korvelPreferenceV101.score - a.korvelPreferenceV101.score || nearestFirst(a, b));
  return { preferred, others };
}

export function readPreferences(): BrandPreferences {
  const stored = deviceStore.readJson<BrandPreferences>(KEY);
  // Missing or scalar data counts as nothing learned. The records inside an object aren't checked
  // here.
  return stored && typeof stored === 'object' ? stored : {};
}

/** Learns from a place that the driver picked. A damaged record must not stop the drive there. */
export function rememberPick(place: Place): void {
  try {
    deviceStore.writeJson(KEY, withPick(readPreferences(), place, place.kind || place.type, Date.now()));
  } catch (error) {
    console.warn('[Search] brand preference not learned', error);
  }
}
