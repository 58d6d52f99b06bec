import { expect, test } from 'vitest';
import { acceptReading } from './compass.ts';

test.each([
  // last heading, alpha, mph, ms since the last one, what is accepted
  [null, 0, 0, 0, { heading: 0, settles: false }],
  [null, 90, 0, 0, { heading: 270, settles: false }],
  [null, null, 0, 0, null],
  [100, 220, 30, 249, null],
  [100, 220, 30, 250, { heading: 140, settles: true }],
  [100, 258, 30, 500, null],
  [100, 255, 3, 500, null],
  [100, 255, 4, 500, { heading: 105, settles: false }],
  [1, 1, 30, 500, null],
  [5, 20, 30, 500, { heading: 340, settles: true }],
  [5, 15, 30, 500, { heading: 345, settles: false }],
])('after %s degrees, alpha %s at %d mph %d ms later', (heading, alpha, mph, later, expected) => {
  const last = heading === null ? null : { heading, at: 1000 };
  const accepted = acceptReading(last, alpha, mph, 1000 + later);
  if (expected) expect(accepted).toMatchObject({ ...expected, at: 1000 + later });
  else expect(accepted).toBeNull();
});
