/*
 * Checks when a phone counts as passing to another driver, each row setting a known profile
 * against a new one.
 */
import { expect, test } from 'vitest';
import { isOtherDriver } from './driver-profile.ts';

const ann = { firstName: 'Ann', email: 'ann@example.com', signedUp: true };

test.each([
  ['corrects the address', ann, { firstName: 'ann', email: 'ann@example.org' }, false],
  ['leaves the address out', ann, { firstName: 'Ann' }, false],
  ['has another name', ann, { firstName: 'Bob', email: 'bob@example.com' }, true],
  ['has another name and the same address', ann, { firstName: 'Anne', email: 'Ann@example.com' }, false],
  ['has another address than the one that was proved', { ...ann, signedIn: true }, { firstName: 'Ann', email: 'ann@example.org' }, true],
  ['comes after somebody without a name', { email: 'ann@example.com' }, { firstName: 'Bob', email: 'bob@example.com' }, true],
  ['is the first on the phone', {}, { firstName: 'Bob', email: 'bob@example.com' }, false],
])('who %s: another driver?', (_, known, now, isOther) => {
  expect(isOtherDriver(known, now)).toBe(isOther);
});
