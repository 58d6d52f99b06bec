import { expect } from 'vitest';
import { driveAlong, test } from '../kit/test.ts';
import { outOfReach } from './out-of-reach.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { lat: 42.3488, lng: -71.0852 };

test.for([
  [390, 844],
  [360, 640],
  [844, 390],
  [640, 360],
])('on a screen of %i x %i every button stays in reach while driving', async ([width, height], { app }) => {
  const [route] = await app.routes(home, work);
  await app.page.setViewportSize({ width: width!, height: height! });
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute: route });
  await app.open('/kt');
  await app.drive(driveAlong(route!).slice(0, 20));
  expect(await app.page.isVisible('#ktManeuverBanner')).toBe(true);
  expect(await app.page.isVisible('#ktEndRouteBtn')).toBe(true);
  expect(await app.page.evaluate(outOfReach)).toEqual([]);
  await app.screenshot(`drive-${width}x${height}`);
});
