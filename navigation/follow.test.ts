/*
 * Drives made-up routes through `follow` and checks the step, the prompts and the arrival after
 * each fix. `routeOf` builds a route from straight stretches and gives back `at`, which turns
 * metres along it into a position. `drive` feeds such positions in at one a second, handing the
 * progress of each fix to the next as the app must. Expected numbers follow from this: at 13 m a
 * fix, a limit is noticed at the first multiple of 13 past it.
 */
import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../lib/geo.ts';
import { lineOf } from '../lib/route-line.ts';
import type { RouteStep } from '../lib/route-step.ts';
import { atStart, follow, type FollowedRoute, type Progress } from './follow.ts';
import { maneuversAlong } from './route-place.ts';

const START: LatLng = { lat: 42, lng: -71 };

/** A route of straight stretches, each given by its bearing and length; a maneuver stands where a stretch begins. */
function routeOf(...stretches: Array<[bearing: number, metres: number]>): FollowedRoute & { at: (metres: number, off?: number) => LatLng } {
  const points: LngLat[] = [[START.lng, START.lat]];
  const corners: Array<{ place: LatLng; from: number; bearing: number }> = [];
  let place = START;
  let from = 0;
  for (const [bearing, metres] of stretches) {
    corners.push({ place, from, bearing });
    // The last point falls on the corner only when the length is a multiple of 20, so stretches
    // are given that way.
    for (let m = 20; m <= metres; m += 20) {
      const next = pointAt(place.lat, place.lng, bearing, m);
      points.push([next.lng, next.lat]);
    }
    place = pointAt(place.lat, place.lng, bearing, metres);
    from += metres;
  }
  const step = (type: string, { lat, lng }: LatLng, name: string): RouteStep => ({ name, maneuver: { type, modifier: 'left', location: [lng, lat] } });
  // One step more than there are stretches: step i leads onto Road i, and the arrival comes last.
  const steps = [
    ...corners.map((corner, i) => step(i ? 'turn' : 'depart', corner.place, `Road ${i}`)),
    step('arrive', place, ''),
  ];
  const line = lineOf(points);
  return {
    steps,
    line,
    maneuversAlong: maneuversAlong(steps, line),
    destination: place,
    startedAt: 0,
    at: (metres, off = 0) => {
      // A corner itself belongs to the stretch that begins there. A positive `off` lies to the
      // right of the driving direction, a negative one to the left.
      const corner = corners.findLast((corner) => corner.from <= metres)!;
      const on = pointAt(corner.place.lat, corner.place.lng, corner.bearing, metres - corner.from);
      return pointAt(on.lat, on.lng, corner.bearing + 90, off);
    },
  };
}

type Seen = { second: number; step: number; prompt: string; arrived: boolean };

/** One fix a second. */
function drive(route: FollowedRoute, places: LatLng[], speed = 30, from: Partial<Progress> = {}, firstSecond = 1) {
  // With `lastTick` at 0 and the first fix at second 1, that fix is just late enough to count.
  let progress: Progress = { ...atStart(), lastTick: 0, ...from };
  const seen: Seen[] = [];
  places.forEach((place, i) => {
    const second = firstSecond + i;
    const followed = follow(route, progress, { ...place, speed }, second * 1000);
    if (!followed) throw new Error('every fix counts here');
    progress = followed.progress;
    seen.push({ second, step: progress.stepIndex, prompt: followed.prompt, arrived: followed.arrived });
  });
  return { progress, seen, lines: seen.flatMap(({ prompt }) => prompt || []), steps: seen.map(({ step }) => step) };
}

/** Metres along the route, one place for each second at the same speed. */
const between = (from: number, to: number, every: number) => Array.from({ length: Math.floor((to - from) / every) + 1 }, (_, i) => from + i * every);

/**
 * A function, because some tests change the steps of their route. The maneuvers stand at 0, 600
 * and 1000 m, the arrival at 1300 m.
 */
const L_SHAPED = () => routeOf([0, 600], [90, 400], [0, 300]);

test('a drive: every step in its turn, every line once, arrival on the last step only', () => {
  const route = L_SHAPED();
  const parked = drive(route, [route.at(0)], 0);
  const { seen, lines, progress } = drive(route, between(0, 1300, 13).map((metres) => route.at(metres, 4)), 30, parked.progress, 2);
  // Step 2 begins when the turn at 600 m is reached. At 585 m the car is still over 15 m from it,
  // at 598 m within; for the turn at 1000 m the same happens at 988 m.
  const reachedAt = [2, 3].map((step) => (seen.find((tick) => tick.step === step)!.second - 2) * 13);
  expect(reachedAt).toEqual([598, 988]);
  expect([...parked.lines, ...lines]).toEqual([
    'Now, Head left on Road 0',
    'In 817 ft, Turn left onto Road 1',
    'In 807 ft, Turn left onto Road 2',
  ]);
  expect(progress).toMatchObject({ stepIndex: 3, _arrivalFired: true });
  expect(seen.filter(({ arrived }) => arrived)).toHaveLength(1);
});

