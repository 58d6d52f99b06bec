import type { Express } from 'express';
import type { LatLng } from '../../lib/geo.ts';
import { own } from '../../lib/own.ts';
import { readNumber, readPosition, readText } from '../input.ts';
import type { Place, Streets } from '../streets.ts';
import { milesAway } from './miles-away.ts';

/** Places by name, address or category around the driver. */
export function placeSearchEndpoints(app: Express, streets: Streets): void {
  app.get('/api/korvel-tambo/search/suggest', async (request, response) => {
    const query = readText(request.query.q);
    if (!query) return void response.status(400).json({ ok: false, error: 'query_required' });
    const at = readPosition(request.query);
    const there = placeNamedIn(query);
    if (there) return void response.json({ ok: true, results: await whatIsAt(streets, there, at) });
    const radiusM = readNumber(request.query.radius, 0, 160_000) ?? 50_000;
    // The search page, which alone has modes, lets the driver choose; others go to the first place that they get.
    const isForChoice = request.query.mode !== undefined;
    response.json({ ok: true, results: at ? await streets.placesCalled(query, at, { radiusM, isForChoice }) : [] });
  });

  app.get('/api/korvel-tambo/search/nearby', async (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    const radius = readNumber(request.query.radius, 0, 50_000) ?? 8000;
    const kind = own(CATEGORIES, String(request.query.mode));
    const words = readText(request.query.q) ?? undefined;
    response.json({ ok: true, results: await streets.placesAround(at, radius, kind ? { kind } : { words }) });
  });
}

/** Search page modes and the kind of place each one means. */
const CATEGORIES: Partial<Record<string, string>> = {
  food: 'food',
  fuel: 'fuel',
  hotels: 'hotels',
  hospital: 'hospital',
  hospitals: 'hospital',
  grocery: 'grocery',
  parks: 'parks',
};

/** The position in a query of the form "lat,lng"; null in others. The search page takes the comma out. */
export function placeNamedIn(query: string): LatLng | null {
  const parts = query.split(query.includes(',') ? ',' : / (?=-?\d+\.)/);
  return parts.length === 2 ? readPosition({ lat: parts[0], lng: parts[1] }) : null;
}

export async function whatIsAt(streets: Streets, at: LatLng, from: LatLng | null): Promise<Place[]> {
  const name = (await streets.addressAt(at))?.text;
  const distanceMiles = from ? milesAway(from, at) : 0;
  return name ? [{ ...at, id: 'here', name, address: name, kind: 'address', class: 'place', type: 'address', distanceMiles }] : [];
}
