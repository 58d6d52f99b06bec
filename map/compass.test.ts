/*
 * Checks the filter on compass readings at its limits of time, turn and speed.
 */
import { expect, test } from 'vitest';
import { acceptReading } from './compass.ts';

// Turns are measured the short way round: 1 to 359 is 2 degrees, under the 3 needed while moving,
// and 5 to 340 is 25, over the 20 that must settle.
test.each([
  // last heading, the next one, mph, ms since the last one, what is accepted
  [null, 270, 0, 0, { settles: false }],
  [100, 140, 30, 249, null],
  [100, 140, 30, 250, { settles: true }],
  [100, 102, 30, 500, null],
  [100, 105, 3, 500, null],
  [100, 105, 4, 500, { settles: false }],
  [1, 359, 30, 500, null],
  [5, 340, 30, 500, { settles: true }],
  [5, 345, 30, 500, { settles: false }],
])('after %s degrees, %s at %d mph %d ms later', (before, heading, mph, later, expected) => {
  const last = before === null ? null : { heading: before, at: 1000 };
  const accepted = acceptReading(last, heading, mph, 1000 + later);
  if (expected) expect(accepted).toMatchObject({ ...expected, heading, at: 1000 + later });
  else expect(accepted).toBeNull();
});
