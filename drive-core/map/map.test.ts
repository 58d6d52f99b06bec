/*
 * Checks the rules that turn raw readings into what the map shows: which fixes are refused, where
 * the map points and how far it zooms, how the shown position glides, when the compass turns it
 * and which road is chosen. The cases use plain numbers around one fixed point and a fixed clock,
 * so they need neither a browser nor a drawn map.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import { refusalOf, toEngineFix } from './accepted-fix.ts';
import { chaseBearing, chaseZoom } from './chase-view.ts';
import { turnPhone, unknownBearing } from './phone-bearing.ts';
import { type Glide, ktUpdateSmoothPosition } from './position-glide.ts';
import { snapToRoad } from './road-snap.ts';

const here: LatLng = { lat: 42, lng: -71 };
/**
 * A reading so many metres due north of `here`.
 */
const reading = (metres: number, accuracy: number, mph = 0) => {
  const { lat, lng } = pointAt(here.lat, here.lng, 0, metres);
  return { lat, lng, accuracy, speed: mph, heading: null };
};
const NOW = 1_000_000;

// The pairs differ in one thing each: 30 m accuracy is refused at 3 mph but not at 10, and 1200 m
// is refused after 10 s but not after 31 s.
test.each([
  ['a weak first one', reading(0, 26), undefined, true],
  ['a weak one of a slow driver', reading(0, 30, 3), { ...here, ts: NOW - 1000 }, true],
  ['the same of a fast one', reading(0, 30, 10), { ...here, ts: NOW - 1000 }, false],
  ['a leap', reading(1200, 5), { ...here, ts: NOW - 10_000 }, true],
  ['a leap after a long silence', reading(1200, 5), { ...here, ts: NOW - 31_000 }, false],
])('%s: is the reading refused?', (_, coords, before, isRefused) => {
  expect(refusalOf(coords, before, NOW) !== null).toBe(isRefused);
});

test('the map turns with the route, else with the driver, and keeps its direction while they stand, also due north', () => {
  const fix = (speed: number, movementBearing: number) => ({ ...toEngineFix(reading(0, 5), null, NOW), heading: 200, speed, movementBearing });
  const known = { route: null, phone: 77, stable: 0 };
  expect(chaseBearing(fix(30, 90), { ...known, route: 45 })).toEqual({ bearing: 45, stable: 45 });
  expect(chaseBearing(fix(30, 90), known)).toEqual({ bearing: 90, stable: 90 });
  // A kept direction of 0 must not be taken for a missing one, or the map would swing to the
  // phone's 77.
  expect(chaseBearing(fix(0, 90), known)).toEqual({ bearing: 0, stable: 0 });
  expect(chaseBearing(fix(0, Number.NaN), { ...known, stable: null }).bearing).toBe(77);
  expect([0, 20, 60, 80].map(chaseZoom)).toEqual([17.5, 16.8, 15.6, 15]);
});

test('the map shows a standing driver calmly and a moving one where they are', () => {
  const glide: Glide = { smoothPos: null, targetPos: null };
  const shownFrom = (metres: number, mph: number) => {
    const at = pointAt(here.lat, here.lng, 0, metres);
    const [lng, lat] = ktUpdateSmoothPosition(glide, at.lat, at.lng, mph, 0);
    return distanceBetween(at.lat, at.lng, lat, lng);
  };
  shownFrom(0, 0);
  // Standing still, the position takes over 12% of the 6 m, so about 5.3 m remain.
  expect(shownFrom(6, 0)).toBeGreaterThan(5);
  let metres = 0;
  // Each step is the way driven in about one second at that speed.
  for (const mph of [20, 20, 20, 40, 40, 40, 70, 70, 70]) expect(shownFrom((metres += mph * 0.447), mph)).toBeLessThan(10);
});

// From 350 the first row changes by 20, 22 and 24 degrees; these agree, and 12% of the last is
// 2.88. In the second row the signs differ, and in the third each change is below 8 degrees.
test.each([
  [[10, 12, 14], 352.88],
  [[10, 330, 10], 350],
  [[355, 345, 352], 350],
])('a phone that pointed to 350 and now reads %j points to %d', (readings, bearing) => {
  const before = turnPhone(unknownBearing, 350, NOW);
  // The readings start 200 ms later, past the 150 ms in which a new bearing takes no reading.
  const after = readings.reduce((phone, heading, i) => turnPhone(phone, heading, NOW + 200 + i * 20), before);
  expect(after.bearing).toBeCloseTo(bearing);
});

// One road runs east to west 10 m north, the other north to south 20 m east. For a moving driver
// the crossing road scores 10 × 6 = 60 against 20; at speed 0 the heading is ignored and the
// nearer road wins.
test('the driver is on the road that leads their way, in either direction, unless a nearer one is hardly crossed', () => {
  const along = (bearing: number, from: LatLng): LngLat[] => [-200, 200].map((metres) => pointAt(from.lat, from.lng, bearing, metres)).map(({ lat, lng }) => [lng, lat]);
  const roads = [
    { class: 'minor', line: along(90, pointAt(here.lat, here.lng, 0, 10)) },
    { class: 'minor', line: along(0, pointAt(here.lat, here.lng, 90, 20)) },
  ];
  const snapped = (heading: number, speed: number) => snapToRoad(roads, { ...here, heading, speed }, null)!;
  expect(snapped(0, 40).lng).toBeGreaterThan(here.lng + 1e-4);
  expect(snapped(180, 40).lng).toBeGreaterThan(here.lng + 1e-4);
  expect(snapped(0, 0).lat).toBeGreaterThan(here.lat + 5e-5);
  // 60 m is beyond the reach of about 44 m, even with a matching direction.
  expect(snapToRoad([{ class: 'minor', line: along(0, pointAt(here.lat, here.lng, 90, 60)) }], { ...here, heading: 0, speed: 40 }, null)).toBeNull();
});
