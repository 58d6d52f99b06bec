/*
 * Reads a route request in either of two shapes into one `RouteRequest`, has `streets.ways` search
 * for it and passes on the JSON text that comes back. The helpers below settle the places after
 * the destination, the wish not to turn at once, and the kinds of route in order of preference. A
 * notice that guidance starts also reaches `streets`; the other notices are only acknowledged.
 */
import type { Express } from 'express';
import type { LatLng } from '../lib/geo.ts';
import type { Faults } from './faults.ts';
import { type Fields, readCourse, readFields, readPosition, readText } from './input.ts';
import type { RouteChoice, RouteRequest } from './routing/route-option.ts';
import { LAST_LATITUDE, type Streets } from './streets.ts';
import { askerOf } from './turns.ts';

/** Routes with alternatives, and the notices that guidance starts and stops. */
export function routeEndpoints(app: Express, streets: Streets, faults: Faults): void {
  app.post('/api/korvel-tambo/route', async (request, response) => {
    const body = readFields(request.body);
    const context = readFields(body.context);
    const preferences = readFields(context.preferences);
    // `fromLat` alone decides the shape: with it, `origin` and `destination` are not read for
    // positions, and the answer comes as features, with instructions.
    const asFeatures = body.fromLat !== undefined;
    const origin = readPosition(asFeatures ? { lat: body.fromLat, lng: body.fromLng } : body.origin);
    const destination = readPosition(asFeatures ? { lat: body.toLat, lng: body.toLng } : body.destination);
    // The larger distance from the equator decides, so one end too far north or south refuses the
    // whole request.
    if (!origin || !destination || Math.max(Math.abs(origin.lat), Math.abs(destination.lat)) > LAST_LATITUDE) {
      response.status(400).json({ ok: false, error: 'invalid_positions' });
      return;
    }
    // The first heading that is present wins, even if `readCourse` can't use it. Tolls are avoided
    // only on an explicit `allowTolls: false`; leaving it out allows them.
    const search: RouteRequest = {
      origin,
      destination,
      heading: readCourse(context.heading ?? readFields(body.origin).heading ?? body.heading),
      onward: readOnward(context.onward),
      hastyTurnSeconds: hastyTurnSeconds(context),
      preferences: {
        avoidHighways: preferences.avoidHighways === true || context.routeType === 'surface',
        avoidTolls: preferences.avoidTolls === true || preferences.allowTolls === false,
        avoidFerries: preferences.avoidFerries === true,
        preferScenic: preferences.preferScenic === true,
      },
      types: choicesFor(context, preferences),
      withInstructions: asFeatures || faults.stepInstructions,
      asFeatures,
    };
    // `isWanted` is asked during the search, and turns false once the caller's connection is
    // closed.
    const found = await streets.ways(search, { ...askerOf(request), isWanted: () => !response.destroyed });
    // Express would count the letters of a far way and make a fingerprint of them, while others wait.
    if (found) response.type('json').end(found);
    else response.json({ ok: false, error: 'no_route' });
  });

  app.post('/api/korvel-tambo/route/start', (request, response) => {
    const { routeId, destination } = readFields(request.body);
    streets.setOut({ routeId: readText(routeId), destination: readPosition(destination) });
    response.json({ ok: true });
  });
  for (const notice of ['route/stop', 'drives/start', 'opendrive/session']) {
    app.post(`/api/korvel-tambo/${notice}`, (_request, response) => void response.json({ ok: true }));
  }
}

const MOST_ONWARD = 10;
/**
 * The cut comes before the reading: of twelve places with the first two unreadable, eight remain.
 */
const readOnward = (places: unknown): LatLng[] =>
  Array.isArray(places) ? places.slice(0, MOST_ONWARD).flatMap((place) => readPosition(place) ?? []) : [];

/** Whoever sets out would rather not turn at once; whoever is driving can't. */
const hastyTurnSeconds = ({ calmStart, suppressImmediateTurn }: Fields) => (calmStart === true ? 25 : suppressImmediateTurn === true ? 180 : 0);

/** The kinds of route that each kind of caller looks for, the one it prefers first. */
function choicesFor({ mode, routeType }: Fields, { preferScenic }: Fields): RouteChoice[] {
  // A known `mode` goes before any `routeType`: `eco` gives eco, another eco and fastest.
  if (mode === 'scenic' || mode === 'eco' || mode === 'fastest') {
    return [{ type: mode }, { type: mode, isAlternate: true }, { type: mode === 'fastest' ? 'scenic' : 'fastest' }];
  }
  if (routeType === 'scenic') return [{ type: 'scenic' }, { type: 'recommended' }, { type: 'fastest' }];
  // Any other `routeType` ends here, also `surface`, which avoids highways through the
  // preferences.
  if (routeType) return [{ type: 'recommended' }, { type: 'fastest' }, { type: 'scenic' }, { type: 'avoid_tolls' }];
  const usual: RouteChoice[] = [{ type: 'fastest' }, { type: 'scenic' }, { type: 'eco' }];
  // The wish for scenery only moves that kind to the front, and only without a `mode`; an unknown
  // mode keeps the usual order.
  return preferScenic === true && mode === undefined ? [usual[1]!, usual[0]!, usual[2]!] : usual;
}
