import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../geo.ts';
import { wayAhead } from './way-ahead.ts';

const start = { lat: 42, lng: -71 };
/** So many metres north and east of the start. */
const at = (north: number, east = 0): LatLng => {
  const { lat, lng } = pointAt(start.lat, start.lng, 0, north);
  return pointAt(lat, lng, 90, east);
};
const lngLat = ({ lat, lng }: LatLng): LngLat => [lng, lat];

// North, then east, and back on the same roads.
const corner = at(600);
const route = [start, corner, at(600, 1500), corner, start].map(lngLat);

test.each<[string, LatLng, number | undefined, boolean, boolean]>([
  ['on the road', at(500), undefined, true, true],
  ['across a wide road', at(500, 30), 350, true, true],
  ['in the next street', at(500, 130), 0, false, true],
  ['behind', at(100), 0, false, false],
  ['for who comes towards the driver, as they will themselves on the way back', at(500), 180, false, false],
  ['round the corner', at(600, 300), 90, true, false],
  ['straight on where the route turns off', at(700), 0, false, true],
  ['too far round the corner', at(600, 700), 90, false, false],
])('%s', (_, place, headingDeg, isOnRoute, isStraightOn) => {
  const driver = { ...at(200), heading: 5 };
  const report = { ...place, headingDeg };
  expect(wayAhead(driver, route)(report, 900)).toBe(isOnRoute);
  expect(wayAhead(driver)(report, 900)).toBe(isStraightOn);
  // Who has left the route goes straight on, too.
  expect(wayAhead(driver, [at(0, 400), at(2000, 400)].map(lngLat))(report, 900)).toBe(isStraightOn);
});

test('of a report without a place only its direction tells', () => {
  const isAhead = wayAhead({ ...at(200), heading: 350 }, route);
  expect([60, 61, 180, null].map((headingDeg) => isAhead({ headingDeg }, 900))).toEqual([true, false, false, true]);
});
