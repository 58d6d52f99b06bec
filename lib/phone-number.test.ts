/*
 * Pins down, input by input, which digits normalizePhone keeps, when it drops a leading 1 and when
 * it answers null.
 */
import { expect, test } from 'vitest';
import { normalizePhone } from './phone-number.ts';

test.each([
  ['+1 (617) 555-0101', '6175550101'],
  ['617.555.0101', '6175550101'],
  ['44 20 7946 0000', '442079460000'],
  ['1234 5678 9012', '123456789012'],
  ['555 1234', '5551234'],
  ['555 123', null],
  ['٦١٧٥٥٥٠١٠١', null],
])('%s is hashed as %s', (written, digits) => expect(normalizePhone(written)).toBe(digits));
