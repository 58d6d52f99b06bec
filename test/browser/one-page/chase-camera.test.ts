/*
 * Checks who may move the map on the one-page app: the chase camera during a drive, the driver's
 * finger, or other code. Each camera test starts a route with begin, drives along the track it
 * returns and measures with view where the car falls on the canvas. The last test needs no route;
 * it drags the map away from a standing car and watches which traffic controls the page holds.
 */
import { expect } from 'vitest';
import { distanceBetween } from '../../../lib/geo.ts';
import type { DirectionsResponse } from '../../../lib/route/directions.ts';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { name: 'Work', lat: 42.3488, lng: -71.0852 };

async function begin(app: App) {
  const [route] = await app.routes(home, work);
  // The phone stands at the start before the page opens, so the first position the page gets lies
  // on the route.
  await app.phone.moveTo(home);
  await app.open('/kt2');
  await app.pass(2);
  const { distanceMeters: distance = 0, durationSeconds: duration = 0, geometry, steps = [] } = route!;
  const line = { type: 'LineString', coordinates: geometry?.coordinates ?? [] };
  // The route is put into the shape of a directions reply with a single leg, whose distance and
  // duration are therefore those of the whole.
  const fetched: DirectionsResponse = { routes: [{ distance, duration, geometry: line, legs: [{ distance, duration, steps }] }] };
  await app.page.evaluate(
    ({ place, fetched }) => {
      window.KT2!.routeSetDestination!(place);
      window.KT2!.routeSetRoute!(fetched);
      window.KT2!.routeStart!();
      window.KT2!.navCam!.setRouteMode();
    },
    { place: work, fetched },
  );
  return route!;
}

/**
 * Runs inside the page through evaluate, so it can't use anything from this module. Positions are
 * fractions of the canvas: x 0.5 is the middle, y 0.7 lies seven tenths of the way down.
 */
const view = () => {
  const map = window.KT_V2_MAP!;
  const { lat, lng } = window.KT2!.displayPosition!;
  const { x, y } = map.project([lng, lat]);
  const { clientWidth, clientHeight } = map.getCanvas();
  return { lat, lng, x: x / clientWidth, y: y / clientHeight, bearing: map.getBearing(), pitch: map.getPitch() };
};

test('the chase camera keeps the driver at one place on the screen, and nobody else moves the map', async ({ app }) => {
  const route = await begin(app);
  const seen: Array<ReturnType<typeof view>> = [];
  // Views are collected after position 15, once the camera has had time to settle behind the car.
  await app.drive(driveAlong(route).slice(0, 40), { each: async ({ at }) => void (at > 15 && seen.push(await app.page.evaluate(view))) });
  for (const { x, y, pitch } of seen) {
    // One digit of precision allows less than 0.05 either way, so x lies between 0.45 and 0.55.
    expect(x).toBeCloseTo(0.5, 1);
    expect(y).toBeCloseTo(0.7, 1);
    expect(pitch).toBeCloseTo(64, 0);
  }
  await app.screenshot('one-page-drive');

  const before = await app.page.evaluate(view);
  // Plays the part of other code that moves the map. Had it worked, the car would be projected far
  // outside the canvas and y would be nowhere near 0.7.
  await app.page.evaluate(() => void window.KT_V2_MAP!.easeTo({ center: [0, 0], duration: 0 }));
  const after = await app.page.evaluate(view);
  expect(distanceBetween(before.lat, before.lng, after.lat, after.lng)).toBeLessThan(20);
  expect(after.y).toBeCloseTo(0.7, 1);
});

test('a finger on the map lets the driver look around until Recenter', async ({ app }) => {
  const route = await begin(app);
  await app.drive(driveAlong(route).slice(0, 20));
  await app.drag({ x: 190, y: 420 }, { x: 190, y: 620 });
  // As after a missed turn.
  await app.page.evaluate(() => window.KT2!.navCam!.setRouteMode());
  // The slices join, 0 to 20, 20 to 24 and 24 to 30, so the car never jumps while the camera is
  // judged.
  await app.drive(driveAlong(route).slice(20, 24));
  expect((await app.page.evaluate(view)).y).not.toBeCloseTo(0.7, 1);
  await app.page.tap('[data-action="action-recenter"]');
  await app.drive(driveAlong(route).slice(24, 30));
  expect((await app.page.evaluate(view)).y).toBeCloseTo(0.7, 1);
});

test('who looks at another place keeps the signs around the car in mind', async ({ app }) => {
  const metresTo = async (place: typeof home) => {
    const controls = await app.page.evaluate(() => window.KT2!.trafficControls ?? []);
    // Without controls the minimum is Infinity, which counts as too far, so the waits below go on
    // until some have come.
    return Math.min(...controls.map(({ lat, lng }) => distanceBetween(lat, lng, place.lat, place.lng)));
  };
  await app.open('/kt2');
  await app.drive(standAt(home, 3));
  await app.until(async () => (await metresTo(home)) < 300);
  for (let i = 0; i < 6; i += 1) await app.drag({ x: 190, y: 200 }, { x: 190, y: 700 });
  const shown = await app.page.evaluate(() => window.KT2!.map!.getCenter());
  expect(distanceBetween(home.lat, home.lng, shown.lat, shown.lng)).toBeGreaterThan(1500);
  // Signs are looked for every few seconds at most.
  await app.pass(9);
  // A small move once that pause is over makes the page look again, now around the place shown.
  await app.drag({ x: 190, y: 200 }, { x: 190, y: 250 });
  await app.until(async () => (await metresTo(shown)) < 300);
  // The signs at home must still be held: those of the new place are added and don't replace them.
  expect(await metresTo(home)).toBeLessThan(300);
});
