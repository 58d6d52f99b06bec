import type { LatLng } from '../../lib/geo.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import type { Records } from '../database.ts';
import { milesAway } from '../places/miles-away.ts';
import { soon } from '../soon.ts';
import type { Place, Streets } from '../streets.ts';
import { addressFinder } from './addresses.ts';
import { inTime, noteAsker, pace, serviceAsker } from './ask.ts';
import { keptAnswers } from './kept-answers.ts';
import { lookAhead } from './look-ahead.ts';
import { mapSquares } from './map-squares.ts';
import { styleFinder } from './map-style.ts';
import { kindDescribed, kindMeant, kindNamed } from './place-kinds.ts';
import { placesByKind } from './places-by-kind.ts';
import { placesByName } from './places-by-name.ts';
import { controlsWithin, nearestOf, type OnRoad, readRoads, ROAD_SELECTIONS } from './roads.ts';
import { routeAskers, waysInThreads } from './route-thread.ts';
import type { PublicServices } from './services.ts';
import { squareAt, squaresAround } from './squares.ts';

export { noteAsker };

/** What the community's services ask of their guests. */
const A_SECOND_MS = 1050;
/** Pages wait ten seconds for places, and twenty for a first route. */
const SOON_MS = 9000;
/** So that what is known by then still comes soon enough. */
const ANSWER_MS = 8000;
const ROUTE_MS = 18_000;
const MAP_DATA_MS = 30_000;
/** So far around its middle a town goes. */
const TOWN_M = 8000;
/** For what is nowhere near. */
const FARTHEST_M = 120_000;
const STOPS = ['fuel', 'food', 'grocery', 'hotels', 'hospital', 'parks'];
const MOST_NEARBY = 40;
/** Nobody drives farther beside a road that the map has. */
const BESIDE_ROAD_M = 100;

/** Streets as OpenStreetMap knows them, from the services that answer for it. What they say is kept in the records. */
export function realStreets(services: PublicServices, records: Records): Streets {
  const kept = keptAnswers(records);
  // Two at once are the most that the map data service takes, and the road under a driver waits for no restaurants.
  const roads = mapSquares<OnRoad>(services.overpass, serviceAsker(MAP_DATA_MS), kept, {
    name: 'roads',
    selections: ROAD_SELECTIONS,
    shape: 'geom',
    read: readRoads,
  });
  const ahead = lookAhead(roads);
  const roadNear = (at: LatLng, heading: number | null) => {
    const around = roads.known(squaresAround(at, BESIDE_ROAD_M));
    return nearestOf(around.flatMap((one) => ('road' in one ? [one.road] : [])), at, heading);
  };
  const byKind = placesByKind(services.overpass, serviceAsker(MAP_DATA_MS), kept, (at) => roadNear(at, null)?.name ?? '');
  const byName = placesByName(services.photon, serviceAsker(SOON_MS), kept);

  /** "Gas in Kulmbach" means that town. */
  async function inTown(words: string, at: LatLng, radiusM: number): Promise<Place[] | null> {
    const [, what = '', where = ''] = /^(.+?) (?:in|near) (.+)$/i.exec(words.trim()) ?? [];
    const meant = kindMeant(what) ?? kindDescribed(what);
    if (!meant || kindMeant(where)) return null;
    const places = await byName(where, at, radiusM);
    const town = places.find(({ kind }) => kind === 'town') ?? places[0];
    const found = town ? await byKind(town, TOWN_M, meant) : [];
    return found.map((place) => ({ ...place, distanceMiles: milesAway(at, place) }));
  }

  /** What drivers stop for most. */
  async function whateverIsNear(at: LatLng, radiusM: number): Promise<Place[]> {
    const asked = STOPS.map((kind) => byKind(at, radiusM, { kind: kindNamed(kind)! }));
    const found = await Promise.all(asked.map((places) => places.catch(() => [])));
    // What is known will do; only where that is nothing, somebody has to know that there is nothing.
    if (!found.flat().length) await Promise.all(asked);
    return found.flat().sort((a, b) => a.distanceMiles - b.distanceMiles).slice(0, MOST_NEARBY);
  }

  const isWithin = (radiusM: number) => (place: Place) => place.distanceMiles * METRES_PER_MILE <= radiusM;

  const called: Streets['placesCalled'] = async (words, at, { radiusM, isPrivate }) => {
    const meant = kindMeant(words);
    if (meant) return byKind(at, FARTHEST_M, meant);
    if (isPrivate) return [];
    const until = Date.now() + ANSWER_MS;
    const inThatTown = await inTown(words, at, radiusM);
    if (inThatTown) return inThatTown;
    const found = await byName(words, at, radiusM);
    const described = found.some(isWithin(radiusM)) ? null : kindDescribed(words);
    if (!described) return found;
    const fitting = byKind(at, FARTHEST_M, described);
    // What is known by then goes to who waits.
    const known = found.length ? await soon(fitting, until - Date.now()) : await fitting;
    return known?.length ? known : found;
  };

  const around: Streets['placesAround'] = async (at, radiusM, { kind, words = '' }) => {
    const meant = kind ? { kind: kindNamed(kind)! } : kindMeant(words);
    if (meant) return byKind(at, radiusM, meant);
    return words ? (await byName(words, at, radiusM)).filter(isWithin(radiusM)) : whateverIsNear(at, radiusM);
  };

  return {
    ways: waysInThreads(services.osrm, routeAskers(ROUTE_MS, pace(A_SECOND_MS)), ahead.remember),
    setOut: ahead.setOut,
    placesCalled: (words, at, wishes) => inTime(SOON_MS, called(words, at, wishes)),
    placesAround: (at, radiusM, wanted) => inTime(SOON_MS, around(at, radiusM, wanted)),
    addressAt: addressFinder(services.nominatim, serviceAsker(SOON_MS, pace(A_SECOND_MS)), kept),
    async roadAt(at, heading) {
      ahead.passing(at, heading);
      await roads.need(squareAt(at));
      return roadNear(at, heading);
    },
    async controlsAround(at, metres) {
      if (!roads.isNew(squareAt(at))) ahead.passing(at, null);
      await roads.need(squareAt(at));
      return controlsWithin(roads.known(squaresAround(at, metres)), at, metres);
    },
    // Nobody tells of them.
    workZonesAround: async () => [],
    mapStyle: styleFinder(services.map, serviceAsker(SOON_MS), kept),
  };
}
