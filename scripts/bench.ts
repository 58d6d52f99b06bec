/*
 * Measures what one position costs, from the whole app down to the route's own functions, and
 * prints the times. A drive through a town and a very long route on the map page both run in a
 * browser and share one build. The route functions then run directly in Node, and the gateway's
 * own bench comes last. The console is silenced until that last part, so results go out through
 * the saved `print`.
 */
import { benchGateway } from '../gateway/bench.ts';
import { type LngLat, pointAt } from '../lib/geo.ts';
import { follow } from '../lib/route/follow-route.ts';
import { bridgeRecordOf, emptyNav, navStateOf } from '../lib/route/nav-record.ts';
import { lineOf } from '../lib/route/route-line.ts';
import { maneuversAlong } from '../lib/route/route-place.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { takeSnapshot } from '../map/route-snapshot.ts';
import { chooseSurface, type MapHold, NO_HOLD } from '../map/route-surface.ts';
import { guide, idleGuidance } from '../navigation/guidance-engine.ts';
import { distanceToRouteMeters } from '../lib/route/reroute-distance.ts';
import { openApp } from '../test/kit/app.ts';
import { launchBrowser } from '../test/kit/browser.ts';
import { buildAll, type Built, removeBuilt } from '../test/kit/build.ts';
import { startServers } from '../test/kit/servers.ts';
import type { Reading } from '../test/kit/track.ts';
import { measureDrive } from './bench-drive.ts';

/**
 * 50,000 points, 20 m apart, make the 1,000 km. With 50 points to a step, each step is 1 km long
 * and the route has 1,000 of them; 2,000 fixes cover 40 km.
 */
const POINTS = 50_000;
const STEP_M = 20;
const POINTS_PER_STEP = 50;
const FIXES = 2000;

/** A winding road of 1,000 km. */
function longRoute(): LngLat[] {
  // Each point is reached from the one before, so the callback must run in order. The heading
  // swings between 10 and 110 degrees.
  let at = { lat: 40, lng: -100 };
  return Array.from({ length: POINTS }, (_, i) => {
    at = pointAt(at.lat, at.lng, 60 + 50 * Math.sin(i / 90), STEP_M);
    return [at.lng, at.lat];
  });
}

const stepsOf = (points: LngLat[]): RouteStep[] =>
  points
    .filter((_, i) => i % POINTS_PER_STEP === 0)
    .map((location, i) => ({
      name: `Road ${i}`,
      distance: STEP_M * POINTS_PER_STEP,
      duration: 50,
      maneuver: { type: 'turn', modifier: 'left', location },
    }));

/**
 * Sorts the given array in place and takes the upper of two middle values: of 2,000 times, the one
 * at index 1,000. An outlier, such as a pause for garbage collection, hardly moves it.
 */
const median = (times: number[]) => times.sort((a, b) => a - b)[times.length >> 1]!;
/**
 * Short times get four digits, as two would blur them: 0.0312 stays 0.0312 ms, while 1.234 becomes
 * 1.23 ms.
 */
const ms = (time: number) => `${time.toFixed(time < 0.1 ? 4 : 2)} ms`;

