import type { LatLng } from '../lib/geo.ts';

/** Places on earth where the invented streets could come apart: both hemispheres, the seams, and the far north. */
export const testPlaces: [name: string, at: LatLng][] = [
  ['a city in the west', { lat: 42.36, lng: -71.06 }],
  ['the antimeridian at the equator', { lat: 0.003, lng: 179.998 }],
  ['the southern hemisphere', { lat: -33.87, lng: 151.2 }],
  ['where columns get wider', { lat: 60.025, lng: 10 }],
  ['the far north', { lat: 74.9, lng: 25 }],
];
