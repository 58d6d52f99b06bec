/*
 * Drives made-up routes through `follow`, one simulated second after another, and compares what
 * the driver is told with what is known from how the route was drawn. `draw` builds the line, the
 * steps and the true metres of each maneuver; `mistakes` and `driveWeakly` turn a drive on it into
 * readings, and single tests feed in a few readings by hand. The progress that one call returns
 * has to go into the next, with a clock in milliseconds that doesn't go back. Good readings come
 * first, then silence and long gaps, then drives with a weak signal.
 */
import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../geo.ts';
import { atStart, follow, type FollowedRoute, type Progress } from './follow-route.ts';
import { lineOf } from './route-line.ts';
import { maneuversAlong } from './route-place.ts';
import type { RouteStep } from './route-step.ts';

const START: LatLng = { lat: 42, lng: -71 };

/**
 * A route as `follow` takes it, with the truth the tests measure against: true metres for each
 * maneuver, and the true place for a number of metres driven.
 */
interface Drawn extends FollowedRoute {
  /** Metres to each maneuver, as drawn. */
  turns: number[];
  /**
   * Needs 0 or more metres, for before the start no stretch is found. Past the end the last
   * stretch simply goes on straight. Exactly at a corner the heading is already that of the new
   * stretch.
   */
  at: (metres: number) => LatLng & { heading: number };
}

/** A route of straight stretches, each given by its bearing and length; a maneuver stands where a stretch begins. */
function draw(...stretches: Array<[bearing: number, metres: number]>): Drawn {
  const points: LngLat[] = [];
  const corners: Array<LatLng & { from: number; heading: number }> = [];
  let place = START;
  let from = 0;
  for (const [heading, metres] of stretches) {
    corners.push({ ...place, from, heading });
    // Leaves out the end of the stretch, since the next one begins with that same point.
    for (let m = 0; m < metres; m += 20) {
      const next = pointAt(place.lat, place.lng, heading, m);
      points.push([next.lng, next.lat]);
    }
    place = pointAt(place.lat, place.lng, heading, metres);
    from += metres;
  }
  // No stretch follows the last one, so its end is added here. Without it a last stretch of 300 m
  // would end at 280 m, short of the destination.
  points.push([place.lng, place.lat]);
  const step = (type: string, { lat, lng }: LatLng, distance: number): RouteStep => ({ distance, maneuver: { type, location: [lng, lat] } });
  // One step for each stretch and one for the arrival, so `steps` and `turns` share their indices.
  // 'round two corners' has its maneuvers at 0, 600, 1000 and 1300 m, and step 3 is the arrival.
  const steps = [...corners.map((corner, i) => step(i ? 'turn' : 'depart', corner, stretches[i]![1])), step('arrive', place, 0)];
  const line = lineOf(points);
  return {
    steps,
    line,
    maneuversAlong: maneuversAlong(steps, line),
    destination: place,
    turns: [...corners.map((corner) => corner.from), from],
    at: (metres) => {
      const corner = corners.findLast((corner) => corner.from <= metres)!;
      return { ...pointAt(corner.lat, corner.lng, corner.heading, metres - corner.from), heading: corner.heading };
    },
  };
}

/**
 * Apart from the first, these routes come near or over their own line again, so a place alone may
 * fit two parts of it. Round the block twice, 100 m and 900 m along are the same spot; up the road
 * and round the block, the junction at 500 m is crossed again at 1500 m.
 */
const ROUTES = {
  'round two corners': draw([10, 600], [90, 400], [10, 300]),
  'up a road, round a block and back over the same junction': draw([10, 500], [10, 300], [100, 200], [190, 200], [280, 200], [190, 400], [280, 400]),
  'a turn round on the same road': draw([10, 700], [190, 500], [100, 400]),
  'a divided road, there and back': draw([10, 700], [100, 15], [190, 900], [280, 300]),
  'a ramp that loops over its own road': draw([10, 800], [55, 80], [145, 80], [235, 80], [280, 600], [10, 300]),
  'twice round the same block': draw([10, 200], [100, 200], [190, 200], [280, 200], [10, 200], [100, 200], [190, 200], [190, 300]),
};

interface Manner {
  /**
   * Metres by which each fix lies off the true place.
   */
  scatter?: number;
  /**
   * False sends heading 0, which `courseOf` takes for no course at all.
   */
  hasCourse?: boolean;
  /** Seconds without a fix. */
  tunnel?: [number, number];
}

