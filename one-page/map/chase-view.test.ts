import { expect, test } from 'vitest';
import { angleBetween, bearingBetween, distanceBetween, pointAt } from '../../lib/geo.ts';
import { atRest, type Camera, cameraCenterForGps, type Chase, type DriverFix, glide, PROFILES, takeFix, travelModeOf } from './chase-view.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const inCar = (now: number) => ({ travelMode: 'car', isNorthUp: false, now }) as const;

function after(fixes: Array<[at: number, fix: Partial<DriverFix>]>, start: Chase = atRest()): Chase {
  return fixes.reduce((chase, [at, fix]) => takeFix(chase, { ...HERE, ...fix }, inCar(at)), start);
}

test('the chase view comes after an unbroken stretch of movement', () => {
  const driving = { speed: 5, heading: 90 };
  expect(after([[1000, driving]]).target).toMatchObject({ pitch: 45, zoom: 17 });
  expect(after([[1000, driving], [2700, driving]]).target).toMatchObject({ pitch: 45 });
  expect(after([[1000, driving], [2800, driving]])).toMatchObject({ mode: 'follow', target: { pitch: 64, zoom: 18.4 } });
  expect(after([[1000, driving], [2000, { speed: 3 }], [2900, driving]])).toMatchObject({ mode: 'idle', target: { pitch: 45 } });
  const onRoute = after([[1000, { speed: 0 }]], { ...atRest(), routeActive: true });
  expect(onRoute).toMatchObject({ mode: 'route', target: { pitch: 64 } });
});

test('who stands, or has a phone that tells no course, keeps the last one', () => {
  const east = { speed: 20, heading: 90 };
  const course = (...fixes: Array<Partial<DriverFix>>) => after(fixes.map((fix, i) => [1000 * (i + 1), fix])).target?.bearing;
  expect(course(east, { speed: 0, heading: 0 })).toBe(90);
  expect(course(east, { speed: 0, heading: 217 })).toBe(90);
  expect(course(east, { speed: 20, heading: null, ...pointAt(HERE.lat, HERE.lng, 180, 9) })).toBeCloseTo(180, 0);
  expect(takeFix(atRest(), { ...HERE, ...east }, { ...inCar(1000), isNorthUp: true }).target).toMatchObject({ bearing: 0, course: 90 });
});

test.each([60, 30, 120])('at one fix a second the road flows evenly, with %i frames', (framesPerSecond) => {
  const metresPerSecond = 13.4;
  const course = (second: number) => (second < 10 ? 0.1 : Math.min(90, 30 * (second - 9)));
  const steps: number[] = [];
  const turns: number[] = [];
  let chase = atRest();
  let at = HERE;
  let last: Camera | null = null;
  for (let second = 0; second < 20; second += 1) {
    at = pointAt(at.lat, at.lng, course(second), metresPerSecond);
    chase = takeFix(chase, { ...at, speed: 30, heading: course(second) }, inCar(1000 * second + 1));
    for (let frame = 1; frame <= framesPerSecond; frame += 1) {
      const now = 1000 * second + 1 + (1000 * frame) / framesPerSecond;
      const next = glide(chase.current!, chase.target!, now, 1000 / framesPerSecond);
      chase.current = next;
      if (last && second > 3) {
        steps.push(distanceBetween(last.lat, last.lng, next.lat, next.lng) * framesPerSecond);
        turns.push(angleBetween(last.bearing, next.bearing) * framesPerSecond);
      }
      last = next;
    }
  }
  // Metres and degrees a second.
  const straight = steps.slice(0, 5 * framesPerSecond);
  expect(Math.min(...straight)).toBeGreaterThan(12);
  expect(Math.max(...straight)).toBeLessThan(15);
  expect(Math.max(...steps)).toBeLessThan(40);
  expect(Math.max(...turns)).toBeLessThan(90);
});

test('a turn through north goes the short way', () => {
  const chase = after([[1000, { speed: 20, heading: 350 }], [2000, { speed: 20, heading: 10 }]]);
  expect(angleBetween(glide(chase.current!, chase.target!, 2100, 100).bearing, 0)).toBeLessThan(10);
});

test('the driver stands below the middle, with the road ahead above', () => {
  const screen = { width: 390, height: 844, fieldOfView: 36.87 };
  const camera = { ...HERE, bearing: 90, pitch: 0, zoom: 18 };
  const metresPerPixel = (40_075_017 * Math.cos((HERE.lat * Math.PI) / 180)) / (512 * 2 ** 18);
  const flat = cameraCenterForGps(camera, PROFILES.car, screen);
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
