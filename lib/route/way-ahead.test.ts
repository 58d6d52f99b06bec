/*
 * Checks which reports count as lying before a driver, who is 200 m up a road to the north. Most
 * places are judged twice: along a route that turns east and returns on the same roads, and
 * without a route, by direction alone. Reports lacking a place and roads that bend have tests of
 * their own.
 */
import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../geo.ts';
import { lineOf } from './route-line.ts';
import { type Reported, wayLeft } from './way-ahead.ts';

const start = { lat: 42, lng: -71 };
/** So many metres north and east of the start. */
const at = (north: number, east = 0): LatLng => {
  const { lat, lng } = pointAt(start.lat, start.lng, 0, north);
  return pointAt(lat, lng, 90, east);
};
const lngLat = ({ lat, lng }: LatLng): LngLat => [lng, lat];

/**
 * NaN, the answer for a report without a place, counts as ahead here, since only null means that
 * the driver doesn't come to it.
 */
const wayAhead = (...driver: Parameters<typeof wayLeft>) => (report: Reported, withinM: number) => wayLeft(...driver)(report, withinM) !== null;

// North, then east, and back on the same roads.
const corner = at(600);
const line = lineOf([start, corner, at(600, 1500), corner, start].map(lngLat));

// With 900 m to look ahead, the route counts from its 200th to its 1100th metre. A place 300 m
// round the corner is at 900 and counts; one at 700 m round it is at 1300 and doesn't. The way
// back passes the 500 m mark only at 3700.
test.each<[string, LatLng, number | undefined, boolean, boolean]>([
  ['on the road', at(500), undefined, true, true],
  ['across a wide road', at(500, 30), 350, true, true],
  ['in the next street', at(500, 130), 0, false, false],
  ['in another street, a mile off to the right', at(700, 1250), 0, false, false],
  ['behind', at(100), 0, false, false],
  ['for who comes towards the driver, as they will themselves on the way back', at(500), 180, false, false],
  ['round the corner', at(600, 300), 90, true, false],
  ['straight on where the route turns off', at(700), 0, false, true],
  ['too far round the corner', at(600, 700), 90, false, false],
])('%s', (_, place, headingDeg, isOnRoute, isStraightOn) => {
  const driver = { ...at(200), heading: 5 };
  const report = { ...place, headingDeg };
  expect(wayAhead(driver, { line, along: 200 })(report, 900)).toBe(isOnRoute);
  expect(wayAhead(driver)(report, 900)).toBe(isStraightOn);
});

test('of a report without a place only its direction tells', () => {
  const isAhead = wayAhead({ ...at(200), heading: 350 }, { line, along: 200 });
  // From a heading of 350, 60 is exactly 70 degrees away and still counts, 61 no longer.
  expect([60, 61, 180, null].map((headingDeg) => isAhead({ headingDeg }, 900))).toEqual([true, false, false, true]);
});

test('a road that bends is still the driver\'s own, as far as its name is known', () => {
  const isAhead = (streetName: string, road?: string) => wayAhead({ ...at(0), heading: 0, road })({ ...at(500, 400), streetName }, 900);
  // The place lies about 39 degrees to the right, so only the name can decide; two empty names are
  // no match.
  expect([isAhead('Elm Street', 'Elm Street'), isAhead('Oak Street', 'Elm Street'), isAhead('', '')]).toEqual([true, false, false]);
});
