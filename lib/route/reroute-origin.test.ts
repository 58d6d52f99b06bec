/*
 * Checks where a new route starts for a moving fix, and how that route is then joined to the
 * driver's real position. The first tables call metresAhead and forwardOrigin directly. The last
 * one lays a two-point route at a chosen bearing and distance from the fix, runs it through
 * fromDriver with a forward origin, and adds up step lengths to see where each maneuver falls.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type LngLat, pointAt } from '../geo.ts';
import type { AdaptedRoute } from './directions.ts';
import { forwardOrigin, fromDriver, metresAhead } from './reroute-origin.ts';

// The pairs straddle each change of formula: 18 gives 22 + 1.25 × 18 = 44.5, 20 gives 55 + 0.65 ×
// 20 = 68, and 90 would give 109.5 but is held at 105.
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

// A speed in m/s wins over one in mph. Courses wrap into one turn, so -10 becomes 350 and 370
// becomes 10, and undefined entries are passed over.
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
  // NaN isn't null, so it is picked as the course and only then counts as no heading; without a
  // direction even 45 mph moves the start nowhere.
  expect(forwardOrigin({ ...at, heading: Number.NaN, speed: 45 }, 'X')).toMatchObject({ ...at, heading: null, projected: false, metersAhead: 0 });
  expect(forwardOrigin({ lat: Number.NaN, lng: 1 }, 'X')).toBeNull();
});

// The driver heads north, and `leads` is the bearing of the route's first road. 5° is below the
// 45° that make a turn, so 68 and 300 m merge into one step of 368. A start 90° to the side, or a
// speed of 0, leaves the route as it came, with its turn at 300.
test.each<[string, mph: number, begins: [bearing: number, metres: number], leads: number, maneuvers: string[]]>([
  ['a new route begins where the driver is', 45, [0, 68], 5, ['depart  0', 'turn left 368']],
  ['one that begins in a side road, with the turn into it', 45, [4, 68], 90, ['depart  0', 'turn right 68', 'turn left 368']],
  ['one that leads back, with a U-turn', 45, [0, 68], 180, ['depart  0', 'turn uturn 68', 'turn left 368']],
  ['one beside a parking lot begins at the road', 8, [90, 80], 0, ['depart  0', 'turn left 300']],
  ['whoever stands sets out on it', 0, [0, 12], 0, ['depart  0', 'turn left 300']],
])('%s', (_, speed, [bearing, metres], leads, maneuvers) => {
  const begin = pointAt(at.lat, at.lng, bearing, metres);
  const corner = pointAt(begin.lat, begin.lng, leads, 300);
  const [start, turn] = [begin, corner].map(({ lat, lng }): LngLat => [lng, lat]) as [LngLat, LngLat];
  const steps = [
    { name: 'Elm Street', distance: 300, maneuver: { type: 'depart', location: start, instruction: 'Head out on Elm Street' } },
    { name: 'Oak Street', distance: 0, maneuver: { type: 'turn', modifier: 'left', location: turn } },
  ];
  const route: AdaptedRoute = { distance: 300, duration: 30, geometry: { type: 'LineString', coordinates: [start, turn] }, legs: [{ distance: 300, duration: 30, steps }] };
  const led = fromDriver(route, forwardOrigin({ ...at, heading: 0, speed }, 'OFF_ROUTE')!);
  let driven = 0;
  // Metres are added after the words are made, so each maneuver shows the distance driven before
  // it. A depart has no modifier, hence its two spaces.
  const told = led.legs[0]!.steps.map(({ maneuver, distance = 0 }) => {
    const words = `${maneuver!.type} ${maneuver!.modifier ?? ''} ${Math.round(driven)}`;
    driven += distance;
    return words;
  });
  expect(told).toEqual(maneuvers);
  // The route's total has to grow by the same metres as its steps.
  expect(led.distance).toBeCloseTo(driven);
  expect(led.geometry.coordinates[0]).toEqual(led.legs[0]!.steps[0]!.maneuver!.location);
});
