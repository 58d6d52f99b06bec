/*
 * Checks that spellings of one hazard share a kind and that unknown names fall back to the general
 * one.
 */
import { expect, test } from 'vitest';
import { hazardLabel, kindOf, tellsOf } from './kinds.ts';

test.each([
  ['flood', 'flooding'],
  ['object_in_road', 'object'],
  ['object in road', 'object'],
  ['road_closed', 'closure'],
  ['lane_closed', 'lane_closure'],
  ['traffic_backup', 'traffic'],
  ['stalled_vehicle', 'disabled'],
  ['fire_smoke', 'fire'],
])('%s and %s are one hazard', (type, other) => {
  const at = { lat: 42, lng: -71 };
  // A thousandth of a degree of latitude is about 111 m, within SAME_HAZARD_M.
  expect(tellsOf({ type, ...at }, { type: other, ...at, lat: 42.001 })).toBe(true);
  expect(tellsOf({ type, ...at }, { type: 'police', ...at })).toBe(false);
});

// A plain object would find 'constructor' on its prototype; the Map behind kindOf doesn't.
test.each(['Wrong way. Make a U-turn', 'constructor', '', undefined])('what a report calls %j is a hazard to drivers', (type) => {
  expect([kindOf(type), hazardLabel(type)]).toEqual(['hazard', 'Hazard']);
});