// The last column is the step expected. At 2 mph or less the car counts as standing, so closeness
// alone moves nothing. In the wide corner the second fix is 40 m from the maneuver: too far to
// count as at it, but within the 55 m that suffice once it is passed. The leap gains 330 m in a
// second where 45 m are believed.
test.each<[string, fixes: (route: ReturnType<typeof routeOf>) => LatLng[], speed: number, from: Partial<Progress>, step: number]>([
  ['parked, with jitter over the first maneuver', (r) => [r.at(0), r.at(20), r.at(5), r.at(25)], 2, {}, 0],
  ['standing beside a maneuver', (r) => [r.at(590), r.at(605)], 0, { stepIndex: 1 }, 1],
  ['a wide corner, past the maneuver but never close to it', (r) => [r.at(580, 30), r.at(620, -35)], 30, { stepIndex: 1 }, 2],
  ['far off the line', (r) => [r.at(610, 70)], 30, { stepIndex: 1 }, 1],
  ['a leap along the route', (r) => [r.at(300), r.at(630)], 30, { stepIndex: 1 }, 1],
  ['the last step', (r) => [r.at(1290), r.at(1300)], 30, { stepIndex: 3 }, 3],
])('%s', (_, fixes, speed, from, step) => {
  const route = L_SHAPED();
  expect(drive(route, fixes(route), speed, from).progress.stepIndex).toBe(step);
});

test('a fix within a second of the last changes nothing', () => {
  const route = L_SHAPED();
  const progress = { ...atStart(), lastTick: 5000 };
  expect(follow(route, progress, { ...route.at(50), speed: 30 }, 5400)).toBeNull();
  expect(follow(route, progress, { ...route.at(50), speed: 30 }, 6000)?.progress.stepIndex).toBe(1);
});

// The fix is 112 m from maneuver 7, within the 120 m for finding a step again. That also takes
// more than 45 s since the start, a step of at least 2, and a maneuver more than two steps ahead:
// 7 is beyond 3 + 2 but not beyond 5 + 2.
test.each([
  { step: 3, second: 50, found: 7 },
  { step: 1, second: 50, found: 1 },
  { step: 3, second: 40, found: 3 },
  { step: 5, second: 50, found: 5 },
])('close to maneuver 7 after $second s on step $step: step $found', ({ step, second, found }) => {
  const route = routeOf([0, 800], [0, 800], [0, 800], [0, 800], [0, 800], [0, 800], [0, 800], [0, 800]);
  const fix = route.at(7 * 800 - 100, 50);
  expect(drive(route, [fix], 0, { stepIndex: step }, second).progress.stepIndex).toBe(found);
});

test('after a reload in the middle the right step is found within seconds, without a word about what is behind', () => {
  const route = routeOf([0, 600], [90, 400], [0, 500], [90, 900], [0, 300]);
  const { steps, lines } = drive(route, between(1560, 2300, 13).map((metres) => route.at(metres)));
  // The first fix is past the maneuvers at 0 to 1500 m. The sixth is 65 m farther on, over the 60
  // m that prove the driver goes along the route, so the step jumps to the next maneuver ahead, at
  // 2400 m.
  expect(steps.slice(0, 7)).toEqual([0, 0, 0, 0, 0, 4, 4]);
  expect(lines).toEqual(['In 794 ft, Turn left onto Road 4']);
});

test('a road driven there and back: turns count on the pass that they belong to', () => {
  // Up a road past a junction, round a block and down the same road again to the junction.
  const route = routeOf([0, 500], [0, 300], [90, 200], [180, 200], [270, 200], [180, 100], [180, 300], [270, 400]);
  const { seen } = drive(route, between(13, 2200, 13).map((metres) => route.at(metres)));
  const turnedAt = (step: number) => seen.find((tick) => tick.step === step)!.second * 13;
  // Maneuvers 1 and 6 stand at the same junction, passed at 500 m and again at 1500 m. Step n + 1
  // begins at maneuver n, hence step 2 at 500 m and step 7 at 1500 m, give or take two fixes.
  for (const [step, metres] of [[2, 500], [3, 800], [7, 1500], [8, 1800]] as const) {
    expect(Math.abs(turnedAt(step) - metres)).toBeLessThanOrEqual(26);
  }
});

test('a later turn that lies nearer over the field waits for its turn', () => {
  // 100 m up the first road, turn 3 is only 60 m to the side while turn 1 is still 200 m ahead.
  const route = routeOf([0, 300], [90, 60], [180, 200], [90, 500]);
  const { lines } = drive(route, between(13, 800, 13).map((metres) => route.at(metres)));
  expect(lines.map((line) => line.split(' ').at(-1))).toEqual(['1', '2', '3']);
});

test('a maneuver without a place holds the step; nothing is said of it', () => {
  const route = L_SHAPED();
  // Without a place the distance left is not a number, which is neither ahead nor behind, so the
  // step can't be passed.
  route.steps[1] = { name: 'Somewhere' };
  route.maneuversAlong = maneuversAlong(route.steps, route.line);
  expect(route.maneuversAlong[1]).toBeNull();
  expect(drive(route, between(13, 590, 13).map((metres) => route.at(metres))).progress.stepIndex).toBe(1);
});

test('the exit of a roundabout is called only once it is the next one', () => {
  const route = L_SHAPED();
  route.steps[1]!.maneuver!.type = 'exit roundabout';
  const { seen } = drive(route, between(13, 590, 13).map((metres) => route.at(metres)));
  const called = seen.find(({ prompt }) => /Exit the roundabout/.test(prompt))!;
  expect(called.prompt).toBe('Now, Exit the roundabout onto Road 1');
  // At 572 m the exit is 28 m away and nothing is said; the fix at 585 m is the first within the
  // 25 m for exits.
  expect(600 - called.second * 13).toBeLessThan(25);
});
