/*
 * Checks where placePosition looks and what it rejects: center and geometry put longitude first, a
 * half-filled pair is passed over, and points near 0,0 or out of range give null.
 */
import { expect, test } from 'vitest';
import { placePosition } from './place-position.ts';

test.each([
  [{ lat: '48.85', lon: 2.35 }, { lat: 48.85, lng: 2.35 }],
  [{ lat: null, lng: null, center: [2.35, 48.85] }, { lat: 48.85, lng: 2.35 }],
  [{ geometry: { coordinates: [2.35, 48.85] } }, { lat: 48.85, lng: 2.35 }],
  [{ lat: 0, lng: 10 }, { lat: 0, lng: 10 }],
  [{ lat: 0.00005, lng: -0.00003 }, null],
  [{ lat: 90.0001, lng: 10 }, null],
  [{ lat: null, lng: 10 }, null],
])('the position of %j', (place, position) => {
  expect(placePosition(place)).toEqual(position);
});
