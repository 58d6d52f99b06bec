/*
 * Runs choose twice on the same routes, with mustBeOfKind off and on, and compares both picks with
 * the last two columns.
 */
import { expect, test } from 'vitest';
import { choose } from './forward-route.ts';

const fast = { routeType: 'fastest', name: 'fast' };
const other = { routeType: 'fastest', isAlternate: true, name: 'other' };
const green = { routeType: 'eco', name: 'green' };
const plain = { name: 'plain' };

// At a start the driver keeps the route that they chose rather than get another one.
test.each([
  ['its kind', [fast, other, green], { kind: 'eco' }, green, green],
  ['the alternative of its kind', [fast, other], { kind: 'fastest', isAlternate: true }, other, other],
  ['no alternative any more', [fast, green], { kind: 'fastest', isAlternate: true }, fast, undefined],
  ['another kind', [fast], { kind: 'scenic' }, fast, undefined],
  ['no kinds', [plain, plain], {}, plain, undefined],
])('among new routes with %s', (_, routes, chosen, later, atStart) => {
  // Without the alternative, the loose pick falls back to the first route of the kind, and the
  // strict one is undefined. Two plain routes match a missing kind, yet strictly that is no choice
  // either.
  const pick = (mustBeOfKind: boolean) => choose<object>(routes, (route) => route, { ...chosen, mustBeOfKind });
  expect([pick(false), pick(true)]).toEqual([later, atStart]);
});
