/*
 * Pins guidance's wording of a distance against the finer countdown form.
 */
import { expect, test } from 'vitest';
import { guidanceDistance, watchedDistance } from './distance-text.ts';

// 402 m is 0.2498 miles: one decimal gives 0.2, the nearest twentieth 0.25.
test.each([
  [200, '656 ft', '656 ft'],
  [304.8, '0.2 mi', '0.2 mi'],
  [402, '0.2 mi', '0.25 mi'],
  [560, '0.3 mi', '0.35 mi'],
  [800, '0.5 mi', '0.5 mi'],
  [16_093, '10.0 mi', '10.0 mi'],
  [Infinity, '', ''],
])('%d m reads %s, and %s while it runs down', (metres, text, watched) => {
  expect([guidanceDistance(metres), watchedDistance(metres)]).toEqual([text, watched]);
});
