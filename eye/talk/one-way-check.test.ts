/*
 * Feeds `checkOneWay` one fix after another beside a single one-way street and logs each spoken
 * line and toast, so that both the silences and the pause show.
 */
import { expect, test, vi } from 'vitest';
import { madeUp } from '../../test/kit/made-up-page.ts';
import { checkOneWay } from './one-way-check.ts';

test('driving against a one-way street is warned of once in half a minute, and never at walking pace', () => {
  vi.useFakeTimers({ now: 1e12 });
  const events: string[] = [];
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('KT2', madeUp({
    hudShowToast: (text: string) => void events.push(text),
    voiceSpeak: (line: string) => void events.push(`“${line}”`),
    trafficControls: [{ type: 'one_way', bearing: 180, lat: 42.0005, lng: -71 }],
  }));
  // The street lies 0.0005 degrees north, which is 55.5 m, within the 100 m limit. Heading 10
  // against bearing 180 differs by 170 degrees, above 120; heading 170 differs by 10.
  const fix = { lat: 42, lng: -71, speed: 20, heading: 10, accuracy: 5, ts: 0 };
  checkOneWay({ ...fix, speed: 4 });
  checkOneWay({ ...fix, heading: 170 });
  expect(events).toEqual([]);
  checkOneWay(fix);
  vi.advanceTimersByTime(29_000);
  checkOneWay(fix);
  expect(events).toEqual(['“Warning. You may be traveling the wrong way on a one-way street.”', '⚠️ WRONG WAY — One-way street']);
  vi.advanceTimersByTime(2000);
  checkOneWay(fix);
  expect(events).toHaveLength(4);
});
