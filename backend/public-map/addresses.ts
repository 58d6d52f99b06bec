/*
 * Turns a position into an address by asking a Nominatim server, and keeps the answers by rounded
 * position, so that points close together share one question.
 */
import type { LatLng } from '../../lib/geo.ts';
import type { Address } from '../streets.ts';
import { houseText, inOneLine } from './address-text.ts';
import { type Ask, nobodyKnows } from './ask.ts';
import type { KeptAnswers } from './kept-answers.ts';

interface Reversed {
  error?: unknown;
  lat: string;
  lon: string;
  category?: string;
  name?: string;
  address?: Partial<Record<string, string>>;
}

/**
 * 30 days, or 2,592,000,000 ms.
 */
const LASTS_MS = 30 * 24 * 3_600_000;
/**
 * The order decides: with both `city` and `suburb` in an answer, the city is the town.
 */
const TOWNS = ['city', 'town', 'village', 'municipality', 'hamlet', 'suburb', 'county'];
const STREETS = ['road', 'pedestrian', 'footway', 'path', 'square'];
/** Of what has a name of its own, these are no places. */
const NO_PLACES = ['highway', 'place', 'boundary', 'building'];

/** Addresses from a Nominatim server. */
export function addressFinder(nominatim: string, ask: Ask, kept: KeptAnswers) {
  const stored = kept<Address | null>('addresses', LASTS_MS);
  return ({ lat, lng }: LatLng): Promise<Address | null> => {
    // Within ten metres the address is the same.
    const [roughLat, roughLng] = [lat.toFixed(4), lng.toFixed(4)];
    // 48.20849, 16.37208 is kept under `48.2085,16.3721`, and the server is asked for just that
    // point, so the answer fits whoever shares the key.
    return stored.getOr(`${roughLat},${roughLng}`, async () => {
      const { status, json } = await ask(`${nominatim}/reverse?format=jsonv2&zoom=18&addressdetails=1&lat=${roughLat}&lon=${roughLng}`);
      // Thrown rather than answered with null, which means that there is no address at this place.
      if (status !== 200) throw nobodyKnows(`status ${status}`);
      return addressFrom(json as Reversed);
    });
  };
}

function addressFrom({ error, lat, lon, category = '', name, address = {} }: Reversed): Address | null {
  if (error) return null;
  const first = (keys: string[]) => keys.map((key) => address[key]).find(Boolean) ?? '';
  const [street, town] = [first(STREETS), first(TOWNS)];
  // `Lange Gasse`, `5` and `Wien` give `Lange Gasse 5, Wien`; a missing part leaves no comma
  // behind.
  const text = inOneLine(houseText(street, address['house_number']), town);
  if (!text) return null;
  // Without a name this is falsy, and spreading it below adds no `place`.
  const isPlace = name && !NO_PLACES.includes(category);
  return { text, street, town, at: { lat: Number(lat), lng: Number(lon) }, ...(isPlace && { place: { class: category, name } }) };
}
