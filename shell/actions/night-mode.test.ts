import { expect, test, vi } from 'vitest';
import { installNightMode } from './night-mode.ts';

test('a drive into the morning leaves the night behind', async () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 5, 58) });
  const classes = new Set<string>();
  const classList = {
    contains: (name: string) => classes.has(name),
    toggle: (name: string, isOn: boolean) => (isOn ? classes.add(name) : classes.delete(name)),
  };
  vi.stubGlobal('window', {});
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('document', { readyState: 'complete', body: { classList }, querySelector: () => null });
  installNightMode();
  await vi.advanceTimersByTimeAsync(1000);
  expect([...classes]).toEqual(['kt-night-mode']);
  // The checks follow the start at 5:58:00.8 by whole minutes, so the one at 6:00:00.8 brings the
  // day.
  await vi.advanceTimersByTimeAsync(180_000);
  expect([...classes]).toEqual([]);
});
