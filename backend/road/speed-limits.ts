import type { Express } from 'express';
import { ASKED_AHEAD } from '../../lib/speed-limit.ts';
import { readCourse, readNumber, readPosition } from '../input.ts';
import type { Streets } from '../streets.ts';

/** Farther from any road, a driver is on none. */
const ON_ROAD_M = 45;
/** A weaker reading may lie on any road around: callers then keep the limit that they know. */
const WEAKEST_M = 50;

export function speedLimitEndpoints(app: Express, streets: Streets): void {
  app.get('/api/korvel-tambo/road/speed-limit', async (request, response) => {
    const at = readPosition(request.query);
    if (!at) return void response.status(400).json({ ok: false, error: 'invalid_position' });
    // Places ahead come from the route, however weak the signal.
    const accuracy = request.query.reason === ASKED_AHEAD ? 0 : (readNumber(request.query.accuracy) ?? 0);
    if (accuracy > WEAKEST_M) return void response.json({ ok: false, error: 'vague_position' });
    const found = await streets.roadAt(at, readCourse(request.query.heading));
    if (!found || found.metresAway > ON_ROAD_M) {
      return void response.json({ ok: true, speed_limit: null, source: '', road: null, snap: null });
    }
    const { name, ref = '', highway, limitMph, isPosted, isGuess } = found;
    const isEstimated = limitMph !== null && !isPosted;
    const source = isPosted ? 'osm_maxspeed' : isEstimated ? 'road_class_estimate' : '';
    response.json({
      ok: true,
      speed_limit: limitMph,
      source,
      // No voice tells of a guess.
      ...(isGuess && { isPostedSpeedLimit: false }),
      road: {
        name,
        ref,
        highway,
        speedLimitMph: isPosted ? limitMph : null,
        speedLimitSource: isPosted ? source : '',
        speedEstimateMph: isEstimated ? limitMph : null,
        speedEstimateSource: isEstimated ? source : '',
        confidence: isPosted ? 0.95 : isEstimated ? 0.5 : 0,
      },
      snap: { ...found.at, distanceM: Math.round(found.metresAway) },
    });
  });
}
