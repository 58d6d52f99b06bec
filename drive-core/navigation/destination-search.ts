import { outside } from '../../browser/page/addresses.ts';
import { askJson } from '../../browser/requests.ts';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { bareWords } from '../../lib/bare-words.ts';
import type { DriveDestination } from '../state/route.ts';

/** Degrees around the driver: first the town, then the region, then everywhere, from there on. */
const REGION = 2.5;
const REACHES = [0.65, REGION, Infinity];
const ANSWERED_MS = 20_000;

interface FoundPlace {
  lat: string;
  lon: string;
  display_name: string;
  type?: string;
}

function addressOf(query: string, at: LatLng, reach: number): string {
  const asked = new URLSearchParams({ format: 'json', limit: '8', addressdetails: '1', q: query });
  const beside = Math.min(reach, REGION);
  asked.set('viewbox', [at.lng - beside, at.lat + beside, at.lng + beside, at.lat - beside].join(','));
  if (reach === beside) asked.set('bounded', '1');
  return `${outside.geocoder}/search?${asked}`;
}

const TOWNS = ['city', 'town', 'village', 'hamlet', 'suburb', 'administrative'];

/**
 * Some services also find what only begins alike: whoever types "Harsdorf" doesn't mean a "Harsdorfer Straße" that is nearer,
 * nor its sports club, which is called after it.
 */
export function namedSo<T extends { name: string; type?: string }>(places: T[], query: string): T[] {
  const typed = bareWords(query);
  const ownWords = ({ name }: T) => bareWords(name.split(',')[0]!);
  const called = places.filter((place) => typed.every((word) => ownWords(place).includes(word)));
  const towns = called.filter((place) => TOWNS.includes(place.type ?? '') && ownWords(place).length === typed.length);
  return [towns, called].find((those) => those.length) ?? places;
}

/** The place of that name that is nearest to the driver; null when there is none. Rejects when the service doesn't answer. */
export async function findDestination(query: string, at: LatLng): Promise<DriveDestination | null> {
  for (const reach of REACHES) {
    const places = await askJson<FoundPlace[]>(addressOf(query, at, reach), { timeoutMs: ANSWERED_MS, mustSucceed: true });
    const found = places.map(({ lat, lon, display_name, type }) => ({ lat: Number(lat), lng: Number(lon), name: display_name, type }));
    const metres = (place: LatLng) => distanceBetween(at.lat, at.lng, place.lat, place.lng);
    const [nearest] = namedSo(found, query).sort((a, b) => metres(a) - metres(b));
    if (nearest) return { lat: nearest.lat, lng: nearest.lng, name: nearest.name };
  }
  return null;
}
