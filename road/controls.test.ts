/*
 * Checks how road controls are read, merged, found ahead and announced, and how distance is
 * counted. Positions are laid out from one point with pointAt, so the expected metres are known
 * beforehand. The tests of stages and distance feed each result into the next call, because these
 * functions keep no state themselves.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../lib/geo.ts';
import { prepareLine } from '../lib/route-line.ts';
import { countDistance, type Counting } from './distance-counter.ts';
import { metresAhead, nextStage, railSentence } from './rail-crossings.ts';
import { nextZoneStage, zoneSentence } from './work-zones.ts';
import { cleanControl, fromOverpass, isSameRailway, mergeControls, railCrossingsNear } from './traffic-control.ts';

const here = { lat: 42, lng: -71 };

test('records of any producer become the controls that the map shows', () => {
  // Text becomes a number, `lon` becomes `lng`, and the type is matched whatever its case.
  expect(cleanControl({ type: 'Railroad_Crossing', latitude: '42', lon: -71 })).toMatchObject({ type: 'level_crossing', ...here });
  expect(cleanControl({ kind: 'stop_sign', ...here })?.type).toBe('stop');
  // A kind that isn't shown, or a record without a position, gives null and not a half-filled
  // control.
  expect(cleanControl({ type: 'traffic_calming', ...here })).toBeNull();
  expect(cleanControl({ type: 'stop' })).toBeNull();
  expect(fromOverpass({ id: 7, lat: 42, lon: -71, tags: { railway: 'crossing' } })).toMatchObject({ id: 'osm_7', type: 'level_crossing' });
});

test('one control from two sources is shown once, as the first source has it', () => {
  const merged = mergeControls([
    { id: 'osm_7', type: 'stop', ...here, source: 'backend' },
    { id: 'osm_7', type: 'stop', ...here, source: 'overpass' },
    { type: 'crossing', ...here },
  ]);
  // The third control has no id and another type, so it stays although it lies at the same place.
  expect(merged.map((control) => control.source)).toEqual(['backend', undefined]);
});

// The heading is 0, so bearing 0 is straight ahead and 180 is behind. A crossing 70 m behind still
// warns, one at 200 m doesn't. 300 m ahead is too far at 30 mph but near enough at 50, and at 2
// mph not even 10 m warns.
test.each([
  [30, 70, 180, true],
  [30, 200, 180, false],
  [30, 300, 0, false],
  [50, 300, 0, true],
  [2, 10, 0, false],
])('at %d mph a rail crossing %d m away at %d degrees is warned of: %s', (speedMph, metres, bearing, warned) => {
  const crossing = { type: 'level_crossing', ...pointAt(here.lat, here.lng, bearing, metres) };
  expect(railCrossingsNear([crossing], { ...here, speedMph, heading: 0 })).toHaveLength(warned ? 1 : 0);
});

test('the tracks of a railway and its crossings in the next streets are one railway', () => {
  const crossing = (metres: number) => ({ type: 'level_crossing', ...pointAt(here.lat, here.lng, 0, metres) });
  // The limit for one railway therefore lies between 250 and 350 m.
  expect([10, 250, 350].map((metres) => isSameRailway(crossing(0), crossing(metres)))).toEqual([true, true, false]);
});

test('only crossings on the route ahead count, measured along the route', () => {
  const end = pointAt(here.lat, here.lng, 0, 2000);
  const line = prepareLine([[here.lng, here.lat], [end.lng, end.lat]] as LngLat[]);
  // A crossing so many metres north along the route, then moved aside to the east.
  const at = (metres: number, aside: number) => {
    const on = pointAt(here.lat, here.lng, 0, metres);
    return { type: 'railroad_crossing', ...pointAt(on.lat, on.lng, 90, aside) };
  };
  // 20 m beside the route still counts as on it, 40 m doesn't. In the last case the driver is 130
  // m off the route, so even a crossing on it gives null.
  expect(metresAhead(line, here, at(150, 20))).toBeCloseTo(150, 0);
  expect(metresAhead(line, here, at(150, 40))).toBeNull();
  expect(metresAhead(line, at(0, 130), at(150, 0))).toBeNull();
});

test('a crossing is announced once and then forgotten', () => {
  // The cast to 'idle' just satisfies the type; the value is the previous stage. 199 m announces,
  // and 205 m doesn't undo it. At 30 m past the crossing it is still announced, at 60 m past it is
  // cleared, and 100 m ahead doesn't announce it again.
  const stages = [250, 199, 205, 10, -30, -60, 100].reduce<string[]>(
    (seen, ahead) => [...seen, nextStage((seen.at(-1) ?? 'idle') as 'idle', ahead)],
    [],
  );
  expect(stages).toEqual(['idle', 'announced', 'announced', 'announced', 'announced', 'cleared', 'cleared']);
  // A crossing that is already behind when first seen is not announced.
  expect(nextStage('idle', -20)).toBe('idle');
  // The driver's name, capitalised, comes with the third sentence and not with the first two.
  expect([1, 2, 3].map((count) => railSentence(count, 'sam'))).toEqual([
    'Railroad crossing ahead on your route.',
    'Railroad crossing ahead on your route.',
    'Sam, Railroad crossing ahead on your route.',
  ]);
});

test('distance counts while driving, not for jumps, stops or jitter', () => {
  let counting: Counting = { anchor: null, lastMovingAt: null };
  let metres = 0;
  let movingMs = 0;
  const move = (north: number, speedMph: number, ts: number) => {
    const counted = countDistance(counting, { ...pointAt(here.lat, here.lng, 0, north), speedMph, ts });
    counting = counted.next;
    metres += counted.metres;
    movingMs += counted.movingMs;
    return Math.round(metres);
  };
  expect(move(0, 30, 0)).toBe(0);
  // 2 m is below the least step of 3 m, so the anchor stays at 0 and the next reading counts the
  // full 20 m.
  expect(move(2, 30, 1500)).toBe(0);
  expect(move(20, 30, 3000)).toBe(20);
  // A jump of 150 m in 1.5 s isn't counted and leaves the anchor; one of 500 m moves it.
  expect(move(170, 30, 4500)).toBe(20);
  expect(move(520, 30, 6000)).toBe(20);
  expect(move(540, 30, 7500)).toBe(40);
  expect(move(550, 0, 9000)).toBe(40);
  // Five intervals of 1500 ms: the first reading has none before it, and the last is at 0 mph.
  expect(movingMs).toBe(7500);
});

test('a work zone is announced once, close by', () => {
  // The zone is announced by 380 m, stays so at 590 and is cleared by 610; coming back to 100 m
  // changes nothing.
  const stages = [400, 380, 590, 610, 100].reduce<string[]>(
    (seen, metres) => [...seen, nextZoneStage((seen.at(-1) ?? 'idle') as 'idle', metres)],
    [],
  );
  expect(stages).toEqual(['idle', 'announced', 'announced', 'cleared', 'cleared']);
  const lanes = ['open', 'closed', 'closed', 'open'].map((status) => ({ status }));
  expect(zoneSentence({ lanes }, '')).toBe('Work zone ahead. 2 of 4 lanes reported closed. Use caution.');
  // slice(2) leaves one closed and one open lane, and a single closed lane is written as a word.
  expect(zoneSentence({ lanes: lanes.slice(2) }, 'sam')).toBe('Sam, Work zone ahead. One of 2 lanes reported closed. Use caution.');
});
