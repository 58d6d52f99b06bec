/*
 * Sends made-up drives through `goOn` and checks what the journey says of the driver's place, of
 * leaving the route and of the drive's end. Routes and drives are both built from straight
 * stretches between corners, so the true place behind a reading is known and can be compared. The
 * result of one call is handed to the next, which makes the order of the readings matter. The
 * clock is passed in beside the reading and equals the reading's own time, so minutes and hours
 * pass without waiting.
 */
import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../geo.ts';
import type { PhoneReading } from '../gps-fix.ts';
import type { FollowedRoute } from './follow-route.ts';
import { type Driven, goOn, goOnBeside, isTurnInDoubt, type Journey, type Manner, setOut } from './journey.ts';
import { isOffRoute, wantsReroute } from './leaving.ts';
import { lineOf } from './route-line.ts';
import { maneuversAlong } from './route-place.ts';

const START: LatLng = { lat: 42, lng: -71 };
/** So many metres north and east of the start. */
const at = (north: number, east: number): LatLng => {
  const { lat, lng } = pointAt(START.lat, START.lng, 0, north);
  return pointAt(lat, lng, 90, east);
};

/**
 * Each corner is a maneuver, so a step's index is its corner's: with three corners 0 departs, 1
 * turns and 2 arrives.
 */
function along(...corners: LatLng[]): FollowedRoute {
  const line = lineOf(corners.map(({ lat, lng }): LngLat => [lng, lat]));
  const last = corners.length - 1;
  const steps = corners.map(({ lat, lng }, i) => ({
    maneuver: { type: i === 0 ? 'depart' : i === last ? 'arrive' : 'turn', location: [lng, lat] as LngLat },
  }));
  return { steps, line, maneuversAlong: maneuversAlong(steps, line), destination: corners.at(-1)! };
}

/** North, then east. */
const road = along(START, at(1000, 0), at(1000, 3000));
const MINUTE = 60_000;

interface Phone {
  accuracy?: number;
  /** It tells neither speed nor course. */
  isMute?: boolean;
}

/** A reading a second along straight stretches at 30 mph, beginning at the first place. */
function* drive(places: LatLng[], { accuracy = 5, isMute = false }: Phone = {}): Generator<PhoneReading> {
  const { points, along: metres } = lineOf(places.map(({ lat, lng }): LngLat => [lng, lat]));
  // The end itself is not reached: over 4000 m the last reading is at 307 × 13 = 3991 m. This also
  // guarantees that the stretch looked up below has a next point.
  for (let driven = 0, second = 1; driven < metres.at(-1)!; driven += 13, second += 1) {
    const i = metres.findLastIndex((sum) => sum <= driven);
    const [a, b] = [points[i]!, points[i + 1]!];
    const part = (driven - metres[i]!) / (metres[i + 1]! - metres[i]!);
    // Whichever of longitude and latitude changes more decides, so stretches have to run along a
    // compass direction for the course to fit.
    const heading = Math.abs(b[0] - a[0]) > Math.abs(b[1] - a[1]) ? (b[0] > a[0] ? 90 : 270) : b[1] > a[1] ? 1 : 180;
    const place = { lat: a[1] + part * (b[1] - a[1]), lng: a[0] + part * (b[0] - a[0]) };
    yield { ...place, accuracy, speed: isMute ? null : 30, heading: isMute ? null : heading, ts: second * 1000 };
  }
}

const follow = (journey: Journey, readings: Iterable<PhoneReading>, manner?: Manner, from = 0): Journey => {
  let after = journey;
  // The offset moves the reading's time and the clock together. Without it a second drive would
  // begin at one second again, before times already handled.
  for (const reading of readings) after = goOn(after, { ...reading, ts: from + reading.ts }, from + reading.ts, manner);
  return after;
};

/** The state after so long without a reading, asked each second. */
const wait = (journey: Journey, from: number, ms: number): Journey => {
  let after = journey;
  for (let now = from; now < from + ms; now += 1000) after = goOn(after, null, now);
  return after;
};

test.each([400, 1000, 3000])('who opens the page again %i m past the destination is led back to it', (metres) => {
  const beyond = at(1000, 3000 + metres);
  // The driver heads east, away from the destination, and this must not count as an arrival.
  const journey = follow(setOut(road, { comesBack: true }), drive([beyond, at(1000, 3150 + metres)]));
  expect(journey.end).toBeNull();
  expect(isOffRoute(journey.leaving)).toBe(true);
  expect(journey.leaving.isPast).toBe(true);
});

