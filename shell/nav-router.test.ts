/*
 * Checks the last path part, and the special names for "/kt" and for a path ending in a slash.
 */
import { expect, test } from 'vitest';
import { pageName } from './nav-router.ts';

test('the bottom bar knows pages by the last part of their path', () => {
  expect(['/kt', '/korvel-tambo-shell/profile', '/korvel-tambo-shell/'].map(pageName)).toEqual(['map-v10', 'profile', 'map']);
});
