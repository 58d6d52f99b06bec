/*
 * Builds drives from a small L-shaped road and checks them by plain geometry: speeds, gaps between
 * readings and the place reached. The cases share only that road, so they can run in any order.
 * Times count in whole seconds, one reading each.
 */
import { expect, test } from 'vitest';
import { distanceBetween, type LngLat, pointAt } from '../../lib/geo.ts';
import { driveAlong, during, goingStraightAfter, inTurn, standAt } from './track.ts';

const start = { lat: 42.36, lng: -71.06 };
/**
 * 500 m north, then 500 m east, so the bend is a right angle halfway along.
 */
const corner = pointAt(start.lat, start.lng, 0, 500);
const end = pointAt(corner.lat, corner.lng, 90, 500);
const line: LngLat[] = [start, corner, end].map(({ lat, lng }) => [lng, lat]);

test('a driver keeps to the limit, slows for the corner, waits where told and arrives at rest', () => {
  const track = driveAlong(line, { limit: (metres) => (metres < 300 ? 15 : 10), stops: [{ metres: 800, seconds: 12 }] });
  const apart = track.slice(1).map((reading, i) => distanceBetween(track[i]!.lat, track[i]!.lng, reading.lat, reading.lng));
  const speedAt = (place: { lat: number; lng: number }) =>
    track.reduce((near, one) =>
      distanceBetween(one.lat, one.lng, place.lat, place.lng) < distanceBetween(near.lat, near.lng, place.lat, place.lng) ? one : near,
    ).speed;

  expect(track.map(({ at }) => at)).toEqual(track.map((_, i) => i));
  // Readings are a second apart, so metres between neighbours are metres per second.
  expect(Math.max(...apart)).toBeLessThan(15.1);
  // A bend of 90 degrees allows 450 / 90 = 5 metres per second.
  expect(speedAt(corner)).toBeLessThan(7);
  expect(track.filter(({ speed }) => speed === 0).length).toBeGreaterThanOrEqual(12);
  expect(track.at(-1)).toMatchObject({ speed: 0, heading: null });
  expect(distanceBetween(track.at(-1)!.lat, track.at(-1)!.lng, end.lat, end.lng)).toBeLessThan(1);
});

test('tracks follow each other and keep their tunnels', () => {
  // Seconds 1 to 3 drop out but 4 keeps its time, so the second track begins at 5.
  const track = inTurn(during(standAt(start, 5), [1, 3], () => null), during(standAt(end, 2), [0, 1], { accuracy: 90 }));
  expect(track.map(({ at, accuracy }) => [at, accuracy])).toEqual([[0, 5], [4, 5], [5, 90], [6, 90]]);
});

test('a missed turn goes on in the direction of the road', () => {
  // The heading is taken a metre before the corner, hence still north: 500 + 200 = 700 m from the
  // start.
  const [lng, lat] = goingStraightAfter(line, 500, 200).at(-1)!;
  expect(distanceBetween(lat, lng, start.lat, start.lng)).toBeCloseTo(700, 0);
  expect(lng).toBeCloseTo(start.lng, 5);
});