test('who comes back on a road that the route takes twice is where they had come to, standing without a course', () => {
  // The place 600 m north lies on this route twice: at 600 m on the way out and at 1000 + 400 =
  // 1400 m on the way back.
  const thereAndBack = along(START, at(1000, 0), at(0, 0), at(0, 1000));
  const back = { ...at(600, 0), speed: 0, heading: null, accuracy: 5, ts: MINUTE };
  const metresAt = (driven: Driven | null) => goOn(setOut(thereAndBack, { comesBack: true, driven }), back, MINUTE).where._lastRouteProgressM;
  // With -1 digits the match is to within 5 m. Only the remembered metres differ between the two
  // calls: 1350 leads to the way back, 550 to the way out.
  expect(metresAt({ along: 1350, at: 1 })).toBeCloseTo(1400, -1);
  expect(metresAt({ along: 550, at: 1 })).toBeCloseTo(600, -1);
});

/** The AR drive page's. */
const SLOW_TO_LEAVE: Manner = { leavesFromMph: 4 };

test.each<[string, Phone, latestM: number]>([
  ['a phone that tells its speed', {}, 30],
  ['one that tells none', { isMute: true }, 100],
])('who misses the turn and drives on beside the route has left it, with %s', (_, phone, latestM) => {
  let journey = setOut(road);
  let leftAt: PhoneReading | undefined;
  // The next street, 100 m north of the route, in its direction.
  for (const reading of drive([START, at(1100, 0), at(1100, 1000)], phone)) {
    journey = goOn(journey, reading, reading.ts, SLOW_TO_LEAVE);
    // The first such reading is kept. After it the driver must stay off the route, or the test
    // throws.
    if (isOffRoute(journey.leaving)) leftAt ??= reading;
    else if (leftAt) throw new Error('back on the route');
  }
  expect(leftAt).toBeDefined();
  // At 42° north a degree of longitude is about 82,700 m, so this is how many metres east the
  // driver had come.
  expect((leftAt!.lng - START.lng) * 82_700).toBeLessThan(latestM);
  expect(journey.leaving.isPast).toBe(true);
});

test.each<[string, LatLng, inDoubt: boolean]>([
  ['misses a turn with a weak signal hears of nothing after it before they are known to have left the route', at(1300, 0), true],
  ['makes it does', at(1000, 300), false],
])('who %s', (_, to, inDoubt) => {
  let journey = setOut(road);
  const doubts: boolean[] = [];
  for (const reading of drive([START, at(1000, 0), to], { accuracy: 60 })) {
    journey = goOn(journey, reading, reading.ts);
    const { stepIndex, _secsSinceTurn } = journey.where;
    // Step 2 is the arrival, so the turn already counts as made here. Samples are taken from three
    // seconds after it, while the route doesn't count as left.
    if (stepIndex === 2 && _secsSinceTurn >= 3 && !isOffRoute(journey.leaving)) doubts.push(isTurnInDoubt(journey));
  }
  // Comparing sets demands that all samples agree and that there is at least one.
  expect(new Set(doubts)).toEqual(new Set([inDoubt]));
});