/** One fix a second at 30 mph; answers whatever the driver is told wrongly. */
function mistakes(route: Drawn, { scatter = 0, hasCourse = true, tunnel = [0, 0] }: Manner) {
  let progress: Progress = { ...atStart(), lastTick: 0 };
  const wrong: string[] = [];
  const arrivedAt: number[] = [];
  const length = route.turns.at(-1)!;
  for (let second = 0, metres = 0; metres <= length; second += 1, metres += 13) {
    // In the tunnel `follow` isn't called at all, while time and metres run on in the loop's head.
    // The fix after it therefore comes 21 seconds after the last one.
    if (second >= tunnel[0] && second < tunnel[1]) continue;
    const { heading, ...true_ } = route.at(metres);
    // The direction of the error leaps by 137.5 degrees each second (0, 137.5, 275, 52.5), so
    // errors don't pile up on one side of the road.
    const place = pointAt(true_.lat, true_.lng, (second * 137.5) % 360, scatter);
    // Up to 5 m of accuracy a fix counts alone. With a scatter of 12 it is weighed together with
    // the ones before it, once the driver is 30 m along.
    const fix = { ...place, speed: 30, heading: hasCourse ? heading : 0, accuracy: Math.max(5, scatter) };
    const followed = follow(route, progress, fix, second * 1000);
    progress = followed.progress;
    if (followed.arrived) arrivedAt.push(length - metres);
    const turn = route.turns[progress.stepIndex]!;
    // A maneuver may stay on the screen until 20 m behind the driver, and the one after it may not
    // show before the last one is reached; scatter widens both limits.
    const isNext = metres < turn + 20 + scatter && (progress.stepIndex === 0 || metres >= route.turns[progress.stepIndex - 1]! - scatter);
    // Allows 5 m with clean fixes and 29 m with a scatter of 12.
    const isRight = Math.abs(progress.distanceToManeuverM - Math.max(0, turn - metres)) < 5 + 2 * scatter;
    if (!isNext || !isRight) wrong.push(`${metres} m: step ${progress.stepIndex} in ${Math.round(progress.distanceToManeuverM)} m`);
  }
  return { wrong, arrivedAt };
}

const MANNERS: Array<[string, Manner]> = [
  ['clean', {}],
  ['with scatter', { scatter: 12 }],
  ['through a tunnel', { tunnel: [30, 50] }],
];

// Makes one test of each route in each manner, 6 times 3.
test.each(Object.entries(ROUTES).flatMap(([name, route]) => MANNERS.map(([how, manner]) => [name, how, route, manner] as const)))(
  '%s, %s: always the next maneuver and its distance by road, one arrival at the end',
  (_, __, route, manner) => {
    const { wrong, arrivedAt } = mistakes(route, manner);
    expect(wrong).toEqual([]);
    // A list with exactly one number: a second arrival would add another, and none would leave it
    // empty.
    expect(arrivedAt).toEqual([expect.any(Number)]);
    expect(arrivedAt[0]).toBeLessThan(60);
  },
);

test('positions that wander along the road for a while hardly change the way to a turn, and nobody makes one while they stand before it', () => {
  const known = ROUTES['round two corners'];
  let progress: Progress = { ...atStart(), lastTick: 0 };
  const off: number[] = [];
  // Drives 10 m each second, which is 22.4 mph, and from second 59 on stands at 585 m, 15 m before
  // the turn.
  for (let second = 0, metres = 0; second < 200; second += 1, metres = Math.min(585, metres + 10)) {
    const { lat, lng, heading } = known.at(metres);
    // Moves the place by up to 20 m forth and back along the road itself, slowly, about 50 seconds
    // for one round.
    const wandered = pointAt(lat, lng, 10, 20 * Math.sin(second / 8));
    const fix = { ...wandered, speed: metres < 585 ? 22.4 : 0, heading, accuracy: 20 };
    progress = follow(known, progress, fix, second * 1000).progress;
    // Any other step counts as infinitely wrong, so a turn taken for made while the driver stands
    // before it fails the test as well.
    off.push(progress.stepIndex === 1 ? Math.abs(progress.distanceToManeuverM - (600 - metres)) : Infinity);
  }
  // The first ten readings don't count, as steadying begins only 30 m along. The limit of 15 m is
  // less than the 20 m by which the readings themselves stray.
  expect(Math.max(...off.slice(10))).toBeLessThan(15);
});

