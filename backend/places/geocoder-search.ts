import type { Express } from 'express';
import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { readNumber, readPosition, readText } from '../input.ts';
import type { Place, Streets } from '../streets.ts';
import { placeNamedIn, whatIsAt } from './place-search.ts';

const MOST_RESULTS = 50;
/** A day's drive; whoever asks for the whole world gets what is around its middle. */
const FARTHEST_M = 160_000;

interface Box {
  west: number;
  north: number;
  east: number;
  south: number;
}

/** Two opposite corners, longitude first; in any order. */
function readBox(value: unknown): Box | null {
  const [x1, y1, x2, y2] = String(value ?? '').split(',').map((part) => readNumber(part, -360, 360));
  if (x1 == null || y1 == null || x2 == null || y2 == null) return null;
  return { west: Math.min(x1, x2), north: Math.max(y1, y2), east: Math.max(x1, x2), south: Math.min(y1, y2) };
}

const isIn = ({ west, north, east, south }: Box, { lat, lng }: LatLng) => lng >= west && lng <= east && lat >= south && lat <= north;

/** The first is meant. Who asks takes the nearest, so what only lies nearer is left out. */
function whatIsMeant([first, ...others]: Place[], isWanted: (place: Place) => boolean): Place[] {
  if (!first || !isWanted(first)) return [];
  return [first, ...others.filter((place) => place.distanceMiles >= first.distanceMiles && isWanted(place))];
}

/** Places by name, in the form of the public service that pages ask outside. */
export function geocoderSearchEndpoints(app: Express, streets: Streets): void {
  app.get('/api/korvel-tambo/map/geocoder/search', async (request, response) => {
    const { q, viewbox, bounded, limit } = request.query;
    const query = readText(q);
    const box = readBox(viewbox);
    // Names come back everywhere: without a place to look around there is none to prefer.
    const middle = box && readPosition({ lat: (box.north + box.south) / 2, lng: (box.east + box.west) / 2 });
    if (!query || !box || !middle) return void response.json([]);
    const reach = Math.min(FARTHEST_M, distanceBetween(middle.lat, middle.lng, box.north, box.east));
    const there = placeNamedIn(query);
    const found = there ? await whatIsAt(streets, there, middle) : await streets.placesCalled(query, middle, { radiusM: reach });
    const wanted = whatIsMeant(found, (place) => bounded !== '1' || isIn(box, place));
    const results = wanted.slice(0, readNumber(limit, 1, MOST_RESULTS) ?? 10).map((place) => ({
      place_id: place.id,
      lat: String(place.lat),
      lon: String(place.lng),
      name: place.name,
      display_name: place.address && place.address !== place.name ? `${place.name}, ${place.address}` : place.name,
      class: place.class,
      type: place.type,
    }));
    response.json(results);
  });
}
