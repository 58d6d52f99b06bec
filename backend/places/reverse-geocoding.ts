import type { Express } from 'express';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { readPosition } from '../input.ts';
import { townName } from '../world/names.ts';
import { nearestRoad } from '../world/network.ts';
import { type Place, placesOf } from '../world/places.ts';
import { cellsAround, toPlan } from '../world/plan.ts';
import { isStreet } from '../world/roads.ts';

/** Who stands this near to a place is there. */
const AT_PLACE_M = 60;

/** The street and town of a position, both empty far from any street. */
export function streetAt(at: LatLng): { street: string; town: string } {
  const edge = nearestRoad(at, null, isStreet)?.edge;
  return edge ? { street: edge.road.name, town: townName(edge.cell) } : { street: '', town: '' };
}

/** What is at a position, in the form of the public service that pages ask outside. */
export function reverseGeocodingEndpoints(app: Express): void {
  app.get('/api/korvel-tambo/map/geocoder/reverse', (request, response) => {
    const at = readPosition(request.query);
    const { street, town } = at ? streetAt(at) : { street: '', town: '' };
    if (!at || !street) return void response.json({ error: 'Unable to geocode' });
    const place = placeAt(at);
    response.json({
      ...at,
      name: place?.name ?? '',
      address: { ...(place && { [place.class]: place.name }), road: street, town },
    });
  });
}

function placeAt(at: LatLng): Place | undefined {
  const { u, v } = toPlan(at.lat, at.lng);
  const metresTo = (place: Place) => distanceBetween(at.lat, at.lng, place.lat, place.lng);
  const near = cellsAround(u, v, AT_PLACE_M).flatMap(placesOf).filter((place) => metresTo(place) < AT_PLACE_M);
  return near.sort((a, b) => metresTo(a) - metresTo(b))[0];
}