test('a phone without a course is followed too, where the line leads by only once', () => {
  expect(mistakes(ROUTES['round two corners'], { hasCourse: false, scatter: 8 }).wrong).toEqual([]);
  // The two rounds lie 800 m apart along the line, while the stretch expected one second later
  // reaches only from 50 m behind to 75 m ahead of the last place.
  expect(mistakes(ROUTES['twice round the same block'], { hasCourse: false }).wrong).toEqual([]);
});

const route = ROUTES['round two corners'];
/**
 * A reading without speed or course, `off` metres to the right of the road, or to the left where
 * it is negative.
 */
const standing = (metres: number, off = 0) => {
  const { lat, lng, heading } = route.at(metres);
  return { ...pointAt(lat, lng, heading + 90, off), speed: 0, heading: 0, accuracy: 5 };
};

// Just past the turn, 612 lies more than 8 m behind the maneuver at 600, so step 2 is next. The
// jitter back to 597 doesn't undo that, since a maneuver comes back only to a driver more than 50
// m before it; 1000 - 597 leaves 403 m.
test.each<[string, fixes: Array<[metres: number, off?: number]>, step: number, distance: number]>([
  ['parked at the start', [[0], [5], [2]], 0, 0],
  ['a red light 8 m before the turn, with jitter', [[592], [599], [585], [592]], 1, 8],
  ['just past the turn, with jitter back over it', [[612], [597]], 2, 403],
  ['parked 80 m from the road', [[0, -80]], 0, 80],
  ['off the road, the driver stays where they left it', [[300], [640, -400]], 1, 300],
])('%s', (_, fixes, step, distance) => {
  let progress: Progress = { ...atStart(), lastTick: 0 };
  fixes.forEach(([metres, off], i) => (progress = follow(route, progress, standing(metres, off), i * 1000).progress));
  expect(progress.stepIndex).toBe(step);
  // Far off the line the distance told includes the way back to the line, so there only the step
  // is compared.
  if (off(fixes)) return;
  expect(Math.abs(progress.distanceToManeuverM - distance)).toBeLessThan(6);
});

/**
 * May stand below the test that uses it, because test bodies run only after the whole module has
 * been evaluated.
 */
const off = (fixes: Array<[number, number?]>) => (fixes.at(-1)![1] ?? 0) < -300;

test.each<[string, aside: number, heading: number, mph: number, step: number]>([
  ['who is driving along the road already hears of the first turn', 5, 15, 30, 1],
  ['who stands there has yet to set out', 5, 10, 0, 0],
  ['and so has who looks for the way out of a parking lot', 40, 10, 8, 0],
  ['or comes out of a driveway', 5, 280, 8, 0],
])('%s', (_, aside, heading, speed, step) => {
  // At 2 m the departure isn't yet over by its place, as it counts until 8 m behind. Only a driver
  // who is under way is sent on to step 1: with a course, less than 20 m aside and less than 45
  // degrees astray. The driveway fails by its 90 degrees, the parking lot by its 40 m.
  const at = route.at(2);
  const fix = { ...pointAt(at.lat, at.lng, 100, aside), heading, speed };
  expect(follow(route, { ...atStart(), lastTick: 0 }, fix, 0).progress.stepIndex).toBe(step);
});

test('a driver who was taken for farther on gets the maneuver back; a turn counts from when it was driven', () => {
  const before = { ...atStart(), lastTick: 0, stepIndex: 3, _lastRouteProgressM: 1100, _lastProjTickAt: 0 };
  // The turn at 600 lies more than 50 m ahead of 300, so it is given back although step 3 was
  // already shown.
  expect(follow(route, before, { ...route.at(300), speed: 30 }, 1000).progress.stepIndex).toBe(1);
  const turned = follow(route, { ...before, stepIndex: 1, _lastRouteProgressM: 599 }, { ...route.at(612), speed: 30 }, 1000).progress;
  expect(turned).toMatchObject({ stepIndex: 2, _turnCompletedAt: 1000, _secsSinceTurn: 0 });
});

