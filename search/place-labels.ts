import type { PlaceItem } from './place.ts';

const ICONS: Array<[RegExp, string]> = [
  [/restaurant|food|cafe/, '🍽️'],
  [/fuel|gas/, '⛽'],
  [/park/, '🌳'],
  [/bank/, '🏦'],
  [/pharmacy/, '💊'],
  [/supermarket|store|shop/, '🛒'],
];

/** Types that only say how a place was found. */
const UNTELLING = new Set(['place', 'result', 'yes', 'all', 'addresses', 'places', 'business']);

export function placeIcon(place: PlaceItem): string {
  const type = String(place.type ?? '').toLowerCase();
  return ICONS.find(([words]) => words.test(type))?.[1] ?? '📍';
}

/** "Fast food", or nothing when the place doesn't tell. */
export function kindText(place: PlaceItem): string {
  const words = String(place.type ?? '').replaceAll('_', ' ').trim();
  return UNTELLING.has(words.toLowerCase()) ? '' : words.charAt(0).toUpperCase() + words.slice(1);
}

export function distanceText({ distanceMiles }: PlaceItem): string {
  if (typeof distanceMiles !== 'number' || !Number.isFinite(distanceMiles)) return '';
  // Halves go up, which toFixed doesn't promise.
  return distanceMiles < 1 ? `${(Math.round(distanceMiles * 10) / 10).toFixed(1)} mi` : `${Math.round(distanceMiles)} mi`;
}
