/*
 * Checks what the banner would show, hide or count down for a given tick, without a page, since
 * bannerChange only returns a description. A shared tick of a left turn 200 m ahead is varied
 * field by field, and each result is compared as a whole. Two further tests cover whose wording
 * wins and what is shown once the turn is past.
 */
import { expect, test } from 'vitest';
import type { GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { idleGuidance } from './guidance-engine.ts';
import { type BannerChange, bannerChange } from './maneuver-banner.ts';

const turn: RouteStep = { name: 'Elm St', maneuver: { type: 'turn', modifier: 'left' } };
const next: RouteStep = { name: 'Oak St', maneuver: { type: 'turn', modifier: 'slight right' } };
/**
 * Idle guidance supplies the remaining fields. It has no packet, instruction or arrow, so unless a
 * row gives them the banner has to word everything from the steps. The cast is needed because the
 * tick is incomplete.
 */
const tick = (fields: Partial<GuidanceTick>) =>
  ({ ...idleGuidance(), currentStep: turn, nextStep: next, distanceToManeuverM: 200, speedMph: 22.37, ...fields }) as GuidanceTick;

/**
 * What the two steps read as when nobody else has worded them; 200 m come out as 656 ft.
 */
const left = { arrow: '↰', instruction: 'Turn left onto Elm St', distance: '656 ft', thenText: 'Bear right onto Oak St' };
const hazardOverride = { type: 'police', label: 'Hazard ahead: police', priority: 2, distM: 300 };

/**
 * 22.37 mph divided by the mph in one m/s gives 10.
 */
const countdown = { metres: 200, metresPerSecond: 10 };

// A hazard adds a note and leaves the maneuver in place. A new name is shown as prepare even in
// the action phase, which keeps the banner small. Under 10 m from a departure the distance gives
// way to START, or to nothing if the car is moving. With a weak signal, atLeastM decides: null
// keeps distance and countdown and adds a note, while 90 replaces the distance and stops the
// countdown.
test.each<[string, Partial<GuidanceTick>, BannerChange]>([
  ['no step', { currentStep: null }, { hideAfter: 0, countdown: null }],
  ...(['silent', 'prepare', 'commit', 'action', 'recovery', 'clear'] as const).map(
    (phase): [string, Partial<GuidanceTick>, BannerChange] => [phase, { phase }, { show: { phase, ...left }, countdown }],
  ),
  ['reroute', { phase: 'reroute' }, { show: { phase: 'reroute', arrow: '↻', instruction: 'Recalculating route…' }, countdown: null }],
  ['a hazard', { phase: 'hazard_override', hazardOverride }, { show: { phase: 'hazard_override', ...left, note: '⚠️ Hazard ahead: police' }, countdown }],
  ['a hazard at the turn', { phase: 'action', hazardOverride }, { show: { phase: 'action', ...left, note: '⚠️ Hazard ahead: police' }, countdown }],
  ['a new name just ahead', { phase: 'action', currentStep: { name: 'Elm St', maneuver: { type: 'new name' } } }, { show: { phase: 'prepare', arrow: '↑', instruction: 'Continue on Elm St', distance: '656 ft', thenText: left.thenText }, countdown }],
  ['parked at the start', { phase: 'commit', speedMph: 0, routeStartPreview: true, distanceToManeuverM: Infinity }, { show: { phase: 'commit', ...left, distance: 'START' }, countdown: null }],
  ['about to leave', { phase: 'commit', speedMph: 2, routeStartPreview: true, distanceToManeuverM: 0, instruction: 'Start route' }, { show: { phase: 'commit', ...left, instruction: 'Start route', distance: 'START' }, countdown: null }],
  ['parked there for long', { phase: 'action', currentStep: { maneuver: { type: 'depart' } }, distanceToManeuverM: 0, speedMph: 0, instruction: 'Start route' }, { show: { phase: 'action', arrow: '↑', instruction: 'Start route', distance: 'START', thenText: left.thenText }, countdown: null }],
  ['given another route on the way', { phase: 'action', currentStep: { name: 'Elm St', maneuver: { type: 'depart' } }, distanceToManeuverM: 0 }, { show: { phase: 'action', arrow: '↑', instruction: 'Head straight on Elm St', distance: '', thenText: left.thenText }, countdown: null }],
  ['a weak signal', { phase: 'commit', weakSignal: { atLeastM: null, isNextUnsure: false } }, { show: { phase: 'commit', ...left, note: 'Weak GPS' }, countdown }],
  ['nobody knows how far', { phase: 'commit', distanceToManeuverM: Infinity, weakSignal: { atLeastM: 90, isNextUnsure: false } }, { show: { phase: 'commit', ...left, distance: 'Weak GPS' }, countdown: null }],
  ['halfway', { phase: 'silent', longStretchMilestone: 'halfway' }, { show: { phase: 'silent', ...left, note: 'Halfway — 656 ft remaining' }, countdown }],
  ['two miles', { phase: 'silent', longStretchMilestone: '2mi' }, { show: { phase: 'silent', ...left, note: 'In 2 miles — Turn left onto Elm St' }, countdown }],
])('%s', (_, fields, expected) => {
  // toEqual passes over undefined fields, so rows without a note needn't say so.
  expect(bannerChange(tick(fields))).toEqual(expected);
});

test("the packet's texts come before the tick's own, and those before the step's", () => {
  // 600 ft is not what 200 m would give, so it counts as somebody else's wording and is kept.
  const own = { phase: 'commit', instruction: 'Left at the mill', distanceText: '600 ft', arrow: '⟲' } as const;
  expect(bannerChange(tick(own)).show).toMatchObject({ instruction: 'Left at the mill', distance: '600 ft', arrow: '⟲' });
  // Only the instruction is in the packet, so the distance must still come from the tick: each
  // text falls back by itself.
  const guidancePacket = { instruction: 'At the mill, left' } as GuidanceTick['guidancePacket'];
  expect(bannerChange(tick({ ...own, guidancePacket })).show).toMatchObject({ instruction: 'At the mill, left', distance: '600 ft' });
});

test('who has driven past the turn reads of their road, without a distance', () => {
  // The road name comes from the third argument; the step's Elm St must not appear.
  const show = { phase: 'action', arrow: '↑', instruction: 'Continue on Canal Road' };
  expect(bannerChange(tick({ phase: 'action' }), true, 'Canal Road')).toEqual({ show, countdown: null });
});
