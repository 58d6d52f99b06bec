/*
 * Checks how a position and a course are compared with a route line that runs 1 km north and then
 * 1 km east. The positions are set off from the line by known metres and bearings, so the expected
 * distances, angles and verdicts follow from the geometry.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../geo.ts';
import { astrayFrom, distanceToRouteMeters, isAgainst, isPastManeuver, keepsTo } from './reroute-distance.ts';

const corner = pointAt(48, 11, 0, 1000);
const end = pointAt(corner.lat, corner.lng, 90, 1000);
/**
 * The corner stands twice, so the line holds a segment without length or direction.
 */
const line: LngLat[] = [[11, 48], [corner.lng, corner.lat], [corner.lng, corner.lat], [end.lng, end.lat]];

test.each([
  ['beside a segment', pointAt(48.004, 11, 270, 60), 60],
  ['before the start', pointAt(48, 11, 180, 300), 300],
  ['far from everything', pointAt(corner.lat, corner.lng, 315, 50_000), 50_000],
])('%s', (_, { lat, lng }, metres) => {
  // The ratio may be off by half a percent: 0.3 m at 60 m, 250 m at 50 km.
  expect(distanceToRouteMeters(lat, lng, line) / metres).toBeCloseTo(1, 2);
  expect(distanceToRouteMeters(lat, lng, { coordinates: line })).toBe(distanceToRouteMeters(lat, lng, line));
});

test('no line is infinitely far, and so is a segment without an end', () => {
  for (const geometry of [null, [], line.slice(0, 1), { coordinates: undefined }, [line[0], null, line[3]] as LngLat[]]) {
    expect(distanceToRouteMeters(48, 11, geometry)).toBe(Number.POSITIVE_INFINITY);
  }
});

test('a line keeps to another while it takes the same roads', () => {
  const detour = pointAt(48.004, 11, 90, 60);
  expect(keepsTo(line.slice(1), line)).toBe(true);
  // The detour lies 60 m aside, beyond the 25 m within which two lines share a road.
  expect(keepsTo([line[0]!, [detour.lng, detour.lat], line[1]!], line)).toBe(false);
});

test('a driver beside the line is astray by the angle between the two', () => {
  const beside = pointAt(48.004, 11, 90, 30);
  expect(astrayFrom(beside.lat, beside.lng, 25, line)).toBeCloseTo(25, 0);
  expect(astrayFrom(beside.lat, beside.lng, 25, [])).toBe(0);
});

test('a driver goes against the line only where none of it goes their way', () => {
  const at = pointAt(48.004, 11, 90, 10);
  const thereAndBack: LngLat[] = [...line.slice(0, 2), [11.0001, 48]];
  const against = (course: number, way: LngLat[]) => isAgainst(at.lat, at.lng, course, way);
  // At course 185 the way north counts as 10 + 60 = 70 m away, which still beats the far eastward
  // part. With a way back south close by, that one is nearer and fits the course.
  expect([against(5, line), against(90, line), against(185, line), against(185, thereAndBack)]).toEqual([false, false, true, false]);
});

// An accuracy of 20 widens the 25 m around the turn to 40, so 35 m is still turning and 45 m is
// past. From 60 m the heading no longer matters.
test.each<[string, metres: number, heading: number | null, isPast: boolean | null, accuracy?: number]>([
  ['just beyond it may still be turning', 20, 0, false],
  ['drives on beyond it is past it', 30, 5, true],
  ['seems to be beyond it by a reading that is no better may still be turning', 35, 5, false, 20],
  ['drives on beyond it by such a reading is past it', 45, 5, true, 20],
  ['comes to it from there is not', 30, 180, false],
  ['stands there may be either', 30, null, null],
  ['is far away is past it', 60, 180, true],
])('who %s', (_, metres, heading, isPast, accuracy) => {
  expect(isPastManeuver({ ...pointAt(corner.lat, corner.lng, 0, metres), heading, accuracy }, metres, [corner.lng, corner.lat])).toBe(isPast);
});
