/*
 * Takes traffic controls from raw records to warnings: records are normalised, duplicates merged,
 * and rail crossings picked by distance and direction. Crossings are placed by bearing and metres
 * from `here`, so each case can be read as a position around the driver.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { cleanControl, fromOverpass, isSameRailway, mergeControls, railCrossingsNear } from './traffic-control.ts';

const here = { lat: 42, lng: -71 };

// Type names are lowercased before synonyms are looked up. A type without a badge, or a record
// without coordinates, gives null. OpenStreetMap's `railway=crossing` becomes a level crossing,
// unlike `highway=crossing`.
test('records of any producer become the controls that the map shows', () => {
  expect(cleanControl({ type: 'Railroad_Crossing', latitude: '42', lon: -71 })).toMatchObject({ type: 'level_crossing', ...here });
  expect(cleanControl({ kind: 'stop_sign', ...here })?.type).toBe('stop');
  expect(cleanControl({ type: 'traffic_calming', ...here })).toBeNull();
  expect(cleanControl({ type: 'stop' })).toBeNull();
  expect(fromOverpass({ id: 7, lat: 42, lon: -71, tags: { railway: 'crossing' } })).toMatchObject({ id: 'osm_7', type: 'level_crossing' });
});

// The third record has no id, so its key is built from type and place; it stays apart from the
// stop sign at the same point.
test('one control from two sources is shown once, as the first source has it', () => {
  const merged = mergeControls([
    { id: 'osm_7', type: 'stop', ...here, source: 'backend' },
    { id: 'osm_7', type: 'stop', ...here, source: 'overpass' },
    { type: 'crossing', ...here },
  ]);
  expect(merged.map((control) => control.source)).toEqual(['backend', undefined]);
});

// Reach is 7.5 m per mph, kept between 260 and 520: 260 at 30 mph, 375 at 50, so 300 m counts only
// at the latter. Up to 85 m direction doesn't matter; beyond that the crossing must lie within 80
// degrees of the heading. Below 3 mph nothing is warned of.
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
  // Crossings less than 300 m apart count as one railway.
  expect([10, 250, 350].map((metres) => isSameRailway(crossing(0), crossing(metres)))).toEqual([true, true, false]);
});
