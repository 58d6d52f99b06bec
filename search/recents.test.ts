/*
 * Checks the pure steps behind the stored list: adding a place, measuring distances and the
 * cleanup. Time and position are passed in, so no clock or storage is involved.
 */
import { expect, test } from 'vitest';
import { toPlace } from './place.ts';
import { type RecentPlace, withDistances, withoutUnwanted, withRecent } from './recents.ts';

const place = (name: string, lat = 10): RecentPlace => toPlace({ name, lat, lng: 20 });
const names = (places: RecentPlace[]) => places.map(({ name }) => name);

test('a place chosen again moves to the top; the same name elsewhere is another place', () => {
  const recents = [place('Gym'), place('Home', 11), place('Home')];
  // Latitude 10.000001 rounds to 10.00000, so this is the Home at 10, while the Home at 11 stays.
  const next = withRecent(recents, place('HOME ', 10.000001), 7);
  expect(names(next)).toEqual(['HOME ', 'Gym', 'Home']);
  expect(next[0]).toMatchObject({ savedAt: 7 });
  const full = Array.from({ length: 200 }, (_, i) => place(`P${i}`));
  // The new place makes 201 entries, and the cut to 200 drops P199.
  expect(names(withRecent(full, place('New'), 7)).slice(-1)).toEqual(['P198']);
});

test('distances follow the driver where a place has a position', () => {
  const [near, unknown] = withDistances([place('A', 11), toPlace({ name: 'B', distanceMiles: 3 })], { lat: 10, lng: 20 }, 7);
  // One degree of latitude is about 69 miles, shown without a decimal from ten miles up.
  expect(near).toMatchObject({ dist: '69', liveDistanceUpdatedAt: 7 });
  expect(unknown).toMatchObject({ distanceMiles: 3 });
});

test('the cleanup drops unwanted entries and keeps ten', () => {
  const recents = [place('Old Mill'), place('Old Mill, Hartwell'), ...Array.from({ length: 12 }, (_, i) => place(`P${i}`))];
  const cleaned = withoutUnwanted(recents, [{ text: 'old mill', unless: 'hartwell' }]);
  expect(names(cleaned).slice(0, 2)).toEqual(['Old Mill, Hartwell', 'P0']);
  expect(cleaned).toHaveLength(10);
});
