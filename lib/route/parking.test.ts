/*
 * Plays made-up positions and times through the rules for when a drive has ended, on roads that
 * lead to one fixed destination. Readings first go through drivenBy, which keeps the last place
 * under way, or that place is written out by hand; hasParked and isOver then judge by it, the time
 * and the line.
 */
import { expect, test } from 'vitest';
import { type LatLng, pointAt } from '../geo.ts';
import { drivenBy, hasParked, isOver } from './parking.ts';
import { prepareLine } from './route-line.ts';

const THERE = { lat: 42, lng: -71 };
const HOUR = 3_600_000;
const line = (...points: LatLng[]) => prepareLine(points.map(({ lat, lng }) => [lng, lat]));

test.each([
  ['parked round the corner, and back in the evening', { metres: 200, mph: 8, pausedMs: 9 * HOUR }, true],
  ['went into the shop before which they parked', { metres: 70, mph: 8, pausedMs: HOUR / 8 }, true],
  ['waits at a long red light', { metres: 200, mph: 8, pausedMs: HOUR / 10 }, false],
  ['had a long rest on the way', { metres: 5000, mph: 8, pausedMs: 9 * HOUR }, false],
  ['has yet to set out for next door', { metres: 200, mph: 0, pausedMs: 9 * HOUR }, false],
])('a driver who %s', (_, { metres, mph, pausedMs }, isThere) => {
  // The clock starts at 0, so pausedMs is also the time of asking. At 200 m the wait has to exceed
  // 400 seconds: the red light's 360 fall short. At 0 mph with nothing before, drivenBy gives
  // null, and nobody has parked.
  const reading = { ...pointAt(THERE.lat, THERE.lng, 90, metres), speed: mph, heading: null, accuracy: 5, ts: 0 };
  expect(hasParked(THERE, drivenBy(reading, null, 0), pausedMs, line(pointAt(THERE.lat, THERE.lng, 90, 6000), THERE))).toBe(isThere);
});

test.each([
  ['stands before a barrier or in a jam', 30, false],
  ['left the page open in the car', 90, true],
])('a driver who %s near the destination, with the page before them', (_, minutes, isThere) => {
  const way = line(pointAt(THERE.lat, THERE.lng, 90, 6000), THERE);
  const reading = { ...pointAt(THERE.lat, THERE.lng, 90, 100), speed: 8, heading: null, accuracy: 5, ts: 0 };
  // Standing still moves only watchedAt, so the page was seen a minute before the end while the
  // drive stopped at 0. That minute is too short for a phone put away; only the full hour since 0
  // decides.
  let last = drivenBy(reading, null, 0);
  // Some phones say nothing while they stand.
  for (let minute = 1; minute < minutes; minute += 1) last = drivenBy(minute % 2 ? null : { ...reading, speed: 0 }, last, minute * 60_000);
  expect(hasParked(THERE, last, minutes * 60_000, way)).toBe(isThere);
});

test('who refuels across the river from their destination goes on to it', () => {
  const [here, bridge, end] = [pointAt(THERE.lat, THERE.lng, 90, 300), pointAt(THERE.lat, THERE.lng, 0, 2000), THERE];
  // Both are 300 m from the destination, but from here over the bridge about 4 km of road are
  // left, more than the 1500 m allowed.
  expect(hasParked(THERE, { ...here, at: 0 }, HOUR, line(here, bridge, end))).toBe(false);
  expect(hasParked(THERE, { ...here, at: 0 }, HOUR, line(bridge, here, end))).toBe(true);
});

test.each([
  ['was cut off two days ago', { begun: 2, seen: 2 }, false],
  ['was cut off three weeks ago', { begun: 21, seen: 21 }, true],
  ['planned it before the phone was ever used on the road, and left it for weeks', { begun: 21, seen: 30 }, true],
  ['set out weeks ago and was still under way yesterday', { begun: 21, seen: 1 }, false],
  ['has just set out with a phone that lay in a drawer', { begun: 0, seen: 21 }, false],
  ['has a phone that was never seen anywhere', { begun: 21, seen: null }, false],
])('a driver on a stored way, or loop, who %s', (_, { begun, seen }, isEnded) => {
  const [now, DAY] = [1e12, 24 * HOUR];
  const halfWay = pointAt(THERE.lat, THERE.lng, 90, 3000);
  const way = line(pointAt(THERE.lat, THERE.lng, 90, 6000), THERE);
  // The later of begun and seen counts: 21 and 30 days ago make 21, over the limit of seven, while
  // 21 and 1 make 1.
  for (const via of [undefined, [{ ...halfWay, along: 3000 }]]) {
    const last = seen === null ? null : { ...halfWay, at: now - seen * DAY };
    expect(isOver({ startedAt: now - begun * DAY, via }, THERE, last, now, way)).toBe(isEnded);
  }
});
