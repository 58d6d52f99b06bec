/*
 * Feeds detector passes into hazardSightings through note, then checks what pick proposes for a
 * given speed, frequency and time. Each case builds its own hazardSightings, because the runs of
 * passes and the times of proposals live inside it.
 */
import { expect, test } from 'vitest';
import { hazardSightings } from './hazard-sightings.ts';

const box = (name: string, px: number) => ({ class: name, score: 0.9, bbox: [0, 0, px, px] as [number, number, number, number] });
const seen = (name: string) => [box(name, 1)];
const scene = (name: string, freq = 1) => [{ class: name, count: 1, freq }];

test.each([
  ['person', 1, 12, 'pedestrian'],
  ['person', 1, 8, undefined],
  ['dog', 1, 4, 'animal'],
  // Seen twice now, whatever the frames before showed: the car is past it in a moment.
  ['dog', 0.2, 30, 'animal'],
  ['person', 0.65, 30, undefined],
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
  // The empty pass in between broke the run, so the count stands at 1 again and not at 2.
  expect(pick(0)).toBeUndefined();
  sightings.note(seen('person'));
  // 9 minutes are 540,000 ms, short of the 600,000 that must lie between two proposals; 10 minutes
  // are exactly enough.
  expect([pick(0), pick(9), pick(10)]).toEqual(['pedestrian', undefined, 'pedestrian']);
});

test('an animal is looked at again at once, and asked about before people who stand behind it', () => {
  const sightings = hazardSightings();
  const street = [box('dog', 300), box('person', 40)];
  expect([sightings.note([box('person', 40)]), sightings.note(street), sightings.note(street)]).toEqual([null, 'look again', 'ask now']);
  const all = [...scene('person'), ...scene('dog', 0.5)];
  const types = [0, 60_000].map((now) => sightings.pick(all, 30, now)?.hazard.type);
  // A minute later the dog is still the nearest but was just proposed, and pick doesn't fall back
  // to the person behind it.
  expect(types).toEqual(['animal', undefined]);
});
