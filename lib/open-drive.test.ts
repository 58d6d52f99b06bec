/*
 * Checks an open drive from its turning point and choice of route to the hand-over and the words
 * at its end.
 */
import { expect, test } from 'vitest';
import { distanceBetween } from './geo.ts';
import { DRIVE_END, handOver, milesText, optionFor, placeReached, targetPoint } from './open-drive.ts';
import { METRES_PER_MILE } from './units.ts';

// Half the time counts: 15 minutes at 25 mph are 7.5 minutes out, or 3.125 miles. An unknown mood
// drives at 32 mph. One calm minute would reach only about 335 m and is raised to 800.
test.each([
  ['mommy', 15, 3.125],
  ['adventure', 120, 40],
  ['unknown', 60, 16],
  ['calm', 1, 800 / METRES_PER_MILE],
])('a %s drive of %d minutes turns round after %d miles', (mood, minutes, miles) => {
  const from = { lat: 52, lng: 13 };
  const to = targetPoint(from, minutes, mood, 70);
  expect(distanceBetween(from.lat, from.lng, to.lat, to.lng) / METRES_PER_MILE).toBeCloseTo(miles, 4);
});

test.each([
  [{ name: 'Mill Pond', address: '12 Elm Street' }, 'Mill Pond'],
  [{ name: 'Scenic Drive Loop', address: DRIVE_END.loop }, 'your starting point'],
  [{ name: 'Night Cruise', address: DRIVE_END.elsewhere }, 'your destination'],
  [{}, 'your destination'],
])('at the end of a drive to %o the driver has come to %s', (destination, place) => {
  expect(placeReached(destination)).toBe(place);
});

test('the mood picks its route, else the first', () => {
  const options = [{ routeType: 'fastest' }, { routeType: 'avoid_tolls' }];
  expect(optionFor('calm', options)).toBe(options[1]);
  // No option is of the scenic type, so the first is taken.
  expect(optionFor('scenic', options)).toBe(options[0]);
  expect(optionFor('calm', [])).toBeUndefined();
});

test('a route is handed over with every step, twice, and the line once', () => {
  const steps = Array.from({ length: 61 }, (_, i) => ({ name: `s${i}`, exits: '12', distance: 5, geometry: { i } }));
  const route = handOver({ steps, distanceMeters: 6759, durationSeconds: 600, personality: 'x' }, 'calm');
  // The mood's name wins over the option's personality, while provider and type fall back to
  // defaults because the option has neither.
  expect(route).toMatchObject({ name: 'Calm Drive', distance: '4.2 mi', duration: 10, provider: 'osrm', type: 'open_drive' });
  expect(route.steps).toHaveLength(61);
  expect(route.steps![0]).toMatchObject({ name: 's0', exits: '12', distanceMeters: 5, maneuver: null, geometry: null });
  // The copy in raw lacks the key altogether, whereas the outer steps hold null.
  expect(route.raw!.steps![0]).not.toHaveProperty('geometry');
  expect(milesText(150)).toBe('150 m');
});
