/*
 * Pins down which instruction, distance and icon come out for a place on the route, and how
 * figures are rounded. The routes are built up from two steps, each variant changing one thing
 * about the road before the next maneuver.
 */
import { expect, test } from 'vitest';
import { formatArrival, formatFtMi, formatMi, progressPercent, shownManeuver } from './hud-figures.ts';

const steps = [
  { name: 'Main Street', distance: 2000, maneuver: { type: 'depart' } },
  { name: 'Elm Street', distance: 300, maneuver: { type: 'turn', modifier: 'slight left' } },
];

test('far from a maneuver the road to stay on is shown, near it the maneuver itself', () => {
  const at = (metres?: number, roadName?: string) => shownManeuver({ steps, index: 1, metres, roadName });
  expect(at(2000)).toEqual({ instruction: 'Continue on Main Street for 1.2 mi', distance: 2000, icon: '↑' });
  expect(at(1000, 'Oak Road')?.instruction).toBe('Continue on Oak Road for 0.6 mi');
  // Without a name the step's `ref` stands in.
  const numbered = [{ ...steps[0]!, name: '', ref: 'B 85' }, steps[1]!];
  expect(shownManeuver({ steps: numbered, index: 1, metres: 2000, roadName: '' })?.instruction).toBe('Continue on B 85 for 1.2 mi');
  const renamed = [...steps, { name: 'Ash Road', distance: 500, maneuver: { type: 'turn', modifier: 'left' } }];
  // Going back from the maneuver, step 1 holds 300 of the 900 m, so the driver is still on step 0,
  // Main Street.
  expect(shownManeuver({ steps: renamed, index: 2, metres: 900, roadName: '' })?.instruction).toBe('Continue on Main Street for 0.6 mi');
  const turned = [...steps, { name: 'Elm Street', distance: 3000, maneuver: { type: 'turn', modifier: 'left' } }];
  turned[1] = { ...turned[1]!, distance: 3000 };
  // 2990 m lie within step 1, and the name given is that of step 0, the road just left, so it is
  // passed over.
  expect(shownManeuver({ steps: turned, index: 2, metres: 2990, roadName: 'Main Street' })?.instruction).toBe('Continue on Elm Street for 1.9 mi');
  const turnedAndRenamed = [...turned, { name: 'Ash Road', distance: 500, maneuver: { type: 'turn', modifier: 'left' } }];
  turnedAndRenamed[2] = { name: 'Elm Parkway', distance: 500, maneuver: { type: 'new name', modifier: 'straight' } };
  // Step 2 takes 500 of the 3490 m and the other 2990 m fit into step 1, hence Elm Street.
  expect(shownManeuver({ steps: turnedAndRenamed, index: 3, metres: 3490, roadName: 'Main Street' })?.instruction).toBe('Continue on Elm Street for 2.2 mi');
  expect(at(200)).toMatchObject({ instruction: 'Bear left onto Elm Street', distance: 200, icon: '↖' });
  // Without a measured distance the step's own 300 m count.
  expect(at()).toMatchObject({ distance: 300 });
  expect(shownManeuver({ steps, index: 2, metres: 10, roadName: '' })).toBeNull();
});

test('figures are rounded as a driver reads them', () => {
  // 275 m are 902 ft, just past the 900 ft at which miles take over.
  expect([200, 275, 1000].map(formatFtMi)).toEqual(['650 ft', '0.2 mi', '0.6 mi']);
  expect([800, 4000, 20_000].map(formatMi)).toEqual(['0.50', '2.5', '12']);
  // With no remaining distance given, nothing counts as done; a route of length 0 gives 0, not a
  // division by zero.
  expect([progressPercent(12_000, 0), progressPercent(12_000), progressPercent(0, 0)]).toEqual([100, 0, 0]);
  expect(formatArrival(null)).toBe('--:--');
});

test.each([
  ['turn', 'uturn', '⤴'],
  ['exit roundabout', 'right', '↱'],
  ['roundabout', 'right', '↺'],
  ['arrive', 'left', '⚑'],
  ['off ramp', 'slight left', '↖'],
])('%s %s is shown as %s', (type, modifier, icon) => {
  expect(shownManeuver({ steps: [{ maneuver: { type, modifier } }], index: 0, metres: 100, roadName: '' })).toMatchObject({ icon });
});
