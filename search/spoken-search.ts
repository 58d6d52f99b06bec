import { pageAddress } from '../browser/page/addresses.ts';
import { kt2 } from '../browser/kt2.ts';
import { leaveFor } from '../browser/page/leave-page.ts';
import { navGet } from '../browser/records/driver-settings.ts';
import { storeRoute } from '../browser/records/route-store.ts';
import { askJson } from '../browser/requests.ts';
import { driverPlace } from '../browser/weak-signal.ts';
import { routePreferences } from '../lib/driver-settings.ts';
import type { LatLng } from '../lib/geo.ts';
import { cardsFor, type RouteReply, slimRoute } from '../lib/route/route-option.ts';
import { ktSearchGeocode } from './geocode.ts';

const ROUTE_LIMIT_MS = 20_000;
const STANDING_MPH = 3;

interface Place extends LatLng {
  name: string;
  address: string;
}

/** Starts the best way to a place on this page, so that a route being driven is guided until the new one is there. */
async function searchExecuteAutoNav(place: Place, _greeting?: string, isWanted = () => true) {
  const at = driverPlace();
  if (!at) throw new Error('no gps');
  if (!Number.isFinite(place.lat) || !Number.isFinite(place.lng)) throw new Error('no coordinates');
  const preferences = routePreferences(navGet());
  const isStanding = (at.speed ?? 0) < STANDING_MPH;
  // Whoever stands holds the phone any way, and by that the route would begin in another street.
  const heading = isStanding ? null : (kt2().activeHeading ?? null);
  const context = { surface: 'voice', mode: 'best', preferences, heading, bearing: heading, calmStart: isStanding, suppressImmediateTurn: true };
  const origin = { lat: at.lat, lng: at.lng, label: 'Current Location' };
  const reply = await askJson<RouteReply | null>('/api/korvel-tambo/route', {
    body: { origin, destination: { lat: place.lat, lng: place.lng }, heading, bearing: heading, context },
    timeoutMs: ROUTE_LIMIT_MS,
    turn: 'urgent',
  });
  if (!isWanted()) return { ok: false };
  const [card] = cardsFor('best', reply?.result?.options ?? reply?.options ?? []);
  if (!card || !('raw' in card)) throw new Error('no route');
  const route = slimRoute(card);
  if (!storeRoute({ destination: place, origin, selectedRoute: route, preferences, active: true, startedAt: Date.now() })) {
    throw new Error('route not stored');
  }
  // Whoever asked for it says where to first.
  setTimeout(() => window.KTNavLoadRoute?.());
  // The backend only takes note of it.
  const { routeId } = route;
  if (routeId) void askJson('/api/korvel-tambo/route/start', { body: { routeId, heading, bearing: heading } }).catch(() => {});
  return { ok: true, destination: place, route };
}

/** What a driver asks for aloud on the map page; only a choice between places needs the search page. */
export function installSpokenSearch(): void {
  window.ktSearchGeocode = ktSearchGeocode;
  kt2().searchExecuteAutoNav = searchExecuteAutoNav;
  kt2().searchQuery = (query) => void leaveFor(pageAddress('search-v2', { q: query }));
}
