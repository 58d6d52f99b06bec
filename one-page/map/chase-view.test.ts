/*
 * Checks the chase camera with made-up fixes and a made-up clock, without a map. Fixes go through
 * `takeFix`, which returns the next state; its target is then compared directly, moved on in time
 * by `expectedPlace` or followed frame by frame with `glide`. Speeds go in as mph, times as
 * milliseconds, and distances come out in metres.
 */
import { expect, test } from 'vitest';
import { angleBetween, bearingBetween, distanceBetween, type LngLat, pointAt } from '../../lib/geo.ts';
import { prepareLine, type RouteLine } from '../../lib/route/route-line.ts';
import { progressOn } from '../../lib/route/route-progress.ts';
import { atRest, type Camera, cameraCenterForGps, type Chase, type DriverFix, expectedPlace, glide, PROFILES, takeFix, travelModeOf } from './chase-view.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const inCar = (now: number) => ({ travelMode: 'car', isNorthUp: false, now }) as const;

/**
 * Each fix builds on the state the one before left, so the times must rise. A fix without a place
 * of its own stays at `HERE`.
 */
function after(fixes: Array<[at: number, fix: Partial<DriverFix>]>, start: Chase = atRest()): Chase {
  return fixes.reduce((chase, [at, fix]) => takeFix(chase, { ...HERE, ...fix }, inCar(at)), start);
}

test('the chase view comes after an unbroken stretch of movement', () => {
  const driving = { speed: 5, heading: 90 };
  expect(after([[1000, driving]]).target).toMatchObject({ pitch: 45, zoom: 17 });
  expect(after([[1000, driving], [2700, driving]]).target).toMatchObject({ pitch: 45 });
  // The car's delay is 1800 ms: 2700 is only 1700 after the first fix, 2800 is just enough.
  expect(after([[1000, driving], [2800, driving]])).toMatchObject({ mode: 'follow', target: { pitch: 64, zoom: 18.4 } });
  // 3 mph is below the car's 4, so the count starts again at 2900.
  expect(after([[1000, driving], [2000, { speed: 3 }], [2900, driving]])).toMatchObject({ mode: 'idle', target: { pitch: 45 } });
  const onRoute = after([[1000, { speed: 0 }]], { ...atRest(), routeActive: true });
  expect(onRoute).toMatchObject({ mode: 'route', target: { pitch: 64 } });
});

test('who stands, or has a phone that tells no course, keeps the last one', () => {
  const east = { speed: 20, heading: 90 };
  const course = (...fixes: Array<Partial<DriverFix>>) => after(fixes.map((fix, i) => [1000 * (i + 1), fix])).target?.bearing;
  expect(course(east, { speed: 0, heading: 0 })).toBe(90);
  expect(course(east, { speed: 0, heading: 217 })).toBe(90);
  // Nine metres south is more than the three needed to take the course from two places.
  expect(course(east, { speed: 20, heading: null, ...pointAt(HERE.lat, HERE.lng, 180, 9) })).toBeCloseTo(180, 0);
  expect(takeFix(atRest(), { ...HERE, ...east }, { ...inCar(1000), isNorthUp: true }).target).toMatchObject({ bearing: 0, course: 90 });
});

/** Metres and degrees a second, frame by frame, of a car at 13.4 m/s. */
function drive(framesPerSecond: number, fixEvery: number, course: (second: number) => number, { until = Infinity, line = null as RouteLine | null } = {}) {
  const steps: number[] = [];
  const turns: number[] = [];
  let chase = atRest();
  let at = HERE;
  let last: Camera | null = null;
  for (let second = 0; second < 24; second += 1) {
    at = pointAt(at.lat, at.lng, course(second), 13.4);
    // The extra millisecond keeps the first time off 0, which `takeFix` reads as not yet moving.
    if (second % fixEvery === 0 && second < until) chase = takeFix(chase, { ...at, speed: 30, heading: course(second) }, { ...inCar(1000 * second + 1), line });
    if (chase.target!.road) chase.target!.road.until ??= 300;
    for (let frame = 1; frame <= framesPerSecond; frame += 1) {
      const now = 1000 * second + 1 + (1000 * frame) / framesPerSecond;
      const next = glide(chase.current!, chase.target!, now, 1000 / framesPerSecond);
      chase.current = next;
      // Seconds 0 to 3 are left out, because the view changes from idle to chase in them.
      if (last && second > 3) {
        steps.push(distanceBetween(last.lat, last.lng, next.lat, next.lng) * framesPerSecond);
        turns.push(angleBetween(last.bearing, next.bearing) * framesPerSecond);
      }
      last = next;
    }
  }
  return { steps, turns };
}

