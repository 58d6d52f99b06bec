/*
 * Checks that the route adapter passes on only options that have a line to drive along.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { installRouteAdapter } from './route-adapter.ts';

afterEach(() => void vi.unstubAllGlobals());

test('a way without a line is none', async () => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('localStorage', { getItem: () => null });
  // No points, a single point and no geometry at all: none of them makes a line.
  let options: object[] = [{ geometry: { coordinates: [] } }, { geometry: { coordinates: [[0, 0]] } }, { name: 'bare' }];
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, result: { options } }));
  installRouteAdapter();
  const ask = () => window.ktFetchRoute!(0, 0, 1, 1, undefined);
  await expect(ask()).rejects.toThrow('No routes returned');
  // The stub reads options anew at each request, so the second call sees four and keeps one.
  options = [...options, { geometry: { coordinates: [[0, 0], [1, 1]] } }];
  expect((await ask()).routes).toHaveLength(1);
});
