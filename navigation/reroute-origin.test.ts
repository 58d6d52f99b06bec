/*
 * Checks how far ahead of the driver a new route starts, and which heading and speed that start is
 * worked out from.
 */
import { expect, test } from 'vitest';
import { distanceBetween } from '../lib/geo.ts';
import { forwardOrigin, metresAhead } from './reroute-origin.ts';

// The rows touch each speed band and its edges: 18 gives 22 + 22.5, 20 gives 55 + 13, and 90 would
// give 109.5 but is held at 105.
test.each([
  [0.9, 12],
  [1, 23.25],
  [10, 34.5],
  [18, 44.5],
  [20, 68],
  [35, 77.75],
  [40, 92],
  [90, 105],
])('at %d m/s the new route starts %d m ahead', (mps, metres) => {
  expect(metresAhead(mps)).toBeCloseTo(metres);
});

const at = { lat: 42, lng: -71 };

// A speed in mph is converted only when none in m/s is there, a null heading lets the bearing
// count, and angles wrap: -10 becomes 350 and 370 becomes 10.
test.each([
  ['mph alone', { ...at, heading: 90, speed: 45 }, {}, { heading: 90, speedMps: 20.12 }],
  ['both speeds', { ...at, heading: 90, speed: 45, speedMps: 10 }, {}, { heading: 90, speedMps: 10 }],
  ['a bearing only', { ...at, heading: null, bearing: -10, speed: 0 }, {}, { heading: 350, speedMps: 0 }],
  ['nothing but its place', at, { headings: [undefined, 370], speedsMps: [undefined, 5] }, { heading: 10, speedMps: 5 }],
])('a fix with %s', (_, fix, known, expected) => {
  const origin = forwardOrigin(fix, 'OFF_ROUTE', known)!;
  expect(origin.heading).toBe(expected.heading);
  expect(origin.speedMps).toBeCloseTo(expected.speedMps, 2);
  expect(origin).toMatchObject({ rawLat: 42, rawLng: -71, projected: true, reason: 'OFF_ROUTE' });
  expect(distanceBetween(42, -71, origin.lat, origin.lng)).toBeCloseTo(origin.metersAhead, 3);
});

test('without any heading the route starts at the fix, without a position there is no start', () => {
  expect(forwardOrigin({ ...at, heading: Number.NaN, speed: 45 }, 'X')).toMatchObject({ ...at, heading: null, projected: false, metersAhead: 0 });
  expect(forwardOrigin({ lat: Number.NaN, lng: 1 }, 'X')).toBeNull();
});
