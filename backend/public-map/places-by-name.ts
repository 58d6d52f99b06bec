import type { LatLng } from '../../lib/geo.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { milesAway } from '../places/miles-away.ts';
import type { Place } from '../streets.ts';
import { houseText, inOneLine } from './address-text.ts';
import { type Ask, nobodyKnows } from './ask.ts';
import type { KeptAnswers } from './kept-answers.ts';
import { kindOfTags } from './place-kinds.ts';

interface Feature {
  geometry: { coordinates: [lng: number, lat: number] };
  properties: {
    osm_type: string;
    osm_id: number;
    osm_key: string;
    osm_value: string;
    type?: string;
    name?: string;
    street?: string;
    housenumber?: string;
    district?: string;
    city?: string;
    county?: string;
    state?: string;
    country?: string;
  };
}

const MOST_FOUND = 20;
const LASTS_MS = 7 * 24 * 3_600_000;
/** Who asks again from the next street means the same places. */
const ROUGHLY = 50;

/** Places by name or address, from a Photon server. */
export function placesByName(photon: string, ask: Ask, kept: KeptAnswers) {
  const stored = kept<Feature[]>('names', LASTS_MS);
  return async (words: string, at: LatLng, radiusM: number): Promise<Place[]> => {
    const near = { lat: Math.round(at.lat * ROUGHLY) / ROUGHLY, lon: Math.round(at.lng * ROUGHLY) / ROUGHLY };
    const text = new URLSearchParams({
      q: words.trim().toLowerCase().replace(/^the /, ''),
      limit: String(MOST_FOUND),
      lat: String(near.lat),
      lon: String(near.lon),
    }).toString();
    const features = await stored.getOr(text, async () => {
      const { status, json } = await ask(`${photon}/api?${text}`);
      const found = (json as { features?: Feature[] }).features;
      if (status !== 200 || !found) throw nobodyKnows(`status ${status}`);
      return found;
    });
    const found = features.map((feature) => placeFrom(feature, at)).filter(({ distanceMiles }) => distanceMiles * METRES_PER_MILE <= radiusM);
    return nearestOfEach(found);
  };
}

/** Of a chain, or of a street that every town has, drivers mean the nearest; of two towns the better known. */
function nearestOfEach(places: Place[]): Place[] {
  const groupOf = ({ name, kind }: Place) => (kind === 'town' ? '' : name.toLowerCase());
  const ranks = new Map<string, number>();
  for (const [i, place] of places.entries()) if (!ranks.has(groupOf(place))) ranks.set(groupOf(place), i);
  const rank = (place: Place, i: number) => (groupOf(place) ? ranks.get(groupOf(place))! : i);
  return places
    .map((place, i) => ({ place, rank: rank(place, i) }))
    .sort((a, b) => a.rank - b.rank || a.place.distanceMiles - b.place.distanceMiles)
    .map(({ place }) => place);
}

const SETTLEMENTS = ['city', 'town', 'village', 'hamlet', 'suburb'];

function placeFrom({ geometry: { coordinates }, properties }: Feature, at: LatLng): Place {
  const { osm_type, osm_id, osm_key, osm_value, street = '', housenumber, district, city, county, state, country } = properties;
  const house = houseText(street, housenumber);
  const isStreet = osm_key === 'highway';
  const isHouse = !isStreet && !properties.name && Boolean(house);
  const isTown = osm_key === 'place' && SETTLEMENTS.includes(osm_value);
  const town = city ?? district ?? county;
  const place = { lat: coordinates[1], lng: coordinates[0] };
  const name = properties.name ?? (house || town || '');
  const sort = isTown
    ? { kind: 'town', class: 'place', type: osm_value }
    : isStreet || isHouse
      ? { kind: 'address', class: 'place', type: isStreet ? 'street' : 'house' }
      : { kind: kindOfTags(osm_key, osm_value)?.kind ?? osm_value, class: osm_key, type: osm_value };
  const address = isTown ? inOneLine(county, state ?? country) : isStreet || isHouse ? inOneLine(district, town) : inOneLine(house, town);
  return { id: `${osm_type}${osm_id}`, ...place, name, address, ...sort, distanceMiles: milesAway(at, place) };
}