test('who turns round before the route does is on its way back at once, and on the way out again after another turn', () => {
  const there = ROUTES['a turn round on the same road'];
  let progress: Progress = { ...atStart(), lastTick: 0 };
  // 400 m out is 1000 m along, too.
  const seen = [380, 393, 1010, 1023, 1036, 360, 373].map((metres, second) => {
    ({ progress } = follow(there, progress, { ...there.at(metres), speed: 30 }, second * 1000));
    return [progress.stepIndex, Math.round(progress.distanceToManeuverM / 10)];
  });
  // Pairs of step and tens of metres. At 1010 m the turn at 1200 is 190 m away, hence 19; at 360 m
  // the one at 700 is 340 m away, hence 34.
  expect(seen).toEqual([[1, 32], [1, 31], [2, 19], [2, 18], [2, 16], [1, 34], [1, 33]]);
});

test('a step that somebody has moved on to stays, whatever the next readings say', () => {
  let progress: Progress = { ...atStart(), lastTick: 0, stepIndex: 2, _heldStep: 2 };
  for (const second of [1, 2, 3]) progress = follow(route, progress, { ...route.at(13 * second), speed: 30 }, second * 1000).progress;
  // The place alone would give step 1, but the held step is the least that may be shown. A
  // precision of -1 in `closeTo` allows a difference of less than 5 m.
  expect(progress).toMatchObject({ stepIndex: 2, distanceToManeuverM: expect.closeTo(1000 - 39, -1) });
});

test.each([
  ['falls silent', null],
  ['knows next to nothing, deep in a garage,', { ...standing(0), speed: null, accuracy: 300 }],
  ['knows only that it stands', { ...standing(0), accuracy: 300 }],
])('a phone that %s while parked at the start drives nobody off', (_, reading) => {
  let progress = follow(route, { ...atStart(), lastTick: 0 }, standing(0), 0).progress;
  // Neither silence nor such a reading says that somebody has set out: that takes 3 mph, an
  // accuracy of 100 m or better, or a place farther from the start than twice the accuracy. Until
  // then the progress is handed back as it was.
  for (let second = 2; second < 300; second += 1) ({ progress } = follow(route, progress, reading, second * 1000));
  expect(progress).toMatchObject({ stepIndex: 0, weakSignal: null });
});

test.each([
  ['falls silent at a red light or a pump stays there', 1, { stepIndex: 1, distanceToManeuverM: expect.closeTo(290, -1), weakSignal: null }],
  ['went on telling there for two minutes was parked', 121, { stepIndex: 1, distanceToManeuverM: expect.closeTo(290, -1), weakSignal: null }],
  ['went on telling there and then loses the signal may have driven on', 10, { distanceToManeuverM: Number.POSITIVE_INFINITY }],
])('a phone that %s', (_, toldForS, expected) => {
  let progress = follow(route, { ...atStart(), lastTick: 0 }, { ...route.at(300), speed: 30 }, 1000).progress;
  // The phone tells that it stands from second 2 on, so it has stood for 0, 120 and 9 seconds when
  // it falls silent. Less than 3 seconds, or at least 120, keep the driver there; 9 seconds lead
  // to guessing, and in the end to an unknown distance.
  for (let second = 2; second < 600; second += 1) ({ progress } = follow(route, progress, second < 2 + toldForS ? standing(310) : null, second * 1000));
  expect(progress).toMatchObject(expected);
});

test('a phone that stood for a minute and falls silent may have gone into a tunnel, but is back there when none is so long', () => {
  let { progress } = follow(route, { ...atStart(), lastTick: 0 }, { ...route.at(500), speed: 30 }, 1000);
  const seen: Progress[] = [];
  for (let second = 2; second < 700; second += 1) {
    ({ progress } = follow(route, progress, second < 62 ? standing(500) : null, second * 1000));
    seen.push(progress);
  }
  // `seen[i]` belongs to second i + 2, and the last reading came at second 61. At second 177 the
  // guess still runs and has passed the turn at 600; more than 120 seconds after that reading,
  // from second 182 on, the driver is put back to 500 m.
  expect(seen[175]).toMatchObject({ stepIndex: 2 });
  for (const { speedMph, stepIndex, _lastRouteProgressM, _whereabouts } of seen.slice(183)) {
    expect([speedMph, stepIndex, _lastRouteProgressM, _whereabouts!.likeliest]).toEqual([0, 1, expect.closeTo(500, -1), expect.closeTo(500, -1)]);
  }
});