test.each<[string, LatLng[], stays: boolean]>([
  ['comes by the turn and on to the end', [at(935, 65), at(935, 2990)], true],
  ['drives straight on at the turn', [at(1600, 65)], false],
])('who is only led back to their route from a road that the map lacks is on it, and %s', (_, places, stays) => {
  // The driver leaves the first stretch at 150 m and goes on north beside it, 65 m to the east.
  let journey = follow(setOut(road), drive([START, at(150, 0), at(150, 65), at(400, 65)]));
  expect(isOffRoute(journey.leaving)).toBe(true);
  const fix = { ...at(400, 65), heading: 1 };
  // A line running west, across the northward course, is turned down, and so is the route's own
  // line for somebody heading south.
  expect(goOnBeside(journey, [at(400, 65), at(400, 0)].map(({ lat, lng }): LngLat => [lng, lat]), fix)).toBeNull();
  expect(goOnBeside(journey, road.line.points, { ...fix, heading: 180 })).toBeNull();
  journey = goOnBeside(journey, road.line.points, fix)!;
  const off: number[] = [];
  const wrong: string[] = [];
  for (const reading of drive([at(400, 65), ...places])) {
    const now = MINUTE + reading.ts;
    journey = goOn(journey, { ...reading, ts: now }, now);
    const { stepIndex, distanceToManeuverM } = journey.where;
    const north = (reading.lat - START.lat) * 111_200;
    // Before the turn the route's own numbers must hold, though the driver is 65 m beside it: 600
    // m north means step 1 in 400 m, give or take 10.
    if (isOffRoute(journey.leaving)) off.push(north);
    else if (north < 900 && (stepIndex !== 1 || Math.abs(distanceToManeuverM - (1000 - north)) > 10)) wrong.push(`${north}: ${stepIndex} in ${distanceToManeuverM}`);
  }
  expect(wrong).toEqual([]);
  expect(journey.end).toBe(stays ? 'arrived' : null);
  expect(off.length > 0).toBe(!stays);
  // The turn is 1000 m north, so driving straight on has to be noticed within 160 m of it.
  if (!stays) expect(off[0]).toBeLessThan(1160);
});

test('five minutes without a reading, then a good one 3 km off: nobody has arrived, and a new route is wanted', () => {
  const before = follow(setOut(road), drive([START, at(700, 0)]));
  // At 13 m a second five minutes would make 3900 m, more than the 3300 m left of the route. Time
  // gone by alone must not end the drive.
  const silent = wait(before, MINUTE, 5 * MINUTE);
  const journey = follow(silent, drive([at(1000, 6000), at(1000, 6200)]), {}, 6 * MINUTE);
  expect(journey.end).toBeNull();
  expect(wantsReroute(journey.leaving, 7 * MINUTE)).toBe(true);
});

test('on a loop an hour of standing near its end is its end, and no other one', () => {
  const corners = [START, at(2000, 0), at(2000, 2000), at(0, 2000), START] as const;
  const loop = along(...corners);
  const via = [2000, 4000, 6000].map((metres, i) => ({ ...corners[i + 1]!, along: metres }));
  const parked = (share: number) => {
    // With a reading every 13 m, 0.4 of the loop is 246 readings and ends at 3185 m, between two
    // corners; 0.95 is 585 and ends at 7592 m, some 400 m before the end.
    const driven = [...drive([...corners])].slice(0, Math.round((share * 8000) / 13));
    const stands = { ...driven.at(-1)!, speed: 0, heading: null };
    let journey = follow(setOut(loop, { via }), driven);
    // Standing begins after the last driven reading, which comes before minute ten, and lasts 65
    // minutes.
    for (let now = 20 * MINUTE; now < 85 * MINUTE; now += 1000) journey = goOn(journey, { ...stands, ts: now }, now);
    return journey.end;
  };
  expect([parked(0.4), parked(0.95)]).toEqual([null, 'parked']);
});

test('a drive ends at its destination, once its app lets it', () => {
  const drives = (mayArrive?: Manner['mayArrive']) => follow(setOut(road), drive([START, at(1000, 0), at(1000, 3000)]), { mayArrive }).end;
  expect([drives(), drives(() => false), drives((_, share) => share > 0.9)]).toEqual(['arrived', null, 'arrived']);
});

test.each([{ speed: 30, within: 50 }, { speed: null, within: 60 }])('who gets a new way while driving is found on it soon, though a weak reading showed them far back: %j', ({ speed, within }) => {
  // The way begins where the phone was thought to be, 85 m behind the driver.
  let journey = setOut(road, { mph: 30 });
  const errors: number[] = [];
  for (let second = 1; second <= 25; second += 1) {
    const driven = 85 + 13.4 * second;
    // The reading's lag fades from 85 m: about 31 m after 5 seconds, 6 m after 13.
    const readAt = driven - 85 * Math.exp(-second / 5);
    journey = goOn(journey, { ...at(readAt, 0), accuracy: 60, speed, heading: speed && 0, ts: second * 1000 }, second * 1000);
    errors.push(Math.abs(journey.where._lastRouteProgressM! - driven));
  }
  // The first 12 seconds are not judged; from the 13th on no single error may reach the limit.
  expect(Math.max(...errors.slice(12))).toBeLessThan(within);
});
