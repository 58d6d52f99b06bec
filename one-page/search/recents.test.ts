/*
 * Checks, on a localStorage made from a Map, that a recorded drive outlives later looks at the
 * place.
 */
import { expect, test, vi } from 'vitest';
import { addRecent, getRecents, markDriven } from './recents.ts';

test('a place stays among the trips when the driver looks at it again', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null, setItem: (key: string, value: string) => stored.set(key, value) });
  const [pool, mill] = ['Pool', 'Mill'].map((name) => ({ name, address: '', lat: 42, lng: -71 }));
  addRecent(pool!);
  markDriven(pool!);
  for (const place of [mill!, pool!]) addRecent(place);
  // Pool was added last and so stands first; its two uses are the two addRecent calls, as
  // markDriven counts none.
  expect(getRecents()).toMatchObject([{ name: 'Pool', drivenAt: expect.any(Number), useCount: 2 }, { name: 'Mill' }]);
  expect(getRecents()[1]).not.toHaveProperty('drivenAt');
});
