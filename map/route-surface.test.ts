/*
 * Checks when the map replaces the Eye and when it gives way again, along a straight road. Some
 * tests ask `chooseSurface` about single points, others drive in steps of 10 m and compare the
 * metres at which the surface changed. During a drive each call gets the hold that the one before
 * returned, because only the hold remembers which chain of maneuvers the map is shown for and how
 * near the driver came to its end. The last group lays a driver's choice over these decisions.
 */
import { describe, expect, test } from 'vitest';
import { type LatLng, pointAt } from '../lib/geo.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import type { DriversChoice } from '../browser/drivers-choice.ts';
import { type DriveSources, metresBetween, stepLocation, takeSnapshot } from './route-snapshot.ts';
import { chooseSurface, isTurnBehind, keepChoice, type MapHold, NO_HOLD, reachedDistance } from './route-surface.ts';
import type { Surface } from './surface.ts';

/** A road to the north, on which everything is told by its metres. */
const place = (metres: number): LatLng => pointAt(42, -71, 0, metres);
/**
 * A maneuver passed in overrides the type and modifier, but the location is set last, longitude
 * first, so the metres win.
 */
const turnAt = (metres: number, step: RouteStep = {}): RouteStep => {
  const { lat, lng } = place(metres);
  return { ...step, maneuver: { type: 'turn', modifier: 'left', ...step.maneuver, location: [lng, lat] } };
};

function snapshot(metres: number, mph: number, steps: RouteStep[], stepIndex = 0, more: Partial<DriveSources> = {}) {
  const gpsPosition = { ...place(metres), speed: mph, heading: 0, accuracy: 5, ts: 0 };
  const shared = { gpsPosition, currentSpeedMph: mph };
  return takeSnapshot({ route: { active: true, steps, stepIndex }, shared, guidance: null, isMarkedActive: false, ...more });
}

const RAMP: RouteStep = { maneuver: { type: 'off ramp' } };

test.each<[mph: number, step: RouteStep, enter: number, exit: number]>([
  [30, {}, 300, 75],
  [35, {}, 800, 120],
  [40, {}, 800, 120],
  [40, RAMP, 402, 120],
  [40, { name: 'I-90' }, 402, 120],
  [54, {}, 402, 120],
  [60, {}, 805, 160],
])('at %d mph towards %j the map comes in at %d m and leaves %d m behind', (mph, step, enter, exit) => {
  const steps = [turnAt(1000, step)];
  const choose = (metres: number, hold: MapHold = NO_HOLD) => chooseSurface(snapshot(metres, mph, steps), hold, true);
  expect(choose(1000 - enter - 1).show).toEqual({ surface: 'eye', reason: 'route-cruise-eye-speed-aware' });
  const entered = choose(1000 - enter + 1);
  expect(entered.show).toEqual({
    surface: 'map',
    reason: `speed-aware-action-window-${enter - 1}m-enter-${enter}m:cluster_0_0`,
  });
  // Standing at the maneuver brings the nearest distance in the hold to 0. The checks behind it
  // need `there.hold`: with `entered.hold` at 30 mph the nearest would be 76 m, not within the 20
  // m that count as reached, and the map would stay.
  const there = choose(1000, entered.hold);
  expect(choose(1000 + exit - 1, there.hold).show?.surface).toBe('map');
  expect(choose(1000 + exit + 1, there.hold)).toMatchObject({
    outcome: 'exit-to-eye-after-chain',
    hold: NO_HOLD,
    show: { surface: 'eye', reason: `past-final-chain-speed-aware-${exit}m` },
  });
});

// This is the way driven in 1.5 seconds, kept between 18 and 35 m: 30 mph gives 20, while 70 mph
// would give 47 and is capped.
test.each([[0, 18], [30, 20], [45, 30], [70, 35]])('at %d mph a maneuver is reached within %d m', (mph, metres) => {
  expect(reachedDistance(mph)).toBe(metres);
});

/** Drives north in steps of 10 m and notes the metres at which the surface changes. */
function replay(steps: RouteStep[], mph: number, { eyeAllowed = true, beside = 0, end = 3000 } = {}) {
  const changes: Array<[metres: number, surface: Surface]> = [];
  let hold = NO_HOLD;
  for (let metres = 0; metres <= end; metres += 10) {
    // The follower moves on to the next step a little behind the maneuver.
    const passed = steps.filter((step) => metresBetween(place(0), stepLocation(step)) < metres - 25).length;
    const route = snapshot(metres, mph, steps, Math.min(passed, steps.length - 1));
    if (beside) route.gps = pointAt(route.gps!.lat, route.gps!.lng, 90, beside);
    const decision = chooseSurface(route, hold, eyeAllowed);
    hold = decision.hold;
    const surface = decision.show!.surface;
    if (changes.at(-1)?.[1] !== surface) changes.push([metres, surface]);
  }
  return changes;
}

