/*
 * Finds places of a wanted kind around a point, from map elements that are fetched square by
 * square and kept. A search goes through the reaches of the kind's layer until it has enough;
 * where the last one held none of the kind at all, that kind alone is asked for farther out. Both
 * ways read the elements with `readPlaces` and choose with `nearest`, which adds the distance.
 * `Found` has none, because it depends on who asks, while kept answers are shared.
 */
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { milesAway } from '../places/miles-away.ts';
import type { Place } from '../streets.ts';
import { houseText, inOneLine } from './address-text.ts';
import { type Ask, nobodyKnows } from './ask.ts';
import type { KeptAnswers } from './kept-answers.ts';
import { askMap, type Element, mapSquares } from './map-squares.ts';
import { kindOfTags, type Layer, LAYERS, type Meaning, PLACE_KINDS, type PlaceKind, SORTS } from './place-kinds.ts';
import { type Box, squaresAround } from './squares.ts';

type Found = Omit<Place, 'distanceMiles'> & { cuisine?: string };

const MOST_FOUND = 30;
/** Whoever types "burger" gets the list of all food first, so there are some in it, however many others are nearer. */
const OF_EACH_SORT = 3;

/** Where there is none nearby, its kind alone is asked for, farther and farther around. */
const FARTHER_M = [40_000, 120_000];
/** Parts of a degree: whoever drives on gets the same answer for some kilometres, so it reaches so much farther. */
const ROUGHLY = 10;
/**
 * Rounding shifts the middle by up to 0.05 degrees each way, about 5.6 km north and at most as
 * much east, so by less than 7.9 km together. A reach of 40,000 m is therefore asked for as
 * 48,000, which still covers the circle around whoever asks.
 */
const MOVES_ON_M = 8000;
const MOST_KEPT = 100;
const LASTS_MS = 30 * 24 * 3_600_000;
/**
 * `readPlaces` leaves out its eastern edge, so 181 lets in a place at exactly 180.
 */
const ANYWHERE: Box = { south: -90, west: -180, north: 90, east: 181 };
/**
 * The pattern is anchored, so that a value matches as a whole. A kind with a label may lack a
 * name, since `readPlaces` falls back on the label.
 */
const selectionOf = ({ key, values, label }: PlaceKind) => `nwr["${key}"~"^(${values.join('|')})$"]${label ? '' : '["name"]'}`;

/** Places by what they are: the map knows them all, and its search only names. `streetAt` is for those without an address. */
export function placesByKind(overpass: string, ask: Ask, kept: KeptAnswers, streetAt: (at: LatLng) => string) {
  const layers = Object.fromEntries(
    Object.keys(LAYERS).map((name) => {
      const kinds = PLACE_KINDS.filter(({ layer }) => layer === name);
      return [name, mapSquares<Found>(overpass, ask, kept, { name, selections: kinds.map(selectionOf), shape: 'center', read: readPlaces })];
    }),
  ) as Record<Layer, ReturnType<typeof mapSquares<Found>>>;

  const stored = kept<Found[]>('far places', LASTS_MS);
  function farAround(at: LatLng, reach: number, kind: PlaceKind): Promise<Found[]> {
    const middle = { lat: Math.round(at.lat * ROUGHLY) / ROUGHLY, lng: Math.round(at.lng * ROUGHLY) / ROUGHLY };
    return stored.getOr([kind.kind, reach, middle.lat, middle.lng].join(), async () => {
      const areas = [`around:${reach + MOVES_ON_M},${middle.lat},${middle.lng}`];
      const all = readPlaces(await askMap(overpass, ask, { selections: [selectionOf(kind)], shape: 'center', areas }), ANYWHERE);
      const metres = (place: Found) => distanceBetween(middle.lat, middle.lng, place.lat, place.lng);
      // Sorted and cut by distance from the rounded middle, not from the asker, because everyone
      // with the same key shares this answer.
      return all.filter((place) => place.kind === kind.kind).sort((a, b) => metres(a) - metres(b)).slice(0, MOST_KEPT);
    });
  }

  return async (at: LatLng, radiusM: number, { kind: meant, fits }: Meaning): Promise<Place[]> => {
    const { kind, layer } = meant;
    let found: Place[] = [];
    let isMissing = true;
    const isWanted = ({ name, type, cuisine }: Found) => !fits || fits.test(`${name} ${type} ${cuisine}`);
    const { reaches, enough } = LAYERS[layer];
    for (const reach of reaches) {
      const squares = layers[layer];
      const metres = Math.min(reach, radiusM);
      // Whoever has moved on a little still finds enough around them.
      const isKnown = squaresAround(at, metres / 2).every(squares.isKept);
      const near = squaresAround(at, metres);
      const all = isKnown ? squares.known(near) : await squares.all(near);
      const ofKind = all.filter((place) => place.kind === kind);
      // Judged before `fits` is applied: where there is other food but no burger, the farther
      // search doesn't start.
      isMissing = !ofKind.length;
      found = nearest(ofKind.filter(isWanted), at, radiusM);
      // An empty list would say that there is none, which nobody can tell while squares are still
      // missing.
      if (!found.length && !isKnown && !near.every(squares.isKept)) throw nobodyKnows('there may be some all the same');
      if (found.length >= enough || reach >= radiusM) break;
    }
    for (const reach of isMissing ? FARTHER_M : []) {
      if (found.length || reach > radiusM) break;
      found = nearest((await farAround(at, reach, meant)).filter(isWanted), at, radiusM);
    }
    return found.map((place) => (place.address ? place : { ...place, address: streetAt(place) }));
  };
}

