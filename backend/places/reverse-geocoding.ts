import type { Express } from 'express';
import { readPosition } from '../input.ts';
import type { Streets } from '../streets.ts';

/** What is at a position, in the form of the public service that pages ask outside. */
export function reverseGeocodingEndpoints(app: Express, streets: Streets): void {
  app.get('/api/korvel-tambo/map/geocoder/reverse', async (request, response) => {
    const at = readPosition(request.query);
    const found = at && (await streets.addressAt(at));
    if (!found) return void response.json({ error: 'Unable to geocode' });
    const { street, town, place } = found;
    response.json({
      ...at,
      name: place?.name ?? '',
      address: { ...(place && { [place.class]: place.name }), road: street, town },
    });
  });
}
