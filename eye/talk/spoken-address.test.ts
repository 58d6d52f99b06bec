/*
 * Checks that spoken halves become written fractions and that names of states get their capitals.
 */
import { expect, test } from 'vitest';
import { writtenAddress } from './spoken-address.ts';

test.each([
  ['27 and a half elm street', '27 1/2 elm street'],
  ['100½ main', '100 1/2 main'],
  ['concord new hampshire', 'concord New Hampshire'],
])('%s is written %s', (said, written) => expect(writtenAddress(said)).toBe(written));
