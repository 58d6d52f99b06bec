/*
 * Pins down which signs are called out, which stand on the driver's own way, how several sources
 * become one list, and from which zoom a sign is drawn. Signs are placed by metres and bearing
 * from one fixed point, so the numbers in a case can be read directly against the distance limits.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../../lib/geo.ts';
import { mergeRoadControls, roadControl, toRoadControl } from './control-records.ts';
import { isOwnSign } from './own-signs.ts';
import { shouldShow } from './sign-rules.ts';
import { signsToCall } from './sign-warnings.ts';

const here = { lat: 42.36, lng: -71.06 };
const at = (metres: number, bearing = 0, type = 'stop') => ({ type, ...pointAt(here.lat, here.lng, bearing, metres) });

test('a driver hears of the sign just ahead, and of no other', () => {
  // Heading is due north and no sign counts as called before, so silence comes from place, kind or
  // speed alone.
  const call = (control: ReturnType<typeof at>, speed = 20) => signsToCall([control], { ...here, speed }, 0, () => false).map(({ line }) => line);
  expect(call(at(60))).toEqual(['Stop sign ahead']);
  expect(call(at(60, 0, 'traffic_signals'))).toEqual(['Traffic light ahead']);
  // Each differs from the called sign at 60 m in one respect: too far, too near, 70 degrees off
  // the heading, or a kind that isn't called.
  for (const silent of [at(90), at(3), at(60, 70), at(60, 0, 'crossing')]) expect(call(silent)).toEqual([]);
  expect(call(at(60), 1)).toEqual([]);
});

/**
 * Route points put longitude first, unlike the signs, which carry named fields.
 */
const point = (metres: number): LngLat => {
  const { lat, lng } = pointAt(here.lat, here.lng, 0, metres);
  return [lng, lat];
};
/** North for 300 m and back again, over a junction at 100 m. */
const way = (driverAt = 0, intersections: object[] = [{ location: point(100), bearings: [0, 90, 180] }, { location: point(100), bearings: [0, 90, 180] }]) => ({
  points: [point(0), point(300), point(0)],
  steps: [{ intersections }],
  driverAt,
});

// At 109 m a stop sign is 9 m past the junction, within 2 to 25 m behind it, so it is for oncoming
// traffic; rails at 125 m lie 16 m on and win it back. At 140 m it is 40 m past, too far to belong
// to the junction. On the way back the sign lies at 600 - 109 = 491 m and the junction at 500 m,
// so it stands before it. The side street's sign is about 9 m off the line, over the 7 m allowed.
test.each([
  ['before the junction', at(91), way(), [], true],
  ['on it', at(101), way(), [], true],
  ['behind it', at(109), way(), [], false],
  ['a light behind it', at(109, 0, 'traffic_signals'), way(), [], true],
  ['behind it, but before the rails', at(109), way(), [at(125)], true],
  ['far behind it', at(140), way(), [], true],
  ['behind it on the way out, before it on the way back', at(109), way(450), [], true],
  ['on a road of whose junctions nothing is known', at(109), way(0, []), [], true],
  ['in a side street', at(100.4, 5.1), way(), [], false],
])('a sign %s', (_, sign, way, railways, isOwn) => {
  expect(isOwnSign(sign, way, railways)).toBe(isOwn);
});

test('signs of several sources are one list without doubles', () => {
  expect(toRoadControl({ ...at(0), type: 'railroad_crossing' })?.type).toBe('level_crossing');
  expect(toRoadControl({ ...at(0), type: 'speed_limit' })).toBeNull();
  // A node tagged as both kinds of crossing counts as the railway's, and `lon` becomes `lng`.
  expect(roadControl({ id: 1, lat: 1, lon: 2, tags: { highway: 'crossing', railway: 'crossing' } })).toMatchObject({ type: 'level_crossing', lng: 2 });
  expect(mergeRoadControls([at(0), at(10), at(10, 0, 'yield'), at(40)])).toHaveLength(3);
});

// The same zoom can hide a stop sign from someone looking at the map and show it to a driver.
test.each([
  ['stop', 15, false, false],
  ['stop', 15, true, true],
  ['crossing', 16, true, false],
  ['crossing', 17, true, true],
  ['school_zone', 3, false, true],
  ['level_crossing', 16.5, false, true],
])('%s at zoom %d, driving %s: %s', (type, zoom, isDriving, isShown) => {
  expect(shouldShow(type, zoom, isDriving)).toBe(isShown);
});
