/*
 * Checks how a maneuver's type and wording become an angle, how distance becomes nearness, and how
 * headings blend.
 */
import { expect, test } from 'vitest';
import { toldSteps } from '../navigation/feature-step.ts';
import { approachTo, blendHeadings, turnAngle } from './turn-angle.ts';

const line = [0, 1, 2].map((i) => ({ lat: 42, lng: -71 + i / 1000 }));
/**
 * The maneuver under test comes second, after a plain first step, and is read back from there.
 */
const told = (type: number | undefined, instruction: string) =>
  toldSteps([{ way_points: [0, 1] }, { type, instruction, way_points: [1, 2] }], line)[1]!;

test.each([
  [2, 'Turn left onto Main Street', -90],
  [3, 'Slight left onto Elm Street', -45],
  [undefined, 'Slight left onto Elm Street', -45],
  [undefined, 'Turn right', 90],
  [undefined, 'Take the exit on the left', -45],
  [6, 'Take the exit', 45],
  [2, 'Take the ramp on the left', -45],
  [7, 'Sharp right', 135],
  [0, 'Make a U-turn', 180],
  [4, 'Continue on Left Bank Road', 0],
  [undefined, 'Continue on Main Street', 0],
])('a maneuver of type %s, "%s", turns by %i°', (type, instruction, degrees) => {
  // Rounded, since a sharp turn is kept as 2.35 radians, about 134.6°.
  expect(Math.round((turnAngle(told(type, instruction)) * 180) / Math.PI)).toBe(degrees);
});

test('ramps are shown from farther away', () => {
  const near = (instruction: string, metres: number) => approachTo(told(6, instruction), metres);
  // Both rows have type 6, so the wording alone makes the ramp. Halfway is (160 - 92.5) / 135 on a
  // road and (260 - 165) / 190 on a ramp.
  expect([300, 92.5, 20].map((metres) => near('Turn right', metres))).toEqual([0, 0.5, 1]);
  expect([260, 165, 70].map((metres) => near('Take the exit', metres))).toEqual([0, 0.5, 1]);
});

test('headings blend through north', () => {
  // From 350 to 10 is 20° to the right, and a quarter of that is 5.
  expect(blendHeadings(350, 10, 0.25)).toBe(355);
  expect(blendHeadings(10, 350, 0.25)).toBe(5);
});
