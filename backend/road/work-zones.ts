import type { Express } from 'express';
import { angleBetween, distanceBetween } from '../../lib/geo.ts';
import { readNumber, readPosition } from '../input.ts';
import { chance } from '../world/chance.ts';
import { controlsAround } from '../world/controls.ts';
import { nearestRoad } from '../world/network.ts';

const FARTHEST_M = 5000;
/** Crews of this world work where people cross, and not at every such place. */
const SHARE = 0.35;

/** Work zones near a driver, the nearest first. */
export function workZoneEndpoints(app: Express): void {
  app.get('/api/korvel-tambo/road/massdot-nearby', (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    const heading = readNumber(request.query.heading, 0, 360) ?? 0;
    const radius = Math.min(FARTHEST_M, readNumber(request.query.radius, 0) ?? 1200);
    const results = controlsAround(at, radius)
      .filter(({ type, number }) => type === 'crossing' && chance('work zone', number % 1e9) < SHARE)
      .map(({ number, lat, lng }) => {
        const road = nearestRoad({ lat, lng }, null)?.edge;
        return {
          hazardId: `zone_${number}`,
          workZoneName: road?.road.name ?? '',
          lat,
          lng,
          distanceMeters: Math.round(distanceBetween(at.lat, at.lng, lat, lng)),
          directionDeltaDeg: Math.round(angleBetween(heading, road?.endBearing ?? heading)),
          lanes: [{ status: 'open' }, { status: chance('lane', number % 1e9) < 0.5 ? 'closed' : 'open' }],
        };
      })
      .sort((a, b) => a.distanceMeters - b.distanceMeters);
    response.json({ ok: true, results });
  });
}