test('who stood silently just past a turn for ten minutes has still made it', () => {
  let { progress } = follow(route, { ...atStart(), lastTick: 0, stepIndex: 1, _lastRouteProgressM: 580, _lastProjTickAt: 0 }, { ...route.at(610), speed: 20 }, 1000);
  for (let second = 2; second < 600; second += 1) ({ progress } = follow(route, progress, second < 12 ? standing(603) : null, second * 1000));
  // By its place alone 603 would bring back step 1, as 600 + 8 isn't behind it. Step 2 holds
  // because the driver is within 30 m of where they were last seen, which lets the step known
  // there count again.
  expect(follow(route, progress, standing(603), 600_000).progress.stepIndex).toBe(2);
});

test('a driver whom no reading shows stays where the page was closed, and is never surely at the destination', () => {
  // A `lastTick` of 0 says that no earlier tick is known. With a real one so long ago, the first
  // look would count as a page put away, and the distance would be unknown at once.
  const reopened = { ...atStart(), lastTick: 0, stepIndex: 1, _lastRouteProgressM: 300, _lastProjTickAt: 0 };
  const now = 1e12;
  let { progress } = follow(route, reopened, null, now);
  expect(progress).toMatchObject({ stepIndex: 1, distanceToManeuverM: expect.closeTo(300, -1) });
  for (let second = 1; second < 1800; second += 1) ({ progress } = follow(route, progress, null, now + second * 1000));
  expect(progress).toMatchObject({ distanceToManeuverM: Infinity, weakSignal: { isNextUnsure: true } });
});

test.each([
  ['ten minutes of silence', 1, 605],
  ['ten minutes in a pocket', 600, 600],
])('after %s nobody knows where a driver is, who comes no farther by waiting', (_, everyS, silentS) => {
  // So long that ten minutes at 60 mph, about 16 km, end far from the first turn.
  const highway = draw([10, 400_000], [100, 1000]);
  const states: Progress[] = [];
  let { progress } = follow(highway, { ...atStart(), lastTick: 0 }, { ...highway.at(300), speed: 60 }, 1000);
  // In the first case the phone is looked at each second, and the guess ends after 600 seconds. In
  // the second the first look comes at second 601, and the gap of more than 30 seconds alone shows
  // that the page slept, so the driver stays at 300 m.
  for (let second = 1 + everyS; second < silentS + 300; second += second < silentS ? everyS : 1) {
    ({ progress } = follow(highway, progress, null, second * 1000));
    if (second >= silentS) states.push(progress);
  }
  expect(states[0]).toMatchObject({ distanceToManeuverM: Infinity, weakSignal: { isNextUnsure: true } });
  expect(states.at(-1)!._lastRouteProgressM).toBe(states[0]!._lastRouteProgressM);
  if (everyS > 1) expect(states[0]!._lastRouteProgressM).toBeCloseTo(300, -1);
});

test('a step without a place is passed over', () => {
  const steps = [route.steps[0]!, { name: 'Somewhere' }, ...route.steps.slice(1)];
  const along = maneuversAlong(steps, route.line);
  expect(along[1]).toBeNull();
  const before = { ...atStart(), lastTick: 0 };
  // The nameless place has no metres along the line and can't be next, so the turn, moved from
  // index 1 to 2, is.
  expect(follow({ ...route, steps, maneuversAlong: along }, before, { ...route.at(100), speed: 30 }, 1000).progress.stepIndex).toBe(2);
});

test('a new name shortly before a turn leaves the screen to the turn', () => {
  const named = (metres: number, mps = 13) => {
    const drawn = draw([10, 500], [10, metres], [100, 300]);
    drawn.steps[1]!.maneuver!.type = 'new name';
    Object.assign(drawn.steps[1]!, { distance: metres, duration: metres / mps });
    return follow(drawn, { ...atStart(), lastTick: 0 }, { ...drawn.at(300), speed: 30 }, 1000).progress;
  };
  // The name changes at 500 m and the turn follows 400 m later, less than the 800 m within which
  // it comes first: 900 - 300 leaves 600 m. With 2000 m between them the name stays, unless the
  // step is driven at 20 m/s or more, where the limit is 8500 m.
  expect(named(400)).toMatchObject({ stepIndex: 2, distanceToManeuverM: expect.closeTo(600, -1) });
  expect(named(2000).stepIndex).toBe(1);
  // An exit is told of miles before it, under whatever names the highway leads there.
  expect(named(2000, 30).stepIndex).toBe(2);
});