function nearest(places: Found[], at: LatLng, radiusM: number): Place[] {
  const sorted = places.map((place) => ({ place, miles: milesAway(at, place) })).sort((a, b) => a.miles - b.miles);
  const within = sorted.filter(({ miles }) => miles * METRES_PER_MILE <= radiusM);
  const some = Object.values(SORTS).flatMap((sort) =>
    within.filter(({ place }) => place.kind === sort.kind && sort.fits.test(`${place.name} ${place.type} ${place.cuisine}`)).slice(0, OF_EACH_SORT),
  );
  // Those picked for their sort go in first, so the cut can't drop them: if just three burger
  // places are picked, at ranks 35 to 37, they stay and the 27 nearest fill up the 30. The set
  // removes doubles because both lists hold the same objects.
  const chosen = [...new Set([...some, ...within])].slice(0, MOST_FOUND).sort((a, b) => a.miles - b.miles);
  return chosen.map(({ place: { cuisine: _cuisine, ...place }, miles }) => ({ ...place, distanceMiles: miles }));
}

const KEYS = [...new Set(PLACE_KINDS.map(({ key }) => key))];

function readPlaces(elements: Element[], { south, west, north, east }: Box): Found[] {
  return elements.flatMap(({ type, id, lat, lon, center, tags = {} }) => {
    // An element without a position gets NaN, which fails each comparison below, so it is left
    // out.
    const at = { lat: center?.lat ?? lat ?? Number.NaN, lng: center?.lon ?? lon ?? Number.NaN };
    // South and west belong to the box, north and east don't: of two boxes that share an edge, one
    // takes a place on it.
    const isHere = at.lat >= south && at.lat < north && at.lng >= west && at.lng < east;
    const key = isHere && KEYS.find((one) => tags[one] && kindOfTags(one, tags[one]));
    const kind = key && kindOfTags(key, tags[key]!);
    const name = tags['name'] ?? tags['brand'] ?? tags['operator'] ?? (kind ? kind.label : undefined);
    if (!key || !kind || !name) return [];
    const address = inOneLine(houseText(tags['addr:street'] ?? tags['addr:place'] ?? '', tags['addr:housenumber']), tags['addr:city']);
    const found: Found = { id: `${type}/${id}`, ...at, name, address, kind: kind.kind, class: key, type: tags[key]! };
    const { opening_hours: hours, cuisine } = tags;
    return [{ ...found, ...(hours && { hours }), ...(cuisine && { cuisine }) }];
  });
}
