/*
 * Measures what one fix costs the route follower on a long route. The steps are placed along the
 * line once, timed apart; then each drive feeds fixes through `follow` and `navStateOf` and
 * carries the progress over to the next fix. Work that grows with the distance covered shows in
 * the ratio of the late median to the early one.
 */
import { lineOf } from '../lib/route-line.ts';
import { atStart, follow, type FollowedRoute } from './follow.ts';
import { emptyNav, navStateOf } from './nav-record.ts';
import { longRoute } from './reroute-bench.ts';
import { maneuversAlong } from './route-place.ts';

const POINTS_PER_STEP = 50;
const FIXES = 2000;
/** The driver passes one point of the line each second. */
const SECOND = 1000;

/** The follower's work for one fix on a long route, near its start and near its end, wide searches included. */
export function benchFollower(): void {
  const points = longRoute();
  const steps = points
    .filter((_, i) => i % POINTS_PER_STEP === 0)
    .map((location, i) => ({ name: `Road ${i}`, maneuver: { type: 'turn', modifier: 'left', location } }));
  const line = lineOf(points);
  const begin = performance.now();
  const route: FollowedRoute = { steps, line, maneuversAlong: maneuversAlong(steps, line), destination: null, startedAt: 0 };
  const prepared = performance.now() - begin;

  const drive = (from: number) => {
    const nav = { ...emptyNav(), ...atStart(), active: true, steps, stepIndex: Math.ceil(from / POINTS_PER_STEP) };
    const times = Array.from({ length: FIXES }, (_, i) => {
      const [lng, lat] = points[from + i]!;
      const start = performance.now();
      // The clock starts 100 s after the route, past the 45 s before which no wide search is made,
      // and moves by full seconds, since `follow` refuses a fix that comes sooner.
      const followed = follow(route, nav, { lat: lat + 0.0001, lng, speed: 45 }, (100 + i) * SECOND);
      Object.assign(nav, followed?.progress);
      navStateOf(nav);
      return performance.now() - start;
    }).sort((a, b) => a - b);
    // 2000 fixes at 50 points a step cover 40 steps, so a drive from 0 must end on step 39 or
    // later.
    if (nav.stepIndex < (from + FIXES) / POINTS_PER_STEP - 1) throw new Error('the follower lost its way');
    return { median: times[FIXES / 2]!, longest: times.at(-20)! };
  };
  // The result is dropped: this run warms the code up for the two that count.
  drive(points.length / 2);
  const early = drive(0);
  const late = drive(points.length - FIXES);
  const text = ({ median, longest }: typeof early) => `${median.toFixed(4)} ms (99th percentile ${longest.toFixed(4)} ms)`;
  console.log(
    `route follower, median per fix: early ${text(early)}, late ${text(late)}, late to early ${(late.median / early.median).toFixed(2)}; ` +
      `${steps.length} steps measured once in ${prepared.toFixed(0)} ms`,
  );
}
