/*
 * Checks the distance to a crossing along a straight route and one that returns over itself, the
 * stages a crossing passes through, and the wording of its warning.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../lib/geo.ts';
import { prepareLine } from '../lib/route/route-line.ts';
import { metresAhead, nextStage } from './rail-crossings.ts';
import { railSentence } from './railway-warnings.ts';

const here = { lat: 42, lng: -71 };

test('only crossings on the route ahead count, measured along the route', () => {
  const end = pointAt(here.lat, here.lng, 0, 2000);
  const line = prepareLine([[here.lng, here.lat], [end.lng, end.lat]] as LngLat[]);
  const at = (metres: number, aside: number) => {
    const on = pointAt(here.lat, here.lng, 0, metres);
    return { type: 'railroad_crossing', ...pointAt(on.lat, on.lng, 90, aside) };
  };
  // A crossing may lie up to 35 metres aside, so 20 counts and 40 doesn't; the driver may stray up
  // to 120, so 130 is off the route.
  expect(metresAhead(line, here, at(150, 20))).toBeCloseTo(150, 0);
  expect(metresAhead(line, here, at(150, 40))).toBeNull();
  expect(metresAhead(line, at(0, 130), at(150, 0))).toBeNull();

  const thereAndBack = prepareLine([here, end, here].map(({ lat, lng }) => [lng, lat]) as LngLat[]);
  // The way back passes the 1000 mark again at 3000, with the crossing at 3200. The heading picks
  // the pass; 0 would be taken as unknown, hence 5.
  const measured = [5, 175].map((heading) => Math.round(metresAhead(thereAndBack, { ...at(1000, 0), heading }, at(800, 0))!));
  expect(measured).toEqual([-200, 200]);
});

test('a crossing is announced once and then forgotten', () => {
  // 199 announces, 205 doesn't undo it, -30 is not yet beyond -50, -60 clears, and 100 can't bring
  // it back.
  const stages = [250, 199, 205, 10, -30, -60, 100].reduce<string[]>(
    (seen, ahead) => [...seen, nextStage((seen.at(-1) ?? 'idle') as 'idle', ahead)],
    [],
  );
  expect(stages).toEqual(['idle', 'announced', 'announced', 'announced', 'announced', 'cleared', 'cleared']);
  expect(nextStage('idle', -20)).toBe('idle');
  expect([1, 2, 3].map((count) => railSentence(count, 'sam'))).toEqual([
    'Railroad crossing ahead on your route.',
    'Railroad crossing ahead on your route.',
    'Sam, Railroad crossing ahead on your route.',
  ]);
});
