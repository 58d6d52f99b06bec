/*
 * Checks which hood state follows from a phase and a hazard, where a hazard counts only in its own
 * phase.
 */
import { expect, test } from 'vitest';
import type { GuidancePhase } from '../lib/guidance/guidance-packet.ts';
import { hoodStateOf } from './hood-colours.ts';

const hazardOverride = { type: 'police', label: '', priority: 2, distM: 300 };

// Recovery has no colour of its own, so it falls to clear even with a hazard set.
test.each<[GuidancePhase, typeof hazardOverride | null, string]>([
  ['commit', null, 'commit'],
  ['reroute', hazardOverride, 'reroute'],
  ['recovery', hazardOverride, 'clear'],
  ['hazard_override', hazardOverride, 'hazard'],
  ['hazard_override', null, 'clear'],
])('%s with %j', (phase, override, expected) => {
  expect(hoodStateOf({ phase, hazardOverride: override })).toBe(expected);
});