test('one reading that jumps to the destination ends no drive, two there do', () => {
  const route = draw([10, 600], [10, 20]);
  const fix = (metres: number) => ({ ...route.at(metres), speed: 30, accuracy: 5 });
  let progress: Progress = { ...atStart(), lastTick: 0 };
  // From 300 m a driver is expected no farther than 375 m a second later, so 610 is a jump and
  // ends nothing. The second 610 is one as well, but makes 612 plausible.
  const arrived = [300, 610, 315, 330, 610, 612].map((metres, second) => {
    const followed = follow(route, progress, fix(metres), 1000 * second);
    ({ progress } = followed);
    return followed.arrived;
  });
  expect(arrived).toEqual([false, false, false, false, false, true]);
  // The only reading of a phone that has stopped at the door.
  expect(follow(route, { ...progress, _arrivalFired: false, _lastRouteProgressM: 300 }, { ...fix(612), speed: 0 }, 6000).arrived).toBe(true);
});

test.each<[string, silentS: number, accuracy: number, off: number, speed: number]>([
  ['opens the page again past the destination', 0, 5, 400, 30],
  ['does so standing', 0, 5, 3000, 0],
  ['comes out of a garage or off a ferry far from the route after five minutes', 300, 5, 3000, 30],
  ['does so with a weak signal', 300, 60, 3000, 30],
  ['tells next to nothing of the place then', 300, 500, 700, 0],
])('nobody has arrived who %s', (_, silentS, accuracy, off, speed) => {
  const end = route.turns.at(-1)!;
  // After a silence the driver was last seen 600 m before the end, but at 30 mph the guess runs on
  // during those five minutes.
  const seenAt = silentS ? 700 : end;
  let progress: Progress = { ...atStart(), lastTick: 0, stepIndex: silentS ? 2 : 3, _lastRouteProgressM: seenAt, _lastProjTickAt: 0, speedMph: 30 };
  for (let second = 1; second < silentS; second += 1) ({ progress } = follow(route, progress, null, second * 1000));
  const { lat, lng } = route.at(end);
  for (const second of [1, 2, 3]) {
    // Goes on beyond the end in the direction of the last stretch, so the end of the line is the
    // part of the route nearest to these readings.
    const followed = follow(route, progress, { ...pointAt(lat, lng, 10, off), heading: 10, speed, accuracy }, (silentS + second) * 1000);
    ({ progress } = followed);
    expect(followed.arrived).toBe(false);
  }
  // Where they were guessed to be meanwhile is no place at which they left the route.
  if (accuracy < 20) expect(progress).toMatchObject({ _lastRouteProgressM: expect.closeTo(seenAt, -1), stepIndex: silentS ? 2 : 3 });
});

interface WeakDrive {
  accuracy: number;
  /** The phone tells neither speed nor course. */
  isMute?: boolean;
  /** Stands there for a minute. */
  light?: number;
  /** Seconds without a reading. */
  tunnel?: [number, number];
  /** Drives straight on at the second turn. */
  misses?: boolean;
  /** The route begins so far ahead of the driver, as a new one does. */
  ahead?: number;
}

