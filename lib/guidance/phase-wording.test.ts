/*
 * Pins down when an instruction becomes more pressing, and how a roundabout is shortened to one
 * line.
 */
import { expect, test } from 'vitest';
import { inOneLine, nearnessOf, phaseInstruction } from './phase-wording.ts';

// Both limits are exclusive: 49 m is "Now" but 50 m isn't, and 89 m is at the intersection but 90
// m isn't. "Turnpike" stays as it is because the verb must be followed by a space.
test.each([
  ['Turn left onto Elm St', 'action', 49, 'Now turn left onto Elm St'],
  ['keep right', 'action', 50, 'keep right'],
  ['Merge onto I-90', 'action', 20, 'Merge onto I-90'],
  ['Bear left', 'commit', 89, 'At the intersection, bear left'],
  ['Bear left', 'commit', 90, 'Bear left'],
  ['Bear left', 'commit', Infinity, 'Bear left'],
  ['Take Exit 4', 'commit', 20, 'Take Exit 4'],
  ['Turnpike ahead', 'action', 20, 'Turnpike ahead'],
  ['Turn left', 'prepare', 20, 'Turn left'],
  ['', 'action', 20, ''],
])('%j in %s at %d m', (instruction, phase, metres, expected) => {
  expect(phaseInstruction(instruction, nearnessOf(phase, metres))).toBe(expected);
});

test.each([
  ['Enter the roundabout, take the 2nd exit onto Ring Road', 'Roundabout, 2nd exit onto Ring Road'],
  ['Enter the rotary and take the 1st exit', 'Rotary, 1st exit'],
  ['Enter the roundabout', 'Enter the roundabout'],
])('"%s" in one line', (instruction, line) => {
  expect(inOneLine(instruction)).toBe(line);
});
