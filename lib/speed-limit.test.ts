/*
 * Pins the edges of reading speed limits: the accepted range, the exact sources and the search
 * through nested replies.
 */
import { expect, test } from 'vitest';
import { findLimit, isExactSource, validMph } from './speed-limit.ts';

test('limits and sources at their edges', () => {
  expect([4, 5, 100, 101, null, '', '35'].map(validMph)).toEqual([null, 5, 100, null, null, null, 35]);
  expect(['tomtom_speed_limit_section', 'tomtom_speed_limit_section_2', 'confirmed_correction_9', ''].map(isExactSource)).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

// A limit of 0 doesn't end the search, which goes on into road; 100 under kmh gives 62.1, rounded
// to 62.
test('a limit is found wherever a reply holds it, and only named km/h are converted', () => {
  expect(findLimit({ ok: true, speed_limit: 0, road: { name: 'x', speedLimitMph: 45 } })).toBe(45);
  expect(findLimit({ speed_limit: 100 })).toBe(100);
  expect(findLimit({ kmh: { speedLimit: 100 } })).toBe(62);
  expect(findLimit({ road: null, speed_limit: 'none' })).toBeNull();
});
