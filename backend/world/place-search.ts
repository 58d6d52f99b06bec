import type { LatLng } from '../../lib/geo.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { milesAway } from '../places/miles-away.ts';
import type { Place as Result } from '../streets.ts';
import { isTownName, STREET_KINDS, townName } from './names.ts';
import { bigEdges, streetEdges } from './network.ts';
import { houseOn, type Place, placesOf } from './places.ts';
import { type Cell, cellKey, cellsAround, HIGHWAY_EVERY, modulo, nearLng, toPlan } from './plan.ts';
import { isStreet } from './roads.ts';
import { townAt } from './towns.ts';

const MOST_RESULTS = 20;
const MOST_NEARBY = 40;
/** How far one looks, step by step, until enough is found. */
const REACH_M = [1800, 4000, 8000];
const ENOUGH = 12;
/** Far enough for one of each chain and kitchen, nearly always. */
const REACH_FOR_A_KIND_M = REACH_M.slice(1);
/** Pages join it with what they found a little earlier and cut off what is farther than the 40th, so there is room left. */
const MOST_OF_A_KIND = 30;

type Found = Omit<Place, 'words'> & { words?: string };

/** By name, address or kind. Whoever chooses from a list gets what is like it when nothing fits. */
export function placesCalled(query: string, at: LatLng, radius: number, isForChoice = false): Result[] {
  const found = searchPlaces(query, at, radius);
  return found.length || !isForChoice ? found : placesLike(query, at, radius);
}

export function placesAround(at: LatLng, radius: number, { kind, words = '' }: { kind?: string; words?: string }): Result[] {
  const isWanted = kind ? (place: Place) => place.kind === kind : matcher(words);
  const find = (cell: Cell) => placesOf(cell).filter(isWanted);
  return kind ? someOfEach(nearest(at, radius, find, Infinity, REACH_FOR_A_KIND_M)) : nearest(at, radius, find, MOST_NEARBY);
}

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[a-z0-9&]+/g) ?? [];

/** Words that tell what is wanted, whatever stands beside them. */
const TELLING = `atm bakery bank burger cafe charger clinic coffee food fuel gas grocery hospital hotel motel parking pharmacy
pizza restaurant school supermarket taco`.split(/\s+/);

const ARTICLES = ['the', 'a', 'an'];
/** What adds nothing to those: "coffee shop", "pizza place near me". */
const ADDED = [...ARTICLES, 'in', 'at', 'shop', 'shops', 'store', 'stores', 'place', 'places', 'near', 'me', 'nearby'];

/** Other short forms are how the word begins: "st", "ave". */
const SHORT_FORMS = new Map([['blvd', 'boulevard'], ['ct', 'court'], ['ln', 'lane'], ['rd', 'road']]);

const isSame = (typed: string, word: string) => typed === word || typed.replace(/ies$/, 'y').replace(/s$/, '') === word;
const isTelling = (typed: string) => TELLING.some((word) => isSame(typed, word));

/** Whoever types "burger" gets the list of all food, so there are some in it, however many others are nearer. */
function someOfEach(places: Result[]): Result[] {
  const some = TELLING.flatMap((word) => places.filter(matcher(word)).slice(0, 3));
  return [...new Set([...some, ...places])].slice(0, MOST_OF_A_KIND).sort((a, b) => a.distanceMiles - b.distanceMiles);
}

/** One letter is wrong, missing, too many, or has changed places with the next. */
function isMistyped(typed: string, word: string): boolean {
  // Nearly all words, and there are many.
  if (typed[0] !== word[0] || Math.abs(typed.length - word.length) > 1) return false;
  const at = [...typed].findIndex((letter, i) => letter !== word[i]);
  const goesOn = (inTyped: number, inWord: number) => word.slice(at + inWord) === typed.slice(at + inTyped);
  const isSwapped = typed[at] === word[at + 1] && typed[at + 1] === word[at];
  return typed.length > 3 && at > 0 && (goesOn(1, 1) || goesOn(0, 1) || goesOn(1, 0) || (isSwapped && goesOn(2, 2)));
}

