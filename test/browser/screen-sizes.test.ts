import { expect } from 'vitest';
import { driveAlong, standAt, test } from '../kit/test.ts';
import { outOfReach } from './out-of-reach.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { lat: 42.3488, lng: -71.0852 };

const SIZES = [
  [390, 844],
  [360, 640],
  [844, 390],
  [640, 360],
  [320, 568],
] as const;
const PAGES = [
  ['/kt', '#ktManeuverBanner', '#ktEndRouteBtn'],
  ['/kt2', '#kt-clean-maneuver-hud', '#kt-inline-end-drive'],
] as const;

test.for(PAGES.flatMap(([path, ...shown]) => SIZES.map(([width, height]) => ({ path, width, height, shown }))))(
  'at $path on a screen of $width x $height every button stays in reach while driving',
  async ({ path, width, height, shown }, { app }) => {
    const [route] = await app.routes(home, work);
    await app.page.setViewportSize({ width, height });
    await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
    await app.open(path);
    await app.drive(driveAlong(route!).slice(0, 70));
    await app.page.locator('#ktLimitSign:not(.unknown)').waitFor();
    for (const part of shown) expect(await app.page.isVisible(part)).toBe(true);
    expect(await app.page.evaluate(outOfReach)).toEqual([]);
    await app.screenshot(`drive${path.replace('/', '-')}-${width}x${height}`);
  },
);

test('a driver who stands keeps the own arrow in view when the phone is turned', async ({ app }) => {
  const [route] = await app.routes(home, work);
  const way = driveAlong(route!).slice(0, 40);
  await app.open('/kt');
  await app.drive(way);
  await app.drive(standAt(way.at(-1)!, 3));
  const arrow = async () => (await app.page.locator('canvas.maplibregl-marker').boundingBox())!;
  const upright = await arrow();
  await app.page.setViewportSize({ width: 844, height: 390 });
  await app.until(async () => (await arrow()).y + 50 < 390, 5);
  await app.screenshot('turned-while-standing');
  await app.page.setViewportSize({ width: 390, height: 844 });
  await app.until(async () => (await arrow()).y === upright.y, 5);
});
