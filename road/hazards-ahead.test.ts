/*
 * Checks which hazard is told next, how confidence is read, and that a full warning can be cut to
 * its first statement.
 */
import { expect, test } from 'vitest';
import { byName } from '../lib/hazards/kinds.ts';
import { WARNED } from '../lib/hazards/table.ts';
import { wayLeft } from '../lib/route/way-ahead.ts';
import { announcementBuilder } from './hazard-announcement.ts';
import { briefly, confidencePercent, nextHazard } from './hazards-ahead.ts';

const hazard = (id: string, _distM: number, headingDeg?: number | null) => ({ id, _distM, headingDeg });

test('one hazard at a time: unspoken, near, and reported on the way ahead', () => {
  // The order of the list decides, not the distance: 'later' is nearer but comes after 'next'.
  // With a heading of 10, 81 is 71 degrees off and refused, while 80 is 70 off and accepted.
  const list = [hazard('far', 901), hazard('oncoming', 100, 81), hazard('said', 50), hazard('next', 900, 80), hazard('later', 10, null)];
  const heading = (degrees: number) => wayLeft({ lat: 42, lng: -71, heading: degrees });
  expect(nextHazard(list, heading(10), new Set(['said']))?.id).toBe('next');
  expect(nextHazard([hazard('across north', 10, 20)], heading(350), new Set())?.id).toBe('across north');
});

test('confidence comes as a fraction or a percentage', () => {
  // Null turns into 0, but undefined is no number and gets the default of 70.
  expect([0.9, 90, undefined, null].map(confidencePercent)).toEqual([90, 90, 70, 0]);
});

test('whatever the hazard, its warning can be told in a few words', () => {
  const build = announcementBuilder();
  for (const type of [...byName((key) => WARNED[key].warnings).keys(), 'anything']) {
    for (const hazardId of ['a', 'b', 'c']) {
      // The stop in "Dr." must not end the short form, and createdAt is 1 because 0 would count as
      // no time.
      const { spokenText } = build({ hazardId, type, confidence: 90, note: 'A driver says: Make a U-turn.', createdAt: 1 }, { userName: 'Dr. Ada' }, 0);
      expect(briefly(spokenText)).toMatch(/^Dr\. Ada, [^.]+\.$/);
    }
  }
});