/** Every word of the query must begin a word of the place. */
function matcher(query: string, isForgiving = false): (place: { name: string; words?: string }) => boolean {
  const words = wordsOf(query).map((word) => SHORT_FORMS.get(word) ?? word);
  const idle = words.some(isTelling) ? ADDED : ARTICLES;
  const named = words.filter((word) => !idle.includes(word));
  const wanted = named.length ? named : words;
  return ({ name, words = '' }) => {
    const own = wordsOf(`${name} ${words}`);
    return wanted.every((word) => own.some((one) => one.startsWith(word) || isSame(word, one) || (isForgiving && isMistyped(word, one))));
  };
}

/** Farther from its middle no town goes. */
const TOWN_REACH_M = 8000;
/** Who names a town may be far away from it, on the way home. */
const FARTHEST_TOWN_M = 160_000;

/** "73 Magnolia Lane, Marlport" and "gas in Marlport" mean that town, whatever state or code follows. */
function splitAtTown(query: string): { what: string; town: string } | null {
  const words = wordsOf(query);
  const at = words.findIndex((word, i) => isTownName(word) && words.slice(0, i).some((before) => !ADDED.includes(before)));
  return at < 0 ? null : { what: words.slice(0, at).join(' '), town: words[at]! };
}

/** Of many names there is more than one; who means a farther one has to say more. */
const MOST_TOWNS = 2;

function searchPlaces(query: string, at: LatLng, radius: number, isForgiving = false): Result[] {
  const asked = splitAtTown(query);
  if (!asked) return searchAround(query, at, radius, isForgiving);
  const towns = townsAround(at, FARTHEST_TOWN_M).filter(({ name }) => name.toLowerCase() === asked.town);
  const nearestTowns = towns.map((one) => withDistance(one, at)).sort((a, b) => a.distanceMiles - b.distanceMiles);
  for (const town of nearestTowns.slice(0, MOST_TOWNS)) {
    const found = searchAround(asked.what, town, TOWN_REACH_M, isForgiving, town.name);
    if (found.length) return found.map((place) => withDistance(place, at)).sort(bestFirst(asked.what));
  }
  return [];
}

/** In one town alone, if it is named. */
function searchAround(query: string, at: LatLng, radius: number, isForgiving: boolean, town?: string): Result[] {
  const look = (find: (cell: Cell) => Found[]) => nearest(at, radius, (cell) => (!town || townName(cell) === town ? find(cell) : []), MOST_RESULTS);
  const [, house, street] = /^(\d{1,5})\s+(.+)$/.exec(query) ?? [];
  if (house && street) {
    const onStreet = matcher(street.split(',')[0]!, isForgiving);
    const houses = look((cell) => housesOn(cell, onStreet, Number(house)));
    // No such number: the street itself still brings the driver near.
    return houses.length ? houses : look((cell) => streetsOf(cell, onStreet));
  }
  // Signs alone, such as a picture of a car, name no place.
  if (!wordsOf(query).length) return [];
  const matches = matcher(query, isForgiving);
  const found = look((cell) => [...streetsOf(cell, matches), ...placesOf(cell).filter(matches)]);
  const towns = town ? [] : townsCalled(query, at, radius, isForgiving);
  return [...found, ...towns.map((one) => withDistance(one, at))].sort(bestFirst(query)).slice(0, MOST_RESULTS);
}

/** Unless one is near, a town is known far away, too, by its whole name. */
function townsCalled(query: string, at: LatLng, radius: number, isForgiving: boolean): Found[] {
  const matches = matcher(query, isForgiving);
  const near = townsAround(at, radius).filter(matches);
  const isWhole = isForgiving || wordsOf(query).some(isTownName);
  return near.length || !isWhole ? near : townsAround(at, FARTHEST_TOWN_M).filter(matches);
}

