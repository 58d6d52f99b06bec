/*
 * Checks how far ahead of a fix the planned place lies.
 */
import { expect, test } from 'vitest';
import { distanceBetween } from '../../lib/geo.ts';
import { predictedPlace } from './route-motion.ts';

// 65 mph is about 29.06 m/s; times 0.5 s of age plus 1.15 s of lead, that makes 47.9 m.
test.each([
  [{ speed: 65, heading: 90, ts: 500 }, 47.9],
  [{ speed: 5, heading: 90 }, 0.3],
  [{ speed: 65, heading: null, ts: 500 }, 0],
  [{ speed: 100, heading: 90, ts: -60_000 }, 134.1],
])('%j is planned %d m ahead', (fix, metres) => {
  const here = { lat: 42, lng: -71 };
  const ahead = predictedPlace({ ...here, ...fix }, 1000);
  expect(distanceBetween(here.lat, here.lng, ahead.lat, ahead.lng)).toBeCloseTo(metres, 0);
});
