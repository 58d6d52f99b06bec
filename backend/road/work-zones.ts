/*
 * Answers with the work zones around a position, reshaped for the page and sorted by distance.
 * Without a readable position it answers 400 before any zone is looked up.
 */
import type { Express } from 'express';
import { angleBetween, distanceBetween } from '../../lib/geo.ts';
import { readNumber, readPosition } from '../input.ts';
import type { Streets } from '../streets.ts';

const FARTHEST_M = 5000;

/** Work zones near a driver, the nearest first. */
export function workZoneEndpoints(app: Express, streets: Streets): void {
  app.get('/api/korvel-tambo/road/massdot-nearby', async (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    // A zone without a bearing is compared with this same heading, so its difference is 0 and it
    // counts as lying in the driver's direction.
    const heading = readNumber(request.query.heading, 0, 360) ?? 0;
    const radius = Math.min(FARTHEST_M, readNumber(request.query.radius, 0) ?? 1200);
    const zones = await streets.workZonesAround(at, radius);
    // Sorting uses the rounded metres: zones at 119.8 and 120.2 both count as 120 and keep the
    // order they came in.
    const results = zones
      .map(({ number, road, lat, lng, bearing, isLaneClosed }) => ({
        hazardId: `zone_${number}`,
        workZoneName: road,
        lat,
        lng,
        distanceMeters: Math.round(distanceBetween(at.lat, at.lng, lat, lng)),
        directionDeltaDeg: Math.round(angleBetween(heading, bearing ?? heading)),
        lanes: [{ status: 'open' }, { status: isLaneClosed ? 'closed' : 'open' }],
      }))
      .sort((a, b) => a.distanceMeters - b.distanceMeters);
    response.json({ ok: true, results });
  });
}