function bestFirst(query: string): (a: Result, b: Result) => number {
  const asked = wordsOf(query);
  const isTyped = (kind: string) => wordsOf(kind).every((one) => asked.some((word) => isSame(word, one)));
  const isCalledSo = (name: string) => name.toLowerCase().startsWith(query.toLowerCase());
  const isOfKind = ({ kind, type }: Result) => isTyped(kind) || isTyped(type);
  // Whoever types more than a kind of place, as in "Linden Food", may be on the way to a name.
  const isName = asked.some((word) => !isTelling(word) && !ADDED.includes(word));
  // Schools come before the School Street, and that before what is only near.
  const rank = (one: Result) => (isName && isCalledSo(one.name) ? 0 : isOfKind(one) ? 1 : isCalledSo(one.name) ? 2 : 3);
  return (a, b) => rank(a) - rank(b) || a.distanceMiles - b.distanceMiles;
}

const STREETS = STREET_KINDS.map((kind) => kind.toLowerCase());

/**
 * When nothing fits all of a query: what it would fit but for a letter, or places of the kind that it names, as in
 * "burger king". A street that isn't there is no such place.
 */
function placesLike(query: string, at: LatLng, radius: number): Result[] {
  const meant = searchPlaces(query, at, radius, true);
  if (meant.length) return meant;
  const words = wordsOf(query);
  const telling = words.filter(isTelling).join(' ');
  return telling && !words.some((word) => STREETS.includes(word)) ? searchPlaces(telling, at, radius) : [];
}

/** The nearest finds of ever more cells, until there are enough. */
function nearest(at: LatLng, radius: number, find: (cell: Cell) => Found[], most: number, reaches = REACH_M): Result[] {
  const { u, v } = toPlan(at.lat, at.lng);
  const seen = new Set<number>();
  const found = new Map<string, Result>();
  for (const reach of reaches) {
    for (const cell of cellsAround(u, v, Math.min(reach, radius))) {
      if (seen.has(cellKey(cell))) continue;
      seen.add(cellKey(cell));
      for (const one of find(cell)) {
        const result = withDistance(one, at);
        const known = found.get(one.id);
        if (!known || result.distanceMiles < known.distanceMiles) found.set(one.id, result);
      }
    }
    if (found.size >= ENOUGH || reach >= radius) break;
  }
  const farthest = radius / METRES_PER_MILE;
  return [...found.values()]
    .filter(({ distanceMiles }) => distanceMiles <= farthest)
    .sort((a, b) => a.distanceMiles - b.distanceMiles)
    .slice(0, most);
}

function withDistance(found: Found, at: LatLng): Result {
  const { id, lat, lng, name, address, kind, type, hours } = found;
  return { id, lat, lng, name, address, kind, class: found.class, type, hours, distanceMiles: milesAway(at, found) };
}

const edgesIn = (cell: Cell) => [...bigEdges(cell), ...streetEdges(cell)].filter(({ road }) => isStreet(road));

function streetsOf(cell: Cell, matches: (road: { name: string }) => boolean): Found[] {
  return edgesIn(cell)
    .filter(({ road }) => matches(road))
    .map(({ road, points }) => {
      const [lng, lat] = points[0]!;
      return onStreet(cell, road.name, { lat, lng: nearLng(lng, 0) }, 'street');
    });
}

function housesOn(cell: Cell, matches: (road: { name: string }) => boolean, number: number): Found[] {
  return edgesIn(cell).flatMap((edge) => {
    const at = matches(edge.road) ? houseOn(edge, number) : null;
    return at ? [onStreet(cell, `${number} ${edge.road.name}`, at, 'house')] : [];
  });
}

function onStreet(cell: Cell, name: string, at: LatLng, type: 'street' | 'house'): Found {
  const town = townName(cell);
  // One result for each street of a town, at its nearest point.
  return { id: `${name}, ${town}`, lat: at.lat, lng: at.lng, name, address: town, kind: 'address', class: 'place', type };
}

function townsAround(at: LatLng, radius: number): Found[] {
  const { u, v } = toPlan(at.lat, at.lng);
  return cellsAround(u, v, radius)
    .filter(({ column, row, span }) => modulo(row, HIGHWAY_EVERY) === 0 && (column / span) % HIGHWAY_EVERY === 0)
    .map(({ column, row }) => {
      const { name, centre, at } = townAt(column, row);
      return { id: `town ${cellKey(centre)}`, name, address: 'Town', lat: at[1], lng: nearLng(at[0], 0), kind: 'town', class: 'place', type: 'town' };
    });
}