test.each([
  [60, 1],
  [30, 1],
  [120, 1],
  [60, 3],
])('with %i frames a second and a fix every %i s the road flows evenly', (framesPerSecond, fixEvery) => {
  // A heading of exactly 0 would count as none, hence 0.1.
  const straight = drive(framesPerSecond, fixEvery, () => 0.1).steps;
  expect(Math.min(...straight)).toBeGreaterThan(12);
  expect(Math.max(...straight)).toBeLessThan(15);
  const bend = drive(framesPerSecond, fixEvery, (second) => (second < 10 ? 0.1 : Math.min(90, 30 * (second - 9))));
  // With a fix every three seconds the bend from 0.1° to 90° arrives in one piece, so the bounds
  // grow with the gap.
  expect(Math.max(...bend.steps)).toBeLessThan(40 * fixEvery);
  expect(Math.max(...bend.turns)).toBeLessThan(90 * fixEvery);
});

test('without a signal the driver goes on along the route as far as the next maneuver, and nowhere without one', () => {
  const north = pointAt(HERE.lat, HERE.lng, 0, 200);
  const east = pointAt(north.lat, north.lng, 90, 1000);
  const line = prepareLine([HERE, north, east].map(({ lat, lng }) => [lng, lat] as LngLat));
  const chase = takeFix(atRest(), { ...pointAt(HERE.lat, HERE.lng, 0, 50), speed: 30, heading: 1 }, { ...inCar(0), line });
  const after = (seconds: number) => expectedPlace(chase.target!, 1000 * seconds);
  const metres = (seconds: number) => progressOn(line, after(seconds).lat, after(seconds).lng)!.progressM;
  // Without `until` the driver is believed to go on for 3.5 s, so 4 s and 20 s give the same
  // place.
  expect(metres(20)).toBeCloseTo(metres(4), 0);
  chase.target!.road!.until = 300;
  expect(metres(15)).toBeCloseTo(50 + 15 * 13.4, -1);
  // After 15 s the driver is about 251 m along, past the corner at 200 m: the route's turn of 90°
  // is added to the fix's own 1°.
  expect(after(15).course).toBeCloseTo(91, 0);
  expect(metres(60)).toBeCloseTo(300, 0);
});

test('who brakes for a red light is not drawn beyond it', () => {
  // Losing 8 mph in a second is about 3.6 m/s². Two seconds on from 9.8 m/s that makes 19.7 − 7.2,
  // some 12.5 m.
  const chase = after([[0, { speed: 30, heading: 90 }], [1000, { speed: 22, heading: 90 }]]);
  const { lat, lng } = expectedPlace(chase.target!, 3000);
  // On at 22 mph it would be 20 m.
  expect(distanceBetween(HERE.lat, HERE.lng, lat, lng)).toBeLessThan(14);
});

test('with north up the map is flat, and the road ahead shows whichever way it goes', () => {
  const north = (speed: number) => takeFix(after([[1, { speed, heading: 180 }]]), { ...HERE, speed, heading: 180 }, { ...inCar(3000), isNorthUp: true }).target!;
  expect(north(30)).toMatchObject({ pitch: 0, bearing: 0, prof: { anchorY: 0.5 } });
  // Twice 35 mph takes off one zoom level: 15 at 70 mph against 16 at 20.
  expect(north(70).zoom).toBeLessThan(north(20).zoom);
});

test('a turn through north goes the short way', () => {
  const chase = after([[1000, { speed: 20, heading: 350 }], [2000, { speed: 20, heading: 10 }]]);
  // A tenth of a second covers 16% of the 20° between them: 350 becomes 353.2, 6.8° short of
  // north.
  expect(angleBetween(glide(chase.current!, chase.target!, 2100, 100).bearing, 0)).toBeLessThan(10);
});

test('the driver stands below the middle, with the road ahead above', () => {
  const screen = { width: 390, height: 844, fieldOfView: 36.87 };
  const camera = { ...HERE, bearing: 90, pitch: 0, zoom: 18 };
  const metresPerPixel = (40_075_017 * Math.cos((HERE.lat * Math.PI) / 180)) / (512 * 2 ** 18);
  const flat = cameraCenterForGps(camera, PROFILES.car, screen);
  // An anchor at 0.7 is 0.2 of the height below the middle, so the map's centre lies 168.8 pixels,
  // about 37 m, ahead. Without pitch the field of view cancels out.
  expect(distanceBetween(HERE.lat, HERE.lng, flat.lat, flat.lng)).toBeCloseTo(0.2 * 844 * metresPerPixel, 0);
  expect(bearingBetween(HERE.lat, HERE.lng, flat.lat, flat.lng)).toBeCloseTo(90, 0);
});

test.each([
  [[undefined, '', 'Bicycle'], 'bike'],
  [['pedestrian', 'car'], 'walk'],
  [[null], 'car'],
])('%j is %s', (names, mode) => {
  expect(travelModeOf(names)).toBe(mode);
});
