import { expect } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { distanceToRouteMeters } from '../../navigation/reroute-distance.ts';
import { type App, driveAlong, goingStraightAfter, standAt, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const destination = { name: 'Harbor Cafe', ...pointAt(start.lat, start.lng, 240, 2500) };
const CITY_SPEED = 13.4;

async function chooseRoute(app: App) {
  const [route] = await app.routes(start, destination);
  await app.store('kt_route_state', { active: true, startedAt: 1, destination, selectedRoute: route });
  return { line: route!.geometry!.coordinates!, steps: route!.steps! };
}

const followedLine = ({ page }: App) => page.evaluate(() => window.KTNav!.geometry);

test('a driver who misses a turn is guided on along a new route, also after a reload', async ({ app }) => {
  const { line, steps } = await chooseRoute(app);
  await app.open('/kt?nav=1');
  await app.pass(3);
  const missed = steps.findIndex(({ maneuver }) => maneuver?.type === 'turn');
  const metres = steps.slice(0, missed).reduce((sum, { distance = 0 }) => sum + distance, 0);

  let leftAt: number | undefined;
  let newLine = line;
  const detour = await app.drive(driveAlong(goingStraightAfter(line, metres, 600)), {
    each: async ({ at, position: { lat, lng } }) => {
      if (distanceToRouteMeters(lat, lng, line) > 75) leftAt ??= at;
      newLine = await followedLine(app);
      return newLine.length === line.length;
    },
  });
  const updated = detour.heard.filter(({ text }) => text === 'Route updated.');
  expect(updated).toHaveLength(1);
  expect(updated[0]!.at - leftAt!).toBeLessThanOrEqual(2);

  const onward = await app.drive(driveAlong(newLine, { from: CITY_SPEED }).slice(0, 30), { watch: { banner: '#ktManeuverText' } });
  const nextRoad = await app.page.evaluate(() => window.KTNav!.steps[1]!.name!);
  const heard = onward.heard.map(({ text }) => text);
  expect(heard).not.toContain('Route updated.');
  expect(heard.join()).toContain(`onto ${nextRoad}`);
  expect(onward.read.banner.map(({ text }) => text).join()).toContain(`onto ${nextRoad}`);
  await app.screenshot('rerouted');

  await app.open('/kt');
  await app.pass(3);
  expect(await followedLine(app)).toEqual(newLine);
});

test('far from every road, a new route is announced once and not fetched again and again', async ({ app }) => {
  await chooseRoute(app);
  await app.open('/kt?nav=1');
  await app.drive(standAt({ lat: 42.37252, lng: -71.07157 }, 30));
  expect(app.heard.filter(({ text }) => text === 'Route updated.')).toHaveLength(1);
  // The driver's own choice is the first.
  expect(app.backend.faults.received.filter(({ path }) => path === '/route')).toHaveLength(2);
});
