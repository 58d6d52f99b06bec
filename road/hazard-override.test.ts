/*
 * Checks the two sources of an urgent override: listed hazards, judged by type, distance and
 * speed, and camera detections, judged by size, score and time since the last animal.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { overrideFor, sightedHazards } from './hazard-override.ts';

// Rows come in pairs around a limit: at 56 mph the radius is 800 m and takes in 700 m, at 55 mph
// it is only 500 m.
test.each([
  ['accident', 700, 56, true],
  ['accident', 700, 55, false],
  ['police', 260, 31, true],
  ['police', 260, 30, false],
  ['object in road', 100, 20, true],
  ['object_in_road', 100, 20, false],
  ['construction', 10, 60, false],
])('%s %d m away at %d mph takes over guidance: %s', (type, metres, mph, urgent) => {
  const at = pointAt(42, -71, 0, metres);
  const override = overrideFor({ type, ...at }, 42, -71, mph);
  expect(override?.label).toBe(urgent ? `Hazard ahead: ${type}` : undefined);
});

test('the camera warns of the nearest, of each animal anew once none was seen for 12 s, and of people as one', () => {
  const find = sightedHazards();
  const box = (name: string, px: number, score = 0.9) => ({ class: name, score, bbox: [0, 0, px, px] as [number, number, number, number] });
  const people = [box('person', 50), box('person', 30)];
  // Passes are 8 s apart. The cat comes 16 s after the dog and gets a new id; the last dog scores
  // 0.7, too little to count.
  const passes = [[box('dog', 300), ...people], people, [...people, box('cat', 90)], people, [box('dog', 90)], [box('dog', 90, 0.7), ...people]];
  const found = passes.map((seen, pass) => find(seen, pass * 8000));
  expect(found.map((one) => one?.type)).toEqual(['animal', 'pedestrian', 'animal', 'pedestrian', 'animal', 'pedestrian']);
  const ids = found.map((one) => one?.id);
  expect(ids[2]).not.toBe(ids[0]);
  expect([ids[1], ids[3]]).toEqual([undefined, undefined]);
  // Exactly 12 s after the dog of the fifth pass still counts as the same animal.
  expect(find([box('dog', 90)], 4 * 8000 + 12_000)?.id).toBe(ids[4]);
});