/** The route's own share of the work for a position: place, step, guidance and surface, near its start and near its end. */
function benchRoute(points: LngLat[]): void {
  const steps = stepsOf(points);
  const begin = performance.now();
  const line = lineOf(points);
  const route = { steps, line, maneuversAlong: maneuversAlong(steps, line), destination: null };
  const prepared = performance.now() - begin;

  // Follows the line from point `from` with fresh state. Progress is set to that point's distance
  // along the line, so the follower needn't begin at the route's start.
  const drive = (from: number) => {
    const nav = { ...emptyNav(), active: true, steps, geometry: points, _lastRouteProgressM: line.along[from]! };
    let guidance = idleGuidance();
    let hold: MapHold = NO_HOLD;
    const times = Array.from({ length: FIXES }, (_, i) => {
      const [lng, lat] = points[from + i]!;
      // 0.0001 degrees of latitude put the fix about 11 m north of the point, so the follower has
      // to place a position that isn't on the line.
      const fix = { lat: lat + 0.0001, lng, speed: 45, heading: 0, accuracy: 5, ts: 0 };
      // The driver passes one point of the line each second.
      const now = (100 + i) * 1000;
      // From here on, each stage uses what the one before made, and `nav`, `guidance` and `hold`
      // carry over to the next fix, as in a real drive.
      const started = performance.now();
      Object.assign(nav, follow(route, nav, fix, now).progress);
      const guided = guide(guidance, navStateOf(nav), fix, now);
      guidance = guided.state;
      distanceToRouteMeters(fix.lat, fix.lng, nav.geometry);
      const shared = { gpsPosition: fix, currentSpeedMph: fix.speed };
      const snapshot = takeSnapshot({ route: bridgeRecordOf(nav, now), shared, guidance: guided.tick, isMarkedActive: true });
      hold = chooseSurface(snapshot, hold, true).hold;
      return performance.now() - started;
    });
    // A follower that is stuck could be fast and still wrong. From point 0 the step must have
    // reached 2000 / 50 - 1 = 39, or the bench fails instead of printing a time.
    if (nav.stepIndex < (from + FIXES) / POINTS_PER_STEP - 1) throw new Error('the follower lost its way');
    return median(times);
  };
  // This result is thrown away: the run lets the engine optimise the code, so that the early drive
  // isn't charged for it.
  drive(points.length / 2);
  const early = drive(0);
  // Starts at point 48,000, so the last fix falls on the last point, 49,999. A cost that grows
  // with the distance driven would show as a gap between the two times.
  const late = drive(points.length - FIXES);
  print(`  of it the route's own share: ${ms(early)} near its start, ${ms(late)} near its end; prepared once, in ${prepared.toFixed(0)} ms`);
}

/**
 * The first 20 are dropped before the median, which leaves 100.
 */
const PAGE_FIXES = 120;

/** One position through everything that runs on the map page, in the browser. */
async function benchPage(points: LngLat[], built: Built): Promise<void> {
  const servers = await startServers(built);
  const browser = await launchBrowser({ ...built, optimises: true });
  try {
    const app = await openApp(browser, built, servers);
    const [lng, lat] = points.at(-1)!;
    const selectedRoute = { geometry: { type: 'LineString', coordinates: points }, steps: stepsOf(points) };
    await app.store('kt_route_state', { active: true, startedAt: 1, destination: { name: 'Far away', lat, lng }, selectedRoute });
    await app.open('/kt');
    const times: number[] = [];
    for (const [lng, lat] of points.slice(points.length / 2, points.length / 2 + PAGE_FIXES)) {
      // Only the work inside the page is timed; the trip between Node and the browser and the pass
      // that follows stay out of it.
      times.push(await app.page.evaluate(timeOnPage, { lat, lng, speed: 20, heading: 60, accuracy: 5 }));
      await app.pass(1);
    }
    // The first ones find code that the browser hasn't made fast yet.
    print(`one position through everything on the map page, on a route of 1,000 km: ${ms(median(times.slice(20)))}`);
  } finally {
    await browser.close();
    await servers.close();
  }
}

/** Phones are about so many times slower than the machine on which this runs. */
const SLOWER = 4;

async function benchDrive(built: Built): Promise<void> {
  // Times come in as measured here and are multiplied only for printing and for the limit: a task
  // of 13 ms counts as 52 ms, so as longer than 50.
  const { positions, tasks } = await measureDrive(built);
  const onPhone = (time: number) => ms(SLOWER * time);
  print(
    `a drive through a town, on a processor ${SLOWER} times slower: ${onPhone(median(positions))} for a position, ${onPhone(Math.max(...positions))} at worst`,
  );
  print(
    `  the longest task: ${onPhone(Math.max(...tasks))}; longer than 50 ms: ${tasks.filter((time) => SLOWER * time > 50).length} of ${tasks.length}`,
  );
}

/** The page's clock is in the kit's hands, but events carry the browser's own time. */
function timeOnPage(reading: Reading): number {
  // Runs inside the page, so it can't use anything from this module. The promise isn't awaited:
  // the time covers what `moveTo` does before it returns.
  const began = new Event('before').timeStamp;
  void window.phone.moveTo(reading);
  return new Event('after').timeStamp - began;
}

// The gateway logs every request.
const print = console.log;
console.log = () => {};
const points = longRoute();
const built = await buildAll();
try {
  await benchDrive(built);
  await benchPage(points, built);
} finally {
  await removeBuilt(built);
}
// The browsers and servers are closed by now and take no processor time from this part.
benchRoute(points);
console.log = print;
await benchGateway();
