import type { LatLng } from './geo.ts';

/** Both are dialled by locked phones, and by those without a contract. */
export type EmergencyNumber = '911' | '112';

type Box = [south: number, west: number, north: number, east: number];

const within = ({ lat, lng }: LatLng) => ([south, west, north, east]: Box) => lat >= south && lat <= north && lng >= west && lng <= east;

const WITH_911: Box[] = [
  [-56, -170, 84, -34.5], // the Americas, with Hawaii
  [51, -180, 72, -170], // Alaska's islands and, beyond the date line, the last of them
  [51, 172, 54, 180],
  [-15, -171.2, -14, -169], // American Samoa
  [13, 144, 21, 146.2], // Guam and the Marianas
  [7.5, 116.5, 21.3, 127], // the Philippines
  [4.4, 119.3, 7.5, 127],
];

/** Overseas parts of Europe among them. */
const WITH_112: Box[] = [
  [59, -58.5, 84, -10], // Greenland
  [75.8, -73.5, 81, -58.5],
  [46.7, -56.5, 47.2, -56.1], // Saint-Pierre and Miquelon
  [15.8, -61.9, 16.6, -60.9], // Guadeloupe
  [14.3, -61.3, 14.95, -60.7], // Martinique
  [2.1, -54.4, 5.9, -51.5], // French Guiana
  [-30, -168, -7, -134], // French Polynesia and its neighbours
];

/** The number that reaches help at a place. As long as nobody knows the place it is 911. */
export function emergencyNumberAt(place: LatLng | null | undefined): EmergencyNumber {
  if (!place) return '911';
  const isIn = within(place);
  return WITH_911.some(isIn) && !WITH_112.some(isIn) ? '911' : '112';
}
