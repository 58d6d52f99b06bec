/*
 * Plays waiting, driving off and returning against a fake clock, to show when a railway counts as
 * new again.
 */
import { expect, test, vi } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { railwayToAnnounce } from './railway-warnings.ts';

test('a driver hears of a railway once while they wait before it, and again when they come back', () => {
  vi.useFakeTimers({ now: 1e12 });
  const crossing = { id: 'x', type: 'level_crossing', lat: 42, lng: -71 };
  /** Looks every few seconds for some minutes, and counts what there is to say. */
  const heardIn = (minutes: number, metresBefore: number) => {
    const here = { ...pointAt(crossing.lat, crossing.lng, 180, metresBefore), heading: 0 };
    const near = metresBefore > 0 && metresBefore < 250 ? [crossing] : [];
    let heard = 0;
    for (let seconds = 0; seconds < minutes * 60; seconds += 3) {
      heard += railwayToAnnounce(near, [crossing], here) ? 1 : 0;
      vi.advanceTimersByTime(3000);
    }
    return heard;
  };
  // Looks during the eight minutes keep renewing the 90 seconds, so one warning is enough; three
  // minutes at 900 metres beyond let it lapse, and the return is heard.
  expect([heardIn(8, 200), heardIn(1, 100), heardIn(3, -900), heardIn(1, 200)]).toEqual([1, 0, 0, 1]);
});
