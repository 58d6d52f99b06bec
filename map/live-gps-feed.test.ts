/*
 * Passes partial readings at a fixed place and time through `toLiveRecord` and checks how a
 * missing or unusable speed, heading or accuracy comes out.
 */
import { expect, test } from 'vitest';
import { toLiveRecord } from './live-gps-feed.ts';

const at = { latitude: 42, longitude: -71 };

test.each([
  ['1 m/s', { speed: 1 }, { speed: 2.2369362921, speedMph: 2.2369362921, speedMps: 1 }],
  ['no speed', { speed: null }, { speed: 0, speedMph: 0, speedMps: 0 }],
  ['an unusable speed', { speed: Number.NaN }, { speed: 0, speedMps: 0 }],
  ['a null heading, which counts as north', { heading: null }, { heading: 0, bearing: 0 }],
  ['no heading at all', {}, { heading: null, bearing: null }],
  ['no accuracy', { accuracy: null }, { accuracy: null }],
  ['a weak signal', { accuracy: 900 }, { accuracy: 900 }],
])('a reading with %s', (_, reading, expected) => {
  // `toMatchObject` ignores fields that a row leaves out, so each row names just what it is about.
  expect(toLiveRecord({ ...at, ...reading }, 7)).toMatchObject({ lat: 42, lng: -71, ts: 7, ...expected });
});
