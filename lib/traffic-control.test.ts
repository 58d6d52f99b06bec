/*
 * Checks how traffic controls are cleaned and merged, and when rail crossings are warned of.
 * Places are laid out from one shared point by bearing and distance, so each case reads in metres
 * and degrees. The last test runs a whole drive, where the crossings near each position are
 * filtered against those announced before.
 */
import { expect, test } from 'vitest';
import { pointAt } from './geo.ts';
import { cleanControl, fromOverpass, isStraightAhead, mergeControls, railCrossingsNear, unannouncedRailways } from './traffic-control.ts';

const here = { lat: 42, lng: -71 };

test('records of any producer become the controls that the map shows', () => {
  expect(cleanControl({ type: 'Railroad_Crossing', latitude: '42', lon: -71 })).toMatchObject({ type: 'level_crossing', ...here });
  expect(cleanControl({ kind: 'stop_sign', ...here })?.type).toBe('stop');
  expect(cleanControl({ type: 'traffic_calming', ...here })).toBeNull();
  expect(cleanControl({ type: 'stop' })).toBeNull();
  expect(fromOverpass({ id: 7, lat: 42, lon: -71, tags: { railway: 'crossing' } })).toMatchObject({ id: 'osm_7', type: 'level_crossing' });
});

// The third record has no id, so its key is made of type and coordinates and it stays apart.
test('one control from two sources is shown once, as the first source has it', () => {
  const merged = mergeControls([
    { id: 'osm_7', type: 'stop', ...here, source: 'backend' },
    { id: 'osm_7', type: 'stop', ...here, source: 'overpass' },
    { type: 'crossing', ...here },
  ]);
  expect(merged.map((control) => control.source)).toEqual(['backend', undefined]);
});

// At 30 mph the reach is the floor of 260 m, at 50 mph it is 375 m. Behind the driver only 85 m
// count, and below 3 mph nothing does.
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

// The allowed offset is 25 m plus a tenth of the way ahead: 250 m at 10 degrees lies 43 m aside,
// within 49.6 m; at 30 degrees it lies 125 m aside, beyond 46.7 m.
test.each([
  [0, 250, true],
  [10, 250, true],
  [30, 250, false],
  [70, 75, false],
  [180, 50, false],
])('a crossing at %d degrees, %d m away, lies on the road straight ahead: %s', (bearing, metres, isAhead) => {
  expect(isStraightAhead({ ...here, heading: 0 }, pointAt(here.lat, here.lng, bearing, metres))).toBe(isAhead);
});

test('one railway with many streets across it is announced once, two of them twice', () => {
  /** A railway runs from west to east, with a crossing in each street. */
  const railway = (north: number, slant = 0.1) =>
    [-420, -280, -140, 0, 140, 280, 420].flatMap((east) =>
      // Two tracks, a little askew.
      [0, 12].map((track) => {
        const on = pointAt(here.lat, here.lng, 0, north + track + east * slant);
        return { type: 'level_crossing', ...pointAt(on.lat, on.lng, 90, east) };
      }),
    );
  // Drives north in steps of 40 m and adds at most one crossing per step to the announced list,
  // which every later step needs.
  const drive = (all: ReturnType<typeof railway>, known: { heading?: number } = { heading: 0 }, announced: typeof all = []) => {
    for (let metres = 0; metres < 1200; metres += 40) {
      const at = { ...pointAt(here.lat, here.lng, 0, metres), speedMph: 45, ...known };
      const [next] = unannouncedRailways(railCrossingsNear(all, at), announced, all, at);
      if (next) announced.push(next as (typeof all)[0]);
    }
    return announced.length;
  };
  expect(drive(railway(700))).toBe(1);
  expect(drive([...railway(700), ...railway(860)])).toBe(2);
  // Who has no heading has no line either.
  expect(drive([...railway(700), ...railway(860)], {})).toBe(1);
  // A driver who heard of a slanting railway in the next street, which it crosses sooner, turns into this one.
  const slanting = railway(700, 0.47);
  // Item 4 is the first track 140 m west, 66 m nearer than in the driver's street. That exceeds
  // the 60 m that part two railways, so the comparison must use the crossing on the driver's own
  // line.
  expect(drive(slanting, { heading: 0 }, slanting.slice(4, 5))).toBe(1);
  expect(drive([...slanting, ...railway(860, 0.47)], { heading: 0 }, slanting.slice(4, 5))).toBe(2);
});
