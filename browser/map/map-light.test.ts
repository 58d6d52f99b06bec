/*
 * Runs the minute check behind keepInLight on a fake clock across nightfall, over a network that
 * first fails and then answers.
 */
import type { Map as MapInstance } from 'maplibre-gl';
import { expect, test, vi } from 'vitest';

test('night that falls in a dead spot takes no map away, and is shown once the network is back', async () => {
  // A minute before night, so that keepInLight notes the day style and the checks that follow want
  // another.
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 18, 59) });
  const network = vi.fn<typeof fetch>().mockRejectedValue(new TypeError());
  vi.stubEnv('KT_MAP_STYLE_NIGHT', 'https://map.example/night');
  vi.stubGlobal('fetch', network);
  vi.stubGlobal('localStorage', { getItem: () => null });
  const { freeMapStyle, keepInLight } = await import('./map-light.ts');
  const setStyle = vi.fn();
  keepInLight({ getStyle: () => ({ sources: { streets: { type: 'vector' } } }), setStyle, once: vi.fn() } as unknown as MapInstance);

  await vi.advanceTimersByTimeAsync(180_000);
  expect(network).toHaveBeenCalled();
  expect(setStyle).not.toHaveBeenCalled();
  network.mockResolvedValue(new Response());
  // Two checks fit in: the first changes the style and notes it, the second finds nothing to
  // change.
  await vi.advanceTimersByTimeAsync(120_000);
  expect(setStyle).toHaveBeenCalledExactlyOnceWith(freeMapStyle(), { diff: false });
});
