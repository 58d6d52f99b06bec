/*
 * Checks that a slip in a setting's name or value throws with that name in the message, and that
 * documentation and code know the same settings.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { readPublicServices } from './services.ts';

test.each([{ STREETS: 'rael' }, { STREETS_OSRM: 'localhost:5000' }, { STREETS_PHOTN: 'http://localhost:2322' }])(
  '%j is told, and no position goes to a service that was not meant',
  (slip) => expect(() => readPublicServices({ STREETS: 'real', ...slip })).toThrow(Object.keys(slip)[0]),
);

test('each service can be named as it is described', () => {
  const names = new Set(readFileSync('docs/settings.md', 'utf8').match(/STREETS_\w+/g));
  // A setting missing from the document would show its default address here; an unknown one would
  // throw.
  const named = readPublicServices({ STREETS: 'real', ...Object.fromEntries([...names].map((name) => [name, `http://${name}`])) });
  expect(Object.values(named!).toSorted()).toEqual([...names].map((name) => `http://${name}`).toSorted());
});