describe('a drive', () => {
  // The first three lie 150 m apart, within the 250 m of a city chain. The fourth comes 1200 m
  // later and gets a hold of its own.
  const chain = [turnAt(1005), turnAt(1155), turnAt(1305), turnAt(2505)];

  test('keeps the map through maneuvers that follow each other closely', () => {
    expect(replay(chain, 30, { end: 2500 })).toEqual([[0, 'eye'], [710, 'map'], [1390, 'eye'], [2210, 'map']]);
  });

  test('gives a maneuver beyond the chain its own map', () => {
    const apart = [turnAt(1000), turnAt(1260), turnAt(2500)];
    expect(chooseSurface(snapshot(800, 30, apart), NO_HOLD, true).hold.clusterEndIndex).toBe(0);
    const ramps = apart.map((step) => ({ ...step, name: 'Exit 12' }));
    expect(chooseSurface(snapshot(800, 30, ramps), NO_HOLD, true).hold.clusterEndIndex).toBe(1);
  });

  test("doesn't flash the Eye up between maneuvers that each need the map", () => {
    // The gap of 600 m makes two chains. Some 120 m behind the first, the second is about 480 m
    // off, inside the 800 m for 40 mph, so a new hold starts in place of the Eye.
    expect(replay([turnAt(1005), turnAt(1605)], 40, { end: 1500 })).toEqual([[0, 'eye'], [210, 'map']]);
  });

  test('that passes a maneuver at a distance gets the Eye back once the route has moved on', () => {
    // At 60 m to the side the driver never comes within the 20 m that count as reached. What frees
    // the map is the step index moving beyond the chain's end.
    expect(replay(chain, 30, { beside: 60, end: 2000 })).toEqual([[0, 'eye'], [710, 'map'], [1360, 'eye']]);
  });

  test('with a low battery never leaves the map', () => {
    expect(replay(chain, 30, { eyeAllowed: false })).toEqual([[0, 'map']]);
  });
});

test('without a route or a distance the surface stays as it is', () => {
  const steps = [turnAt(1000)];
  const held = chooseSurface(snapshot(900, 30, steps), NO_HOLD, true).hold;
  const ended = chooseSurface(snapshot(900, 30, steps, 0, { route: { active: false, steps: [] } }), held, true);
  expect(ended).toEqual({ outcome: 'inactive/no-steps', hold: NO_HOLD });
  // A step without a location has no finite distance. The hold has to survive that, or the map
  // would lose its chain.
  const lost = chooseSurface(snapshot(900, 30, [{ name: 'Main St' }]), held, true);
  expect(lost).toEqual({ outcome: 'waiting-distance', hold: held });
});

test('the distance comes from the guidance, else from the position', () => {
  const steps = [turnAt(1000)];
  const source = (distanceToManeuverM: number) => snapshot(400, 30, steps, 0, { guidance: { distanceToManeuverM } });
  expect(source(550)).toMatchObject({ distanceToManeuverM: 550, distanceSource: 'kt:guidance:tick' });
  expect(source(Infinity).distanceSource).toBe('gps-to-step-location');
  expect(source(Infinity).distanceToManeuverM).toBeCloseTo(600, 3);
});

describe('what the driver chose', () => {
  const steps = [turnAt(1005), turnAt(2505)];

  /** Drives on as `replay` does, and tells the metres at which the surface changes. */
  function driveWith(surface: Surface, chosenAt: number) {
    const changes: Array<[metres: number, surface: Surface]> = [];
    let hold = NO_HOLD;
    let choice: DriversChoice | null = null;
    for (let metres = 0; metres <= 2500; metres += 10) {
      if (metres === chosenAt) choice = { surface, isThroughTurn: surface === 'eye' };
      const route = snapshot(metres, 30, steps, metres > 1030 ? 1 : 0);
      const decision = chooseSurface(route, hold, true);
      // This has to run before `hold` is overwritten, since it compares the chain held so far with
      // the one in the decision.
      if (choice?.surface === 'eye' && isTurnBehind(route, hold, decision)) choice = null;
      hold = decision.hold;
      const shown = keepChoice(decision, choice).show!.surface;
      if (changes.at(-1)?.[1] !== shown) changes.push([metres, shown]);
    }
    return changes;
  }

  // The Eye chosen at 800 m hides the map until the turn at 1005 lies 75 m behind. The choice is
  // then dropped, and the map returns at 2210, 295 m before the turn at 2505. Chosen at 600 m, the
  // Eye is already shown, so only the map at 710 goes missing.
  test.each<[surface: Surface, chosenAt: number, changes: Array<[number, Surface]>]>([
    ['map', 200, [[0, 'eye'], [200, 'map']]],
    ['eye', 800, [[0, 'eye'], [710, 'map'], [800, 'eye'], [2210, 'map']]],
    ['eye', 600, [[0, 'eye'], [2210, 'map']]],
  ])('the %s, chosen at %d m, stays', (surface, chosenAt, changes) => {
    expect(driveWith(surface, chosenAt)).toEqual(changes);
  });
});
