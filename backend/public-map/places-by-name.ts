import type { LatLng } from '../../lib/geo.ts';
import { bareWords } from '../../lib/bare-words.ts';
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
const MUCH_NEARER = 2;
/** In miles. Whoever drives in Nevada means the Paris in Texas. */
const FARTHEST_DRIVE = 3000;
const NEARBY = / (?:near(?:by| me| here)|around (?:me|here))$/;

/** Places by name or address, from a Photon server. `nearM` says what is near, not what may be found. */
export function placesByName(photon: string, ask: Ask, kept: KeptAnswers) {
  const stored = kept<Feature[]>('names', LASTS_MS);
  return async (words: string, at: LatLng, nearM: number): Promise<Place[]> => {
    const typed = words.trim().toLowerCase().replace(/^the /, '').replace(NEARBY, '').replace(/ (?:in|near) /g, ', ');
    const near = { lat: Math.round(at.lat * ROUGHLY) / ROUGHLY, lon: Math.round(at.lng * ROUGHLY) / ROUGHLY };
    const text = new URLSearchParams({
      q: typed,
      // As drivers name towns and sights to an app that speaks English.
      lang: 'en',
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
    const isNear = ({ distanceMiles }: Place) => distanceMiles * METRES_PER_MILE <= nearM;
    const isDriven = ({ distanceMiles }: Place) => distanceMiles < FARTHEST_DRIVE;
    const found = features.map((feature) => ({ place: placeFrom(feature, at), told: bareWords(Object.values(feature.properties).join(' ')) }));
    const named = found.filter(({ place, told }) => isNamed(place, told, bareWords(typed), isNear(place)));
    const ranked = [...new Set([...named, ...found])].map(({ place }) => place);
    return firstThose(withoutStray(nearestOfEach(ranked), isNear), isDriven);
  };
}

const firstThose = <T>(all: T[], isFirst: (one: T) => boolean): T[] => [...all.filter(isFirst), ...all.filter((one) => !isFirst(one))];

/**
 * Whether a place is called what was typed, and not only after it, like a "Hotel Berlin". What is far away has to be a town,
 * or in one that was typed, too.
 */
function isNamed({ name, kind }: Place, told: string[], typed: string[], isNear: boolean): boolean {
  const own = bareWords(name);
  if (kind !== 'town') return own.length < typed.length + Number(isNear) && own.every((word, i) => word === typed[i]);
  // Words that are nowhere in the answer belong to its name in another language, or are misspelt. Often only its beginning is said.
  return typed.slice(0, own.length).every((word, i) => word === own[i] || !told.some((one) => one.startsWith(word)));
}

/** Far places are meant when nothing nearer is. A city is known far away: only a town that is much nearer can be meant instead. */
function withoutStray(places: Place[], isNear: (place: Place) => boolean): Place[] {
  const kept: Place[] = [];
  for (const place of places) {
    const isCity = CITIES.includes(place.type);
    const reach = place.distanceMiles / (isCity ? MUCH_NEARER : 1);
    const isOtherMeant = kept.some(({ kind, distanceMiles }) => distanceMiles < reach && (!isCity || kind === 'town'));
    if (isNear(place) || !isOtherMeant) kept.push(place);
  }
  return kept;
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

const CITIES = ['city', 'town'];
const SETTLEMENTS = [...CITIES, 'village', 'hamlet', 'suburb'];
const isSettlement = ({ osm_key, osm_value }: Feature['properties']) => osm_key === 'place' && SETTLEMENTS.includes(osm_value);

function placeFrom({ geometry: { coordinates }, properties }: Feature, at: LatLng): Place {
  const { osm_type, osm_id, osm_key, osm_value, street = '', housenumber, district, city, county, state, country } = properties;
  const house = houseText(street, housenumber);
  const isStreet = osm_key === 'highway';
  const isHouse = !isStreet && !properties.name && Boolean(house);
  const isTown = isSettlement(properties);
  const town = city ?? district ?? county;
  const place = { lat: coordinates[1], lng: coordinates[0] };
  const name = properties.name ?? (house || town || '');
  const sort = isTown
    ? { kind: 'town', class: 'place', type: osm_value }
    : isStreet || isHouse
      ? { kind: 'address', class: 'place', type: isStreet ? 'street' : 'house' }
      : { kind: kindOfTags(osm_key, osm_value)?.kind ?? osm_value, class: osm_key, type: osm_value };
  const address = isTown ? inOneLine(county, (state !== name && state) || country) : isStreet || isHouse ? inOneLine(district, town) : inOneLine(house, town);
  return { id: `${osm_type}${osm_id}`, ...place, name, address, ...sort, distanceMiles: milesAway(at, place) };
}
