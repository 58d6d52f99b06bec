/*
 * Simulates drives past hazards and checks which card is shown each second, then how answers by
 * voice are read. The drive feeds each result of approachesAt into the next call, because passing
 * a hazard is recognised from the distance left a step earlier.
 */
import { expect, test } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { wayLeft } from '../../lib/route/way-ahead.ts';
import { hazardAnswer, isNothing } from './hazard-answer.ts';
import { type Approach, approachesAt, nearest, type NearbyHazardReport } from './hazard-approach.ts';

const start = { lat: 42, lng: -71 };
const at = (metres: number) => pointAt(start.lat, start.lng, 0, metres);
/**
 * No distance is known before the first step, so a report can't count as passed until one step has
 * measured it.
 */
const approach = (_id: string, report: Partial<NearbyHazardReport>): Approach => ({
  report: { _id, type: 'police', ...report },
  hazard: { id: _id, type: 'police', isConfirmed: false },
  from: start,
  metres: null,
});

/** What the card shows second by second, for somebody who drives north at 15 m/s. */
function drive(approaches: Approach[], seconds: number, route?: LngLat[]): string[] {
  let now = approaches;
  return Array.from({ length: seconds }, (_, second) => {
    const here: LatLng = at(15 * second);
    const onRoute = route && { line: lineOf(route), along: 15 * second };
    now = approachesAt(now, here, wayLeft({ ...here, heading: 0 }, onRoute), 2000, second * 1000);
    const shown = nearest(now, 15);
    return shown ? `${shown.report._id}${shown.passedAt ? '?' : ''}` : '';
  });
}

test('the nearest hazard stays until the driver has passed it and had time to answer; the next one waits', () => {
  const shown = drive([approach('far', at(900)), approach('near', at(300))], 80);
  // At 15 m/s the driver reaches 300 m at second 20 and 900 m at second 60. A passed hazard is
  // kept for less than 15 s, so "near" has given way by 36 and "far" is gone by 76.
  expect([0, 19, 21, 34, 36, 59, 61, 74, 76].map((second) => shown[second])).toEqual(['near', 'near', 'near?', 'near?', 'far', 'far', 'far?', 'far?', '']);
  // Nor does the next one take its place for the moment in which it is passed.
  const line = [at(0), at(2000)].map(({ lat, lng }): LngLat => [lng, lat]);
  const onRoute = drive([approach('far', at(600)), approach('near', at(300))], 60, line);
  // Keeps just the seconds in which the card changes.
  expect(onRoute.filter((card, i) => card !== onRoute[i - 1])).toEqual(['near', 'near?', 'far', 'far?', '']);
  // Nobody is asked of one hazard while another is close.
  expect(drive([approach('first', at(300)), approach('second', at(400))], 25)[22]).toBe('second');
});

test('services that tell no place leave open where the road leads, until the driver is near', () => {
  const ahead = (report: Partial<NearbyHazardReport>) => drive([approach('it', report)], 1)[0];
  // Both reports face the other way, but that rules one out only below 1000 m.
  expect(ahead({ distanceMeters: 1500, headingDeg: 180 })).toBe('it');
  expect(ahead({ distanceMeters: 900, headingDeg: 180 })).toBe('');
  expect(ahead({})).toBe('it');
  expect(drive([approach('it', { distanceMeters: 300 })], 22).at(-1)).toBe('it?');
});

test.each([
  ['yes, report it', 'confirm'],
  ['Go ahead', 'confirm'],
  ["No, don't report it", 'dismiss'],
  ['never mind', 'dismiss'],
  ['what was that', null],
  ['I have to write a report tomorrow', null],
  ['report it', 'confirm'],
  ['dismiss', 'dismiss'],
])('%j: %s', (heard, answer) => {
  // The pattern for a yes spans the whole utterance, so "report" inside a longer sentence is no
  // answer.
  expect(hazardAnswer(heard)).toBe(answer);
});

test('"cancel that" names no hazard, "no lane markings" does', () => {
  // Each word has to belong to calling off; "no" followed by other words describes something.
  expect(['cancel that', 'Korvel, never mind', 'no lane markings', 'stop sign down'].map(isNothing)).toEqual([true, true, false, false]);
});
