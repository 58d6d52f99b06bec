/*
 * Feeds the guidance engine a follower's record, a position and a time, and checks the phase, the
 * wording and the milestones in the tick that comes back. Each call of `guide` also returns a
 * state, and tests over several fixes must pass it on to the next call, since pressing words and
 * given milestones are remembered there. The clock stands nearly still throughout, so what changes
 * between calls comes from distance, speed and the record.
 */
import { describe, expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import type { NavState } from '../lib/route/followed-route.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { guide, type GuidanceState, idleGuidance } from './guidance-engine.ts';

const corner = { lat: 42.36, lng: -71.06 };
const NOW = 1_800_000_000_000;
/**
 * The car stands due south of the corner, so the straight distance to the maneuver is just
 * `metres`.
 */
const at = (metres: number, speed: number) => ({ ...pointAt(corner.lat, corner.lng, 180, metres), speed });
const turn: RouteStep = { name: 'Elm St', distance: 400, maneuver: { type: 'turn', modifier: 'left', location: [corner.lng, corner.lat] } };

/**
 * Step 1 is the turn at the corner, so the distances count towards it and Oak St is what follows.
 */
const nav = (fields: Partial<NavState> = {}): NavState => ({
  active: true,
  steps: [{ name: 'Main St' }, turn, { name: 'Oak St', ref: 'US 1' }],
  stepIndex: 1,
  routeStartedAt: NOW - 60_000,
  currentInstruction: 'Turn left onto Elm St',
  thenInstruction: 'Bear right onto Oak St (US 1)',
  currentArrow: '↰',
  thenArrow: '↱',
  secsSinceTurn: Infinity,
  ...fields,
});

const hazard = (priority: number) => ({ type: 'crash', label: 'Hazard ahead: crash', priority, distM: 300 });
const parked = { steps: [turn], stepIndex: 0 };

// The columns are metres to the turn, speed, changes to the follower's record, changes to the
// state before, and the phase expected. Time counts as well as distance: 1000 m take about 75 s at
// 30 mph but 34 s at 65 mph, which moves the phase from prepare to commit. Hazards of priority 2
// or less can take over, yet not from a turn that is already in commit.
test.each<[string, number, mph: number, Partial<NavState>, Partial<GuidanceState>, phase: string]>([
  ['near at 30 mph', 100, 30, {}, {}, 'action'],
  ['half a mile at 30 mph', 700, 30, {}, {}, 'commit'],
  ['farther at 30 mph', 1000, 30, {}, {}, 'prepare'],
  ['far at 30 mph', 1700, 30, {}, {}, 'silent'],
  ['the same place on the highway', 1000, 65, {}, {}, 'commit'],
  ['standing at a red light before it', 28, 0, {}, {}, 'action'],
  ['creeping towards it', 200, 2, {}, {}, 'commit'],
  ['just after a turn', 1700, 30, { secsSinceTurn: 7.9 }, {}, 'recovery'],
  ['a moment later', 1700, 30, { secsSinceTurn: 8 }, {}, 'clear'],
  ['later still', 1700, 30, { secsSinceTurn: 12 }, {}, 'silent'],
  ['the next turn is near already', 100, 30, { secsSinceTurn: 1 }, {}, 'action'],
  ['off the route', 100, 30, { isOffRoute: true }, {}, 'reroute'],
  ['no place for the maneuver', 100, 30, { steps: [turn, { name: 'Elm St' }] }, {}, 'silent'],
  ['parked at the start', 900, 2, { ...parked, routeStartedAt: NOW - 120_000 }, {}, 'commit'],
  ['parked at the start for long', 900, 2, { ...parked, routeStartedAt: NOW - 240_000 }, {}, 'silent'],
  ['an urgent hazard', 1000, 30, { secsSinceTurn: 1 }, { hazardOverride: hazard(2) }, 'hazard_override'],
  ['an urgent hazard at the turn', 700, 30, {}, { hazardOverride: hazard(1) }, 'commit'],
  ['a hazard that can wait', 1000, 30, {}, { hazardOverride: hazard(3) }, 'prepare'],
])('%s', (_, metres, mph, fields, before, phase) => {
  const { state, tick } = guide({ ...idleGuidance(), ...before }, nav(fields), at(metres, mph), NOW);
  // The idle state is in the silent phase, so every other result is a change.
  expect([state.phase, tick.phase, tick.phaseChanged]).toEqual([phase, phase, phase !== 'silent']);
});

describe('what a tick says', () => {
  test("the follower's wording, in the words of the phase", () => {
    const { tick } = guide(idleGuidance(), nav(), at(40, 30), NOW);
    expect(tick.guidancePacket).toMatchObject({
      instruction: 'Now turn left onto Elm St',
      thenInstruction: 'Bear right onto Oak St (US 1)',
      arrow: '↰',
      thenArrow: '↱',
      distanceText: '131 ft',
      roadName: 'Elm St',
      nextRoadName: 'Oak St (US 1)',
      routeStartPreview: false,
    });
    expect(tick).toMatchObject({ lastPhase: 'silent', stepIndex: 1, currentStep: turn, speedMph: 30, isHighway: false });
    // 30 mph are 13.4 m/s, and 40 m at that speed take 2.98 s.
    expect(tick.secondsToManeuver).toBeCloseTo(2.98, 2);
  });

  test('its own wording where the follower has none', () => {
    const silentFollower = nav({ currentInstruction: '', thenInstruction: '', currentArrow: '', thenArrow: '' });
    const { tick } = guide(idleGuidance(), silentFollower, at(1000, 30), NOW);
    // The second wording differs from the follower's "Bear right": the step for Oak St has no
    // maneuver here, so the engine can only say to continue.
    expect(tick).toMatchObject({ instruction: 'Turn left onto Elm St', thenInstruction: 'Continue on Oak St (US 1)', arrow: '↰', thenArrow: '↑' });
  });

  test('after the route nothing is due, and the last wording stands', () => {
    const { state } = guide(idleGuidance(), nav(parked), at(500, 0), NOW);
    expect(state.routeStartPreview).toBe(true);
    // The record has no steps any more, so the turn in `currentStep` can only come from the state
    // passed on.
    const { tick } = guide(state, nav({ active: false, steps: [] }), at(500, 0), NOW + 1000);
    expect(tick).toMatchObject({ phase: 'silent', phaseChanged: false, routeStartPreview: false, currentStep: turn });
  });
});

test('the words get more pressing and never less, though positions wander and the driver slows down, until the turn turns out to be far', () => {
  const onTheWay = nav();
  let state = idleGuidance();
  // The fourth reading is farther off than the third, 60 m against 45 m, and slower too, about 13
  // s away against 7 s, yet "Now" stays. Only the 170 m of the fifth take the pressing words back.
  const words = [[85, 12], [70, 15], [45, 15], [60, 10], [170, 10]].map(([metres, mph]) => {
    const guided = guide(state, onTheWay, at(metres!, mph!), NOW);
    state = guided.state;
    // Keeps what stands before the word "turn"; a plain "Turn left" leaves an empty string.
    return guided.tick.instruction.split(/ ?turn/i)[0];
  });
  expect(words).toEqual(['At the intersection,', 'At the intersection,', 'Now', 'Now', '']);
  const { state: atTurn } = guide(state, onTheWay, at(40, 15), NOW);
  const after = { ...onTheWay, stepIndex: 2, distanceToManeuverM: 120 };
  const nobodyKnows = { ...onTheWay, distanceToManeuverM: Infinity, weakSignal: { atLeastM: Infinity, isNextUnsure: true } };
  // The position still says 40 m in both cases. The pressing words must go all the same, once
  // because the step has moved on and once because the distance by road is unknown.
  for (const [next, mph] of [[after, 15], [nobodyKnows, 0]] as const) {
    expect(guide(atTurn, next, at(40, mph), NOW).tick.instruction).toBe('Turn left onto Elm St');
  }
});

test('the distance by road counts where the follower knows it', () => {
  // The straight line of 100 m would give the action phase, as in the table above; 700 m by road
  // give commit and 0.4 mi.
  const { tick } = guide(idleGuidance(), nav({ distanceToManeuverM: 700 }), at(100, 30), NOW);
  expect(tick).toMatchObject({ phase: 'commit', distanceToManeuverM: 700, distanceText: '0.4 mi' });
});

// A milestone comes at the first multiple of 50 m at or below its mark: five miles are 8047 m,
// hence 8000. Roads of 9600 m and 400 m are halved as one stretch of 10,000 m. The name decides,
// not the speed: Mill Highway gets milestones at 20 mph, Isis-Lane none at 65 mph.
test.each<[string, RouteStep[], mph: number, Array<[string, number]>]>([
  ['on a highway', [{ ref: 'I-90', distance: 10_000 }], 65, [['5mi', 8000], ['halfway', 5000]]],
  ['on a highway that changes its name before the exit', [{ ref: 'I-90', distance: 9600 }, { ref: 'I-93', distance: 400 }], 65, [['5mi', 8000], ['halfway', 5000]]],
  ['too short to be halved', [{ name: 'Mill Highway', distance: 2900 }], 20, [['5mi', 8000], ['2mi', 3200]]],
  ['on a street', [{ name: 'Isis-Lane', distance: 10_000 }], 65, []],
])('each milestone of a long stretch is given once a route: %s', (_, roads, mph, expected) => {
  let state = idleGuidance();
  const drive = (steps: RouteStep[]) => {
    const given: Array<[string | null, number]> = [];
    for (let metres = 12_000; metres > 0; metres -= 50) {
      const guided = guide(state, nav({ steps, stepIndex: roads.length }), at(metres, mph), NOW);
      // The state outlives one call of `drive`, so the second drive begins with the milestones of
      // the first already given.
      state = guided.state;
      if (guided.tick.longStretchMilestone) given.push([guided.tick.longStretchMilestone, metres]);
    }
    return given;
  };
  // The road being driven counts, not the one behind the maneuver.
  const steps = [...roads.map((road, i) => ({ ...road, maneuver: { type: i ? 'new name' : 'turn' } })), turn];
  expect(drive(steps)).toEqual(expected);
  // The next route has the same stretch under the same number.
  expect(drive([...steps])).toEqual(expected);
});
