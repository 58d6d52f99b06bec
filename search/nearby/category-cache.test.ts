/*
 * Pins down the category cache and the merge it relies on: how positions round into keys, when an
 * entry goes stale, which entry is dropped, and which copy of a place survives. The clock is
 * passed in as a number, so no test waits or depends on the real time.
 */
import { expect, test } from 'vitest';
import { mergePlaces } from '../merge-places.ts';
import { toPlace } from '../place.ts';
import { cacheKey, type CategoryCache, freshPlaces, latestPlaces, withPlaces } from './category-cache.ts';

const HERE = { lat: 10.12345, lng: -20.98765 };
const MINUTE = 60_000;
const place = (name: string, north = 0.01, more = {}) => toPlace({ name, lat: HERE.lat + north, lng: HERE.lng, ...more });
const names = (places: Array<{ name: string }>) => places.map(({ name }) => name);

test('positions share entries by the thousandth of a degree', () => {
  expect(cacheKey('food', HERE)).toBe('food@10.123,-20.988');
  // A half rounds up, towards zero for negative degrees: -20987.5 + 0.5 floors to -20987. Trailing
  // zeros don't show in the key.
  expect(cacheKey('food', { lat: 10.1, lng: -20.9875 })).toBe('food@10.1,-20.987');
});

test('places stay fresh for twelve minutes, and after that are still the latest known', () => {
  const cache = withPlaces({}, 'fuel', HERE, [place('A')], 0);
  expect(names(freshPlaces(cache, 'fuel', HERE, 12 * MINUTE))).toEqual(['A']);
  // The limit itself still counts as fresh; one millisecond more doesn't.
  expect(freshPlaces(cache, 'fuel', HERE, 12 * MINUTE + 1)).toEqual([]);
  expect(freshPlaces(cache, 'fuel', null, 0)).toEqual([]);
  expect(names(latestPlaces(cache, 'fuel'))).toEqual(['A']);
  expect(latestPlaces(cache, 'food')).toEqual([]);
});

test('a new list joins the one that is known, and the 61st entry pushes out the oldest', () => {
  let cache: CategoryCache = withPlaces({}, 'food', HERE, [place('Far', 0.02)], 0);
  cache = withPlaces(cache, 'food', HERE, [place('Near', 0.01)], 1);
  expect(names(freshPlaces(cache, 'food', HERE, 1))).toEqual(['Near', 'Far']);
  // These sixty entries carry the times 2 to 61, so the one for HERE, last written at 1, is the
  // oldest of 61.
  for (let i = 1; i <= 60; i++) cache = withPlaces(cache, 'food', { lat: i, lng: 5 }, [place('A')], 1 + i);
  expect(Object.keys(cache)).toHaveLength(60);
  expect(cache).not.toHaveProperty([cacheKey('food', HERE)]);
});

test('a merge keeps the first copy of a place, measures from here and sorts the nearest first', () => {
  const known = place("Joe's Grill", 0.02, { phone: '1', distanceMiles: 99 });
  // The apostrophe becomes a space, so "joe s grill" has the key of "Joe's Grill" and is dropped,
  // while "JOES  grill" reads "joes grill" and stays.
  const merged = mergePlaces('food', HERE, [[known], [place('JOES  grill', 0.02), place('joe s grill', 0.02), place('Next', 0.01)]]);
  expect(names(merged)).toEqual(['Next', "Joe's Grill", 'JOES  grill']);
  expect(merged[1]).toMatchObject({ phone: '1', dist: '1.4' });
  expect(merged[1]!.distanceMiles).toBeCloseTo(0.02 * 69.09, 2);
  const nowhere = toPlace({ name: 'Nowhere' });
  // P0 lies 0.05 degrees away and P49 only 0.001, so the input runs from farthest to nearest.
  const many = Array.from({ length: 50 }, (_, i) => place(`P${i}`, 0.001 * (50 - i)));
  const nearest = mergePlaces('food', HERE, [[nowhere, ...many]]);
  expect(nearest).toHaveLength(40);
  expect(nearest[0]!.name).toBe('P49');
});
