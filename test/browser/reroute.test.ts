/*
 * Takes drivers off their route and checks when a new one is fetched, what they hear meanwhile and
 * which line is followed afterwards. Each test begins with a chosen route written to storage,
 * which the page picks up when it opens; position readings then move the car. The first route
 * request in the backend's log belongs to that choice, and those after it are reroutes. A changed
 * line in the page's navigation shows that a new route has been taken.
 */
import { expect } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { distanceToRouteMeters } from '../../lib/route/reroute-distance.ts';
import { type App, driveAlong, goingStraightAfter, standAt, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const destination = { name: 'Harbor Cafe', ...pointAt(start.lat, start.lng, 240, 2500) };
const CITY_SPEED = 13.4;

/**
 * Must run before the page opens, as navigation starts from the stored state. Asking for the route
 * here is itself a request that the backend logs.
 */
async function chooseRoute(app: App, wishes: { type?: string; preferences?: object } = {}) {
  const [route] = await app.routes(start, destination);
  const { type, preferences } = wishes;
  await app.store('kt_route_state', { active: true, startedAt: 1, destination, preferences, selectedRoute: { ...route, type } });
  return { line: route!.geometry!.coordinates!, steps: route!.steps! };
}

const followedLine = ({ page }: App) => page.evaluate(() => window.KTNav!.geometry);

test('a driver who misses a turn is guided on along a new route, also after a reload', async ({ app }) => {
  const { line, steps } = await chooseRoute(app);
  await app.open('/kt?nav=1');
  await app.pass(3);
  const missed = steps.findIndex(({ maneuver }) => maneuver?.type === 'turn');
  // Adds up the steps before the first turn: with 120 and 80 metres before it, the car drives
  // straight on after 200. A step without a distance counts as 0.
  const metres = steps.slice(0, missed).reduce((sum, { distance = 0 }) => sum + distance, 0);

  let leftAt: number | undefined;
  let newLine = line;
  const detour = await app.drive(driveAlong(goingStraightAfter(line, metres, 600)), {
    each: async ({ at, position: { lat, lng } }) => {
      // Keeps only the first moment the car is more than 75 metres off the line; later readings do
      // not move it.
      if (distanceToRouteMeters(lat, lng, line) > 75) leftAt ??= at;
      newLine = await followedLine(app);
      // The lines are compared by their first points, as a new route begins near the car and not
      // at the old start. The result turns false once the page follows another line.
      return String(newLine[0]) === String(line[0]);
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
  expect(onward.read.banner[0]!.text).toContain(`onto ${nextRoad}`);
  await app.screenshot('rerouted');

  // Opened without the nav parameter, so the new route can only come from what was stored.
  await app.open('/kt');
  await app.pass(3);
  expect(await followedLine(app)).toEqual(newLine);
});

test('far from every road, a new route is announced once and not fetched again and again', async ({ app }) => {
  await chooseRoute(app);
  await app.open('/kt?nav=1');
  // The car stands still away from the roads, so it remains off the new route too. Without a
  // brake, each of the 30 readings could ask for another one.
  await app.drive(standAt({ lat: 42.37252, lng: -71.07157 }, 30));
  expect(app.heard.filter(({ text }) => text === 'Route updated.')).toHaveLength(1);
  // The driver's own choice is the first.
  expect(app.backend.faults.received.filter(({ path }) => path === '/route')).toHaveLength(2);
});

/**
 * Leaves out the first request, which chooseRoute made.
 */
const asked = ({ backend }: App) => backend.faults.received.filter(({ path }) => path === '/route').slice(1);

test('a weak signal takes nobody off the route; whoever leaves it gets the kind of route that was chosen', async ({ app }) => {
  const preferences = { avoidTolls: true };
  const { line } = await chooseRoute(app, { type: 'scenic', preferences });
  await app.open('/kt?nav=1');
  const away = pointAt(start.lat, start.lng, 60, 300);
  await app.drive(standAt(start, 3));
  // Same place and same number of readings as in the next drive; only the poor accuracy differs,
  // so it alone must be what holds back the new route.
  await app.drive(standAt(away, 12).map((reading) => ({ ...reading, accuracy: 200 })));
  expect(asked(app)).toEqual([]);
  await app.drive(standAt(away, 12));
  expect(asked(app)[0]!.body).toMatchObject({ context: { preferences, mode: 'scenic' } });
  expect(await followedLine(app)).not.toEqual(line);
  // The driver has changed their mind on the way.
  await app.store('kt_nav_settings_v1', { avoidHighways: true });
  await app.drive(standAt(pointAt(start.lat, start.lng, 150, 900), 12));
  // The newer setting is added to the wishes chosen with the route and does not replace them.
  expect(asked(app).at(-1)!.body).toMatchObject({ context: { preferences: { avoidTolls: true, avoidHighways: true }, mode: 'scenic' } });
});

test('without a connection the driver hears once that the route was left, and is guided again when it is back', async ({ app }) => {
  const { line } = await chooseRoute(app);
  await app.open('/kt?nav=1');
  await app.drive(standAt(start, 3));
  // Aborting looks like a dead network to the page, unlike an error status from a backend that can
  // be reached.
  await app.page.route('**/api/korvel-tambo/route', (request) => request.abort());
  const far = pointAt(start.lat, start.lng, 60, 120);
  await app.drive(standAt(far, 15));
  expect(app.heard.filter(({ text }) => text === "You've left the route.")).toHaveLength(1);
  expect(await app.page.innerText('#ktManeuverText')).toBe('No connection');
  // The map lies flat while there is no route to look along.
  expect(await app.page.evaluate(() => window.KTState!.map!.getPitch())).toBe(0);
  await app.screenshot('no-connection');
  // From here requests get through again, and a few more readings at the same spot must be enough
  // to bring a new route.
  await app.page.unrouteAll();
  await app.drive(standAt(far, 5));
  expect(await followedLine(app)).not.toEqual(line);
  expect(await app.page.innerText('#ktManeuverText')).not.toMatch(/No connection|Recalculating/);
});

test('who is far past the destination when the page opens again, or after minutes without a reading, gets a new route', async ({ app }) => {
  const { line } = await chooseRoute(app);
  const beyond = pointAt(destination.lat, destination.lng, 240, 1000);
  // Stored before opening, so the page already starts with a position past the destination. That
  // must not be taken for an arrival.
  await app.store('kt_last_gps', { ...beyond, ts: Date.now() });
  await app.open('/kt');
  await app.drive(standAt(beyond, 12));
  const newLine = await followedLine(app);
  expect(newLine).not.toEqual(line);

  await app.drive(driveAlong(newLine).slice(0, 20));
  // A long gap without readings; the next one is far away, and must lead to a second new route and
  // not to an arrival.
  await app.pass(300);
  await app.drive(standAt(pointAt(destination.lat, destination.lng, 60, 3000), 12));
  expect(await followedLine(app)).not.toEqual(newLine);
  const heard = app.heard.map(({ text }) => text);
  expect(heard.filter((text) => text === 'Route updated.')).toHaveLength(2);
  expect(heard.join()).not.toContain('arrived');
});

// Vitest's test.for passes the table row first and the fixtures second.
test.for([
  ['/kt', '#ktEndRouteBtn'],
  ['/kt2', '#kt-inline-end-drive'],
] as const)('%s leaves alone the drive that has been begun in another tab', async ([page, end], { app }) => {
  const { line } = await chooseRoute(app);
  await app.open(page);
  await app.drive(standAt(start, 3));
  // Differs from this tab's drive in its start time, destination and reversed line, so an
  // overwrite would show.
  const other = { active: true, startedAt: Date.now(), destination: { ...start, name: 'Home' }, selectedRoute: { geometry: { coordinates: line.toReversed() } } };
  await app.store('kt_route_state', other);
  await app.drive(standAt(pointAt(start.lat, start.lng, 60, 300), 20));
  // Proves that this tab did ask for a new route; otherwise the unchanged state below would show
  // nothing.
  expect(asked(app)).not.toEqual([]);
  expect(await app.stored('kt_route_state')).toEqual(other);
  // Ending the drive here must not wipe the stored one either, as it belongs to the other tab.
  await app.page.tap(end);
  await app.pass(3);
  expect(await app.stored('kt_route_state')).toEqual(other);
});
