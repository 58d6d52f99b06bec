import { benchGateway } from '../gateway/bench.ts';
import { type LngLat, pointAt } from '../lib/geo.ts';
import { lineOf } from '../lib/route-line.ts';
import { takeSnapshot } from '../map/route-snapshot.ts';
import { chooseSurface, type MapHold, NO_HOLD } from '../map/route-surface.ts';
import { atStart, follow } from '../navigation/follow.ts';
import { guide, idleGuidance } from '../navigation/guidance-engine.ts';
import { bridgeRecordOf, emptyNav, navStateOf } from '../navigation/nav-record.ts';
import { distanceToRouteMeters } from '../navigation/reroute-distance.ts';
import { maneuversAlong } from '../navigation/route-place.ts';

const POINTS = 50_000;
const STEP_M = 20;
const POINTS_PER_STEP = 50;
const FIXES = 2000;

/** A winding road of 1,000 km. */
function longRoute(): LngLat[] {
  let at = { lat: 40, lng: -100 };
  return Array.from({ length: POINTS }, (_, i) => {
    at = pointAt(at.lat, at.lng, 60 + 50 * Math.sin(i / 90), STEP_M);
    return [at.lng, at.lat];
  });
}

/** The whole work for one fix on a route of 1,000 km with 50,000 points, near its start and near its end. */
function benchFix(): void {
  const points = longRoute();
  const steps = points
    .filter((_, i) => i % POINTS_PER_STEP === 0)
    .map((location, i) => ({ name: `Road ${i}`, maneuver: { type: 'turn', modifier: 'left', location } }));
  const begin = performance.now();
  const line = lineOf(points);
  const route = { steps, line, maneuversAlong: maneuversAlong(steps, line), destination: null, startedAt: 0 };
  const prepared = performance.now() - begin;

  const drive = (from: number) => {
    const start = { ...emptyNav(), ...atStart(), active: true, steps, geometry: points };
    const nav = { ...start, stepIndex: Math.ceil(from / POINTS_PER_STEP) };
    let guidance = idleGuidance();
    let hold: MapHold = NO_HOLD;
    const times = Array.from({ length: FIXES }, (_, i) => {
      const [lng, lat] = points[from + i]!;
      const fix = { lat: lat + 0.0001, lng, speed: 45, heading: 0, accuracy: 5, ts: 0 };
      // The driver passes one point of the line each second.
      const now = (100 + i) * 1000;
      const started = performance.now();
      Object.assign(nav, follow(route, nav, fix, now)?.progress);
      const guided = guide(guidance, navStateOf(nav), fix, now);
      guidance = guided.state;
      distanceToRouteMeters(fix.lat, fix.lng, nav.geometry);
      const shared = { gpsPosition: fix, currentSpeedMph: fix.speed };
      const snapshot = takeSnapshot({ route: bridgeRecordOf(nav), shared, guidance: guided.tick, isMarkedActive: true });
      hold = chooseSurface(snapshot, hold, true).hold;
      return performance.now() - started;
    }).sort((a, b) => a - b);
    if (nav.stepIndex < (from + FIXES) / POINTS_PER_STEP - 1) throw new Error('the follower lost its way');
    return { median: times[FIXES / 2]!, slow: times.at(-20)! };
  };
  drive(points.length / 2);
  const early = drive(0);
  const late = drive(points.length - FIXES);
  const text = ({ median, slow }: typeof early) => `${median.toFixed(4)} ms (99th percentile ${slow.toFixed(4)} ms)`;
  console.log(`one fix on a route of 1,000 km, median: early ${text(early)}, late ${text(late)}`);
  console.log(`late to early ${(late.median / early.median).toFixed(2)}; the route itself is prepared once, in ${prepared.toFixed(0)} ms`);
}

benchFix();
await benchGateway();
