import { expect, test } from 'vitest';
import type { NavState } from '../lib/followed-route.ts';
import { pointAt } from '../lib/geo.ts';
import type { GuidanceTick } from '../lib/guidance-packet.ts';
import type { RouteStep } from '../lib/route-step.ts';
import { cleanSpokenDistance } from '../lib/spoken-distance.ts';
import { guide, idleGuidance } from './guidance-engine.ts';
import { dueLines } from './spoken-guidance.ts';

const corner = { lat: 42.36, lng: -71.06 };
const location: [number, number] = [corner.lng, corner.lat];
const turn: RouteStep = { name: 'Elm Street', maneuver: { type: 'turn', instruction: 'Turn right onto Elm Street', location } };
const exit: RouteStep = { distance: 500, maneuver: { type: 'off ramp', instruction: 'Take Exit 12', location } };
const oak: RouteStep = { name: 'Oak Street', maneuver: { type: 'turn', instruction: 'Turn left onto Oak Street' } };

/** Drives straight at a maneuver after a turn, a fix each second, and notes what is said how many metres before it. */
function approach(step: RouteStep, mph: number, from: number): Array<[line: string, metres: number]> {
  const nav = { active: true, steps: [{}, step, oak], stepIndex: 1, routeStartedAt: 1 } as unknown as NavState;
  const mps = mph / 2.237;
  let state = idleGuidance();
  const said: Array<[string, number]> = [];
  for (let second = 0; from - second * mps > 0; second += 1) {
    const metres = from - second * mps;
    const guided = guide(state, { ...nav, secsSinceTurn: second }, { ...pointAt(corner.lat, corner.lng, 180, metres), speed: mph }, second * 1000);
    state = guided.state;
    for (const { line } of dueLines(guided.tick)) said.push([cleanSpokenDistance(line), Math.round(metres)]);
  }
  return said;
}

test.each<[string, RouteStep, mph: number, from: number, Array<[string, number]>]>([
  ['through town', turn, 20, 1500, [
    ['Continue. Turn right onto Elm Street.', 1500],
    ['In half a mile, turn right onto elm street.', 1071],
    ['in 1600 feet, turn right onto elm street.', 490],
    ['Turn right onto Elm Street.', 105],
  ]],
  ['on a main road', turn, 45, 3000, [
    ['Continue. Turn right onto Elm Street.', 3000],
    ['In 1.5 miles, turn right onto elm street.', 2397],
    ['In half a mile, turn right onto elm street.', 1089],
    ['Turn right onto Elm Street.', 224],
  ]],
  ['round the block', turn, 25, 150, [
    ['Continue. Turn right onto Elm Street.', 150],
    ['Turn right onto Elm Street.', 16],
  ]],
  ['on the highway', exit, 65, 9000, [
    ['Continue. Take Exit 12.', 9000],
    ['In five miles, take exit 12.', 8041],
    ['In 2.2 miles, take exit 12.', 3479],
    ['In one mile, take exit 12.', 1591],
    ['Take Exit 12.', 341],
  ]],
])('%s', (_, step, mph, from, expected) => {
  expect(approach(step, mph, from)).toEqual(expected);
});

const tick = (fields: Partial<GuidanceTick>) =>
  ({ ...idleGuidance(), phaseChanged: true, currentStep: turn, nextStep: oak, stepIndex: 4, distanceToManeuverM: 300, ...fields }) as GuidanceTick;
const hazardOverride = { type: 'police', label: 'Hazard ahead: police', priority: 2, distM: 300 };
const heading = (instruction: string) => ({ maneuver: { instruction } });

test.each<[string, Partial<GuidanceTick>, line: string | undefined, key?: string]>([
  ['the phase goes on', { phase: 'commit', phaseChanged: false }, undefined],
  ['the car only slows down', { phase: 'prepare', lastPhase: 'commit' }, undefined],
  ['the final call is next', { phase: 'commit', secondsToManeuver: 15 }, undefined],
  ['no step', { phase: 'commit', currentStep: null }, undefined],
  ['commit', { phase: 'commit' }, 'In 984 feet, turn right onto elm street.', 'step_4_commit'],
  ['commit right after prepare', { phase: 'commit' }, 'In 984 feet, turn right onto elm street.', 'step_4_prepare'],
  ['half a mile', { phase: 'prepare', distanceToManeuverM: 900 }, 'In half a mile, turn right onto elm street.'],
  ['many miles', { phase: 'prepare', distanceToManeuverM: 19_000 }, 'In 12 miles, turn right onto elm street.'],
  ['a milestone right before prepare', { phase: 'silent', longStretchMilestone: '2mi' }, 'In two miles, turn right onto elm street.', 'step_4_prepare'],
  ['close by', { phase: 'prepare', distanceToManeuverM: 40 }, 'Turn right onto Elm Street.'],
  ['nobody knows how far', { phase: 'commit', distanceToManeuverM: Infinity }, 'Turn right onto Elm Street.'],
  ['a step without words', { phase: 'commit', currentStep: { name: 'Elm Street' } }, 'In 984 feet, elm street.'],
  ['no text of its own', { phase: 'commit', currentStep: { name: 'Elm Street', maneuver: { type: 'turn', modifier: 'left' } } }, 'In 984 feet, turn left onto elm street.'],
  ['a text that is not yet true', { phase: 'commit', currentStep: { name: 'Elm Street', maneuver: { type: 'arrive', instruction: 'You have arrived' } } }, 'In 984 feet, arrive at elm street.'],
  ['a bare heading', { phase: 'commit', currentStep: heading('Head North') }, ''],
  ['a heading with a road', { phase: 'commit', currentStep: heading('Head north on Elm') }, 'In 984 feet, head north on elm.'],
  ['last leg', { phase: 'recovery', nextStep: null }, 'Continue straight.', 'step_4_recovery'],
  ['reroute', { phase: 'reroute' }, 'Recalculating route.', 'reroute'],
  ['hazard', { phase: 'hazard_override', hazardOverride }, 'Hazard ahead: police', 'hazard_police'],
  ['silence', {}, undefined],
])('%s', (_, fields, line, key) => {
  const [due] = dueLines(tick(fields));
  expect(due?.line).toBe(line);
  if (key) expect(due!.keys).toContain(key);
});
