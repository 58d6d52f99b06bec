/*
 * Walks one zone through a series of distances to check its stages, then builds the sentence for
 * two closed lanes and for one with a name in front.
 */
import { expect, test } from 'vitest';
import { nextZoneStage, zoneSentence } from './work-zones.ts';

// 400 is not yet below the limit, 380 is; 590 stays short of 600, 610 clears the zone, and coming
// back to 100 does not announce it again.
test('a work zone is announced once, close by', () => {
  const stages = [400, 380, 590, 610, 100].reduce<string[]>(
    (seen, metres) => [...seen, nextZoneStage((seen.at(-1) ?? 'idle') as 'idle', metres)],
    [],
  );
  expect(stages).toEqual(['idle', 'announced', 'announced', 'cleared', 'cleared']);
  const lanes = ['open', 'closed', 'closed', 'open'].map((status) => ({ status }));
  expect(zoneSentence({ lanes }, '')).toBe('Work zone ahead. 2 of 4 lanes reported closed. Use caution.');
  expect(zoneSentence({ lanes: lanes.slice(2) }, 'sam')).toBe('Sam, Work zone ahead. One of 2 lanes reported closed. Use caution.');
});