/** At 30 mph, with readings that are off by about their accuracy and stay so for a while. */
function* driveWeakly(route: Drawn, { accuracy, isMute = false, light = Infinity, tunnel = [0, 0], misses = false, ahead = 0 }: WeakDrive) {
  let progress: Progress = { ...atStart(), lastTick: 0 };
  let stands = 60;
  const [turn, end] = [route.turns[2]!, route.turns.at(-1)!];
  // The 120 seconds more leave room for the minute at the light, for a start behind the route, and
  // for standing at the end.
  for (let second = 0, metres = -ahead; second < end / 13 + 120; second += 1) {
    // `stands` counts down only once the light is reached. With a light at 1200 m the driver stops
    // at 1209, the first multiple of 13 beyond it, for 60 rounds.
    const isStanding = (metres >= light && stands-- > 0) || metres >= end;
    if (!isStanding) metres += 13;
    const hasMissed = misses && metres > turn;
    // Just short of the turn, `at` still gives the old road's heading; at the turn itself it would
    // give the new one. The limits keep it off metres before the start, which it can't place.
    const on = route.at(hasMissed ? turn - 0.1 : Math.max(0, Math.min(metres, end)));
    // Metres straight on past a missed turn, or negative ones back from the start for a driver who
    // has yet to reach the route.
    const offLine = hasMissed ? metres - turn : Math.min(0, metres);
    const truth = pointAt(on.lat, on.lng, on.heading, offLine);
    // The error turns by only 5 degrees a second and measures 0.2 to 1 times the accuracy, so
    // readings in a row are wrong in much the same way.
    const place = pointAt(truth.lat, truth.lng, 40 + second * 5, accuracy * (0.6 + 0.4 * Math.sin(second / 9)));
    const reading = { ...place, accuracy, speed: isMute ? null : isStanding ? 0 : 29, heading: isMute || isStanding ? null : on.heading };
    const isGone = second >= tunnel[0] && second < tunnel[1];
    // Unlike in `mistakes`, a tunnel hands on null each second, so the whereabouts go on growing.
    // From second 85 to 109 the driver comes from 1118 to 1430 m, past the turn at 1300.
    const followed = follow(route, progress, isGone ? null : reading, second * 1000);
    progress = followed.progress;
    yield { metres, progress, arrived: followed.arrived, isAstray: progress._whereabouts?.isAstray ?? false };
  }
}

/**
 * Maneuvers at 0, 700, 1300, 1700, 2600 and 3100 m.
 */
const CITY = draw([10, 700], [100, 600], [10, 400], [280, 900], [10, 500]);

test.each<[string, WeakDrive, unknownShare: number]>([
  ['40 m', { accuracy: 40 }, 0.1],
  ['100 m', { accuracy: 100 }, 0.2],
  ['at the start of a new route', { accuracy: 60, ahead: 150 }, 0.15],
  ['a red light before a turn', { accuracy: 60, light: 1200 }, 0.1],
  ['a tunnel with a turn in it', { accuracy: 15, tunnel: [85, 110] }, 0.2],
  ['neither speed nor course', { accuracy: 40, isMute: true }, 0.7],
])('a weak signal, %s: a distance is right or unknown, no turn is left out, and the drive ends at its end', (_, manner, unknownShare) => {
  const wrong: string[] = [];
  const steps = new Set<number>();
  let [unknown, seconds] = [0, 0];
  let end: number | undefined;
  for (const { metres, progress, arrived } of driveWeakly(CITY, manner)) {
    if (arrived) end ??= metres;
    if (end !== undefined) break;
    const left = CITY.turns[progress.stepIndex]! - metres;
    seconds += 1;
    steps.add(progress.stepIndex);
    // A distance given as unknown is no mistake but is counted, and its share is limited below.
    // One that is told may be wrong by 60 m, or by 0.3 of the way left where that is more: 150 m
    // at 500 m.
    if (progress.weakSignal?.atLeastM != null) unknown += 1;
    else if (Math.abs(progress.distanceToManeuverM - Math.max(0, left)) > Math.max(60, 0.3 * left)) wrong.push(`${metres} m: step ${progress.stepIndex} in ${Math.round(progress.distanceToManeuverM)} m`);
  }
  expect(wrong).toEqual([]);
  // A set keeps the order in which steps were first seen, so this also fails when one is skipped
  // or first shows too early.
  expect([...steps].filter((step) => step > 0)).toEqual([1, 2, 3, 4, 5]);
  expect(unknown / seconds).toBeLessThan(unknownShare);
  expect(CITY.turns.at(-1)! - end!).toBeLessThan(70);
});

test.each([40, 60, 100])('at %i m accuracy a missed turn shows soon, and nowhere else', (accuracy) => {
  const turn = CITY.turns[2]!;
  const astray = [...driveWeakly(CITY, { accuracy, misses: true })].find(({ isAstray }) => isAstray)!;
  expect(astray.metres - turn).toBeGreaterThan(0);
  expect(astray.metres - turn).toBeLessThan(200);
  // The same drive without the miss runs on through the wait at the end of the route, so standing
  // there mustn't look astray either.
  expect([...driveWeakly(CITY, { accuracy })].some(({ isAstray }) => isAstray)).toBe(false);
});
