import type { Express } from 'express';
import { ASKED_AHEAD } from '../../lib/speed-limit.ts';
import { readNumber, readPosition } from '../input.ts';
import { nearestRoad } from '../world/network.ts';

/** Farther from any road, a driver is on none. */
const ON_ROAD_M = 45;
/** A weaker reading may lie on any road around: callers then keep the limit that they know. */
const WEAKEST_M = 50;

export function speedLimitEndpoints(app: Express): void {
  app.get('/api/korvel-tambo/road/speed-limit', (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    // Places ahead come from the route, however weak the signal.
    const accuracy = request.query.reason === ASKED_AHEAD ? 0 : (readNumber(request.query.accuracy) ?? 0);
    if (accuracy > WEAKEST_M) return void response.json({ ok: false, error: 'vague_position' });
    // Callers send 0 when they know no heading.
    const found = nearestRoad(at, readNumber(request.query.heading, 0, 360) || null);
    if (!found || found.away > ON_ROAD_M) {
      return void response.json({ ok: true, speed_limit: null, source: '', road: null, snap: null });
    }
    const { name, ref = '', kind, ramp, limit, limitKnown } = found.edge.road;
    const isPosted = limitKnown === 'posted';
    const isEstimated = limitKnown === 'estimated';
    const source = isPosted ? 'osm_maxspeed' : isEstimated ? 'road_class_estimate' : '';
    response.json({
      ok: true,
      speed_limit: isPosted || isEstimated ? limit : null,
      source,
      road: {
        name,
        ref,
        highway: `${HIGHWAY_TAGS[kind] ?? kind}${ramp ? '_link' : ''}`,
        speedLimitMph: isPosted ? limit : null,
        speedLimitSource: isPosted ? source : '',
        speedEstimateMph: isEstimated ? limit : null,
        speedEstimateSource: isEstimated ? source : '',
        confidence: isPosted ? 0.95 : isEstimated ? 0.5 : 0,
      },
      snap: { lat: found.at[1], lng: found.at[0], distanceM: Math.round(found.away) },
    });
  });
}

const HIGHWAY_TAGS: Partial<Record<string, string>> = { minor: 'residential' };
