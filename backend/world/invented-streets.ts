/*
 * Answers street questions from the generated world by handing them to the world's own modules.
 * The road lookups share nearestRoad, whose edge carries the road, its bearing and the cell that
 * gives the town's name. Work zones are drawn by chance from the crossings that controlsAround
 * finds near a point.
 */
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { chance } from '../chance.ts';
import type { Address, RoadUnder, Streets, WorkZone } from '../streets.ts';
import { controlsAround } from './controls.ts';
import { mapStyle } from './map/style.ts';
import { expectTiles, tileOf } from './map/threads.ts';
import { townName } from './names.ts';
import { nearestRoad } from './network.ts';
import { placesAround, placesCalled } from './place-search.ts';
import { addressAt, type Place, placesOf } from './places.ts';
import { cellsAround, nearLng, toPlan } from './plan.ts';
import { isStreet, type RoadClass } from './roads.ts';
import { searchRoutes } from './routing/threads.ts';

/** Streets that exist everywhere on earth and need no internet. */
export const inventedStreets: Streets = {
  ways: searchRoutes,
  setOut() {},
  placesCalled: async (words, at, { radiusM, isForChoice }) => placesCalled(words, at, radiusM, isForChoice),
  placesAround: async (at, radiusM, wanted) => placesAround(at, radiusM, wanted),
  addressAt: async (at) => addressOf(at),
  roadAt: async (at, heading) => roadAt(at, heading),
  controlsAround: async (at, metres) => controlsAround(at, metres),
  workZonesAround: async (at, metres) => workZonesAround(at, metres),
  async mapStyle(light) {
    expectTiles();
    return mapStyle(light);
  },
  drawTile: tileOf,
};

/**
 * Kinds not listed keep their own name, and ramps get a suffix: 'minor' becomes 'residential', a
 * trunk ramp 'trunk_link'.
 */
const HIGHWAY_TAGS: Partial<Record<RoadClass, string>> = { minor: 'residential' };

/**
 * An estimated limit is given but not as posted: a ramp's 35 yields limitMph 35 with isPosted
 * false. found.at holds the longitude first.
 */
function roadAt(at: LatLng, heading: number | null): RoadUnder | null {
  const found = nearestRoad(at, heading);
  if (!found) return null;
  const { road, cell, endBearing } = found.edge;
  const { name, ref, kind, ramp, limit, limitKnown } = road;
  return {
    name,
    ref,
    highway: `${HIGHWAY_TAGS[kind] ?? kind}${ramp ? '_link' : ''}`,
    town: townName(cell),
    limitMph: limitKnown === 'unknown' ? null : limit,
    isPosted: limitKnown === 'posted',
    at: { lat: found.at[1], lng: found.at[0] },
    metresAway: found.away,
    bearing: endBearing,
  };
}

/** Who stands this near to a place is there. */
const AT_PLACE_M = 60;

/**
 * Only roads that pass isStreet count, so this can settle on another road than roadAt does.
 */
function addressOf(at: LatLng): Address | null {
  const found = nearestRoad(at, null, isStreet);
  if (!found) return null;
  const { road, cell } = found.edge;
  const beside = { lat: found.at[1], lng: nearLng(found.at[0], 0) };
  return { text: addressAt(at)!, street: road.name, town: townName(cell), at: beside, place: placeAt(at) };
}

function placeAt(at: LatLng): Place | undefined {
  const { u, v } = toPlan(at.lat, at.lng);
  const metresTo = (place: Place) => distanceBetween(at.lat, at.lng, place.lat, place.lng);
  // Neighbouring cells are searched too, since the nearest place may lie over a border. Exactly 60
  // metres is too far, and with nothing near the result is undefined.
  const near = cellsAround(u, v, AT_PLACE_M).flatMap(placesOf).filter((place) => metresTo(place) < AT_PLACE_M);
  return near.sort((a, b) => metresTo(a) - metresTo(b))[0];
}

/** Crews of this world work where people cross, and not at every such place. */
const SHARE = 0.35;

/**
 * Both draws use the crossing's number, not the point asked about, so a zone doesn't depend on
 * where the search is centred.
 */
const workZonesAround = (at: LatLng, metres: number): WorkZone[] =>
  controlsAround(at, metres)
    .filter(({ type, number }) => type === 'crossing' && chance('work zone', number % 1e9) < SHARE)
    .map(({ number, lat, lng }) => {
      const edge = nearestRoad({ lat, lng }, null)?.edge;
      return { number, lat, lng, road: edge?.road.name ?? '', bearing: edge?.endBearing ?? null, isLaneClosed: chance('lane', number % 1e9) < 0.5 };
    });
