/*
 * Checks that besideSame finds neighbours of the same type just inside its radius and none just
 * outside, also across the date line and far north, and that a look through 20,000 controls stays
 * quick.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { quickest } from '../../test/kit/quickest.ts';
import { controlsWithin } from '../public-map/roads.ts';
import { besideSame } from './beside.ts';

test.each([
  ['in a city', 48.86, 2.35],
  ['at the date line', -16.8, 180],
  ['in the far north', 78.2, 15.6],
])('what lies beside another of its type is found %s', (_, lat, lng) => {
  const { has } = besideSame(35, [{ type: 'crossing', lat, lng }]);
  // Bearings 0 and 180 can fall into a neighbouring row of latitude; 90 and 270 try the width in
  // longitude.
  const isFound = (metres: number, type = 'crossing') => [0, 45, 90, 180, 270].map((bearing) => has({ type, ...pointAt(lat, lng, bearing, metres) }));
  expect(new Set(isFound(34))).toEqual(new Set([true]));
  expect(new Set([...isFound(36), ...isFound(1, 'stop')])).toEqual(new Set([false]));
});

test('a look around a city with thousands of crossings keeps nobody waiting', () => {
  const crossings = Array.from({ length: 20_000 }, (_, number) => ({
    control: { number, type: 'crossing' as const, lat: 48.82 + (number % 200) / 2500, lng: 2.3 + Math.floor(number / 200) / 1000 },
  }));
  const look = () => controlsWithin(crossings, { lat: 48.86, lng: 2.35 }, 5000);
  expect(look().length).toBeGreaterThan(5000);
  expect(quickest(look, 500)).toBeLessThan(500);
});
