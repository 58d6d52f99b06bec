import { expect, test } from 'vitest';
import { wayAhead } from '../../lib/route/way-ahead.ts';
import { hazardAnswer } from './hazard-answer.ts';
import { metresLeft, reportsAhead } from './hazards-ahead.ts';

test('a driver hears of reports on their own way, the nearest first', () => {
  const report = (_id: string, distanceMeters?: number, headingDeg?: number, place = {}) => ({ _id, type: 'police', distanceMeters, headingDeg, ...place });
  const reports = [
    // Services that don't tell the place leave open where the road leads.
    report('far', 1500, 180),
    report('far and oncoming', 1500, 180, { lat: 42.0135, lng: -71 }),
    report('oncoming', 900, 180),
    report('near', 300, 30),
    report('known', 100),
    report('anywhere'),
  ];
  const isAhead = wayAhead({ lat: 42, lng: -71, heading: 0 });
  expect(reportsAhead(reports, isAhead, ({ _id }) => _id === 'known').map(({ _id }) => _id)).toEqual(['near', 'far', 'anywhere']);
});

test('a report that had to wait is as far as it is by now, and gone once the driver has passed it', () => {
  const [from, here] = [{ lat: 42, lng: -71 }, { lat: 42.0045, lng: -71 }];
  expect(metresLeft(900, from, here)).toBeCloseTo(400, -1);
  expect(metresLeft(400, from, here)).toBeNull();
  expect(metresLeft(undefined, from, here)).toBeNaN();
});

test.each([
  ['yes, report it', 'confirm'],
  ['Go ahead', 'confirm'],
  ["No, don't report it", 'dismiss'],
  ['never mind', 'dismiss'],
  ['what was that', null],
])('%j: %s', (heard, answer) => {
  expect(hazardAnswer(heard)).toBe(answer);
});
