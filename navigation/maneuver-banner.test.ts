import { expect, test } from 'vitest';
import type { GuidanceTick } from '../lib/guidance-packet.ts';
import type { RouteStep } from '../lib/route-step.ts';
import { idleGuidance } from './guidance-engine.ts';
import { type BannerChange, bannerChange } from './maneuver-banner.ts';

const turn: RouteStep = { name: 'Elm St', maneuver: { type: 'turn', modifier: 'left' } };
const next: RouteStep = { name: 'Oak St', maneuver: { type: 'turn', modifier: 'slight right' } };
const tick = (fields: Partial<GuidanceTick>) =>
  ({ ...idleGuidance(), currentStep: turn, nextStep: next, distanceToManeuverM: 200, speedMph: 22.37, ...fields }) as GuidanceTick;

const left = { arrow: '↰', instruction: 'Turn left onto Elm St', distance: '656 ft', thenText: 'Bear right onto Oak St' };
const hazardOverride = { type: 'police', label: 'Hazard ahead: police', priority: 2, distM: 300 };

test.each<[string, Partial<GuidanceTick>, BannerChange]>([
  ['no step', { currentStep: null }, { hideAfter: 0, countdown: null }],
  ['silent', {}, { hideAfter: 500, countdown: null }],
  ['clear', { phase: 'clear' }, { hideAfter: 500, countdown: null }],
  ['prepare', { phase: 'prepare' }, { show: { phase: 'prepare', ...left }, hideAfter: 4000, countdown: null }],
  ['commit', { phase: 'commit' }, { show: { phase: 'commit', ...left }, countdown: { metres: 200, metresPerSecond: 10 } }],
  ['action', { phase: 'action' }, { show: { phase: 'action', ...left, instruction: 'Now turn left onto Elm St', distance: '' }, countdown: null }],
  ['recovery', { phase: 'recovery' }, { show: { phase: 'recovery', arrow: '↑', instruction: left.instruction }, hideAfter: 4000, countdown: null }],
  ['recovery, last leg', { phase: 'recovery', nextStep: null }, { show: { phase: 'recovery', arrow: '↑', instruction: 'Continue straight.' }, hideAfter: 4000, countdown: null }],
  ['reroute', { phase: 'reroute' }, { show: { phase: 'reroute', arrow: '↻', instruction: 'Recalculating route…' }, countdown: null }],
  ['hazard', { phase: 'hazard_override', hazardOverride }, { show: { phase: 'hazard_override', arrow: '⚠️', instruction: 'Hazard ahead: police' }, countdown: null }],
  ['hazard just cleared', { phase: 'hazard_override' }, {}],
  ['parked at the start', { phase: 'hazard_override', hazardOverride, routeStartPreview: true, longStretchMilestone: '2mi', distanceToManeuverM: Infinity }, { show: { phase: 'hazard_override', ...left, distance: 'START' }, countdown: null }],
  ['about to leave', { phase: 'commit', routeStartPreview: true, distanceToManeuverM: 0, instruction: 'Start route' }, { show: { phase: 'commit', ...left, instruction: 'Start route', distance: 'START' }, countdown: null }],
  ['halfway', { longStretchMilestone: 'halfway', distanceToManeuverM: 19_500 }, { show: { phase: 'prepare', arrow: '↑', instruction: 'Halfway — 12 mi remaining' }, hideAfter: 5000, countdown: null }],
  ['two miles', { longStretchMilestone: '2mi' }, { show: { phase: 'prepare', arrow: '↑', instruction: 'In 2 miles — Turn left onto Elm St' }, hideAfter: 5000, countdown: null }],
])('%s', (_, fields, expected) => {
  expect(bannerChange(tick(fields))).toEqual(expected);
});

test("the packet's texts come before the tick's own, and those before the step's", () => {
  const own = { phase: 'commit', instruction: 'Left at the mill', distanceText: '600 ft', arrow: '⟲' } as const;
  expect(bannerChange(tick(own)).show).toMatchObject({ instruction: 'Left at the mill', distance: '600 ft', arrow: '⟲' });
  const guidancePacket = { instruction: 'At the mill, left' } as GuidanceTick['guidancePacket'];
  expect(bannerChange(tick({ ...own, guidancePacket })).show).toMatchObject({ instruction: 'At the mill, left', distance: '600 ft' });
});
