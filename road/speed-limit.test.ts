/*
 * Follows a speed limit from the raw reply to the spoken phrase. One half covers which numbers and
 * sources are accepted, the other how far ahead limits are looked up and how the distance to a
 * change is worded.
 */
import { expect, test } from 'vitest';
import { findLimit, isExactSource, validMph } from '../lib/speed-limit.ts';
import { distancePhrase, isChange, isHighSpeed, pairGuard, samplesFor } from './speed-change.ts';
import { readReply } from './speed-limit-sign.ts';

test.each([
  ['a posted limit', { speed_limit: 35, source: 'OSM_MAXSPEED ' }, 35],
  ['a limit of the road with a top-level source', { speed_limit: 120, source: 'osm_maxspeed', road: { speedLimitMph: 45 } }, 45],
  ['a guess beats no exact road source', { speed_limit: 40, source: 'traffic_flow', road: { speedLimitMph: 40, speedLimitSource: 'osm_maxspeed' } }, null],
  ['no limit', { road: 'Elm Street' }, null],
])('the sign takes %s', (_, reply, expected) => {
  // The fix is only passed along into the result, so null does here. A road given as a bare string
  // serves as its name and brings no limit.
  const road = readReply(reply, null);
  expect(road.speedLimitMph).toBe(expected);
  expect(road.exactSpeedAvailable).toBe(expected !== null);
});

// Both ends of the range, 5 and 100, are valid, and numeric text is accepted. A source must match
// as a whole, so the suffix `_2` disqualifies one, whereas a confirmed correction may carry a
// number.
test('limits and sources at their edges', () => {
  expect([4, 5, 100, 101, null, '', '35'].map(validMph)).toEqual([null, 5, 100, null, null, null, 35]);
  expect(['tomtom_speed_limit_section', 'tomtom_speed_limit_section_2', 'confirmed_correction_9', ''].map(isExactSource)).toEqual([
    true,
    false,
    true,
    false,
  ]);
});

test('a limit is found wherever a reply holds it, and only named km/h are converted', () => {
  // A zero doesn't end the search: the road's 45 is found behind it. A bare 100 is taken as mph,
  // but under a `kmh` key it becomes 100 / 1.609, rounded to 62.
  expect(findLimit({ ok: true, speed_limit: 0, road: { name: 'x', speedLimitMph: 45 } })).toBe(45);
  expect(findLimit({ speed_limit: 100 })).toBe(100);
  expect(findLimit({ kmh: { speedLimit: 100 } })).toBe(62);
  expect(findLimit({ road: null, speed_limit: 'none' })).toBeNull();
});

test.each([
  [60, 'Main St', [805, 402]],
  [44, 'I-93 North', [402, 250]],
  [44, 'Main St', [800, 300]],
  [25, 'Main St', [300, 150]],
])('at %d mph on %s the limit is looked up at %j m', (mph, name, samples) => {
  // The maneuver's words are searched along with the road's name, and "slight right" must not make
  // a highway of Main St.
  const step = { name, maneuver: { modifier: 'slight right' } };
  expect(samplesFor(mph, isHighSpeed(mph, step))).toEqual(samples);
});

test('distances are said as a driver would', () => {
  // 402 m is within an eighth of a quarter mile and gets that name; 250 m isn't and is said in
  // feet. 60 m is about 197 feet, below the 250 from which a number is said.
  expect([805, 402, 250, 150, 60, 1700, 3219].map(distancePhrase)).toEqual([
    'in half a mile',
    'in a quarter mile',
    'in 800 feet',
    'in 500 feet',
    'ahead',
    'in 1.1 miles',
    'in 2 miles',
  ]);
});

test('a pair of limits is announced once in three minutes, its reverse on its own', () => {
  const may = pairGuard();
  expect([may(45, 30, 0), may(45, 30, 179_999), may(30, 45, 1000), may(45, 30, 180_000)]).toEqual([true, false, true, true]);
  // On a ramp between two roads the limit ahead stays the same while the current one changes.
  expect([may(35, 30, 209_999), may(35, 30, 210_000)]).toEqual([false, true]);
  expect([isChange(45, 41), isChange(45, 40)]).toEqual([false, true]);
});
