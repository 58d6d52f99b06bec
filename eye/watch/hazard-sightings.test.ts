import { expect, test } from 'vitest';
import { hazardSightings } from './hazard-sightings.ts';

const seen = (name: string) => [{ class: name, score: 0.9, bbox: [0, 0, 1, 1] as [number, number, number, number] }];
const scene = (name: string, freq = 1) => [{ class: name, count: 1, freq }];

test.each([
  ['person', 1, 12, 'pedestrian'],
  ['person', 1, 8, undefined],
  ['dog', 1, 4, 'animal'],
  ['dog', 0.65, 30, undefined],
  ['bicycle', 1, 30, undefined],
])('a %s in %f of the frames at %i mph is proposed as %s', (name, freq, mph, type) => {
  const sightings = hazardSightings();
  for (let pass = 0; pass < 2; pass++) sightings.note(seen(name));
  expect(sightings.pick(scene(name, freq), mph, 0)?.hazard.type).toBe(type);
});

test('somebody seen once, or not long after the last proposal, is left in peace', () => {
  const sightings = hazardSightings();
  const pick = (minutes: number) => sightings.pick(scene('person'), 30, minutes * 60_000)?.hazard.type;
  sightings.note(seen('person'));
  sightings.note([]);
  sightings.note(seen('person'));
  expect(pick(0)).toBeUndefined();
  sightings.note(seen('person'));
  expect([pick(0), pick(9), pick(10)]).toEqual(['pedestrian', undefined, 'pedestrian']);
});
