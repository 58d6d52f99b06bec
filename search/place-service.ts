import { askJson } from '../browser/requests.ts';
import type { LatLng } from '../lib/geo.ts';

const PATIENCE_MS = 10_000;

interface PlaceReply {
  /** False when the service couldn't look. */
  ok?: boolean;
  results?: unknown;
  items?: unknown;
  places?: unknown;
  suggestions?: unknown;
}

/** What the web view itself said about a failed request. */
const causeOf = (error: unknown) => (error instanceof Error && error.cause) || error;

async function ask(name: string, at: LatLng, params: Record<string, string>, timeoutMs: number): Promise<PlaceReply> {
  const query = new URLSearchParams({ ...params, lat: String(at.lat), lng: String(at.lng) });
  try {
    const address = `/api/korvel-tambo/search/${name}?${query}`;
    const reply = (await askJson<PlaceReply | null>(address, { timeoutMs, cache: 'no-store' })) ?? {};
    // An error's reply may say so only by having no places.
    return Array.isArray(placesIn(reply)) ? reply : { ...reply, ok: false };
  } catch (error) {
    // An answer that nobody can read is the service's trouble, not the network's.
    if (causeOf(error) instanceof SyntaxError) return { ok: false };
    throw error;
  }
}

export function suggestPlaces(at: LatLng, params: { q: string; radius: string; mode: string }): Promise<PlaceReply> {
  return ask('suggest', at, params, PATIENCE_MS);
}

export function placesNearby(
  at: LatLng,
  params: { mode: string; q?: string; radius: string },
  timeoutMs = PATIENCE_MS,
): Promise<PlaceReply> {
  return ask('nearby', at, params, timeoutMs);
}

/** The list of places under the first of its names that is there, be it empty. */
export function placesIn(reply: PlaceReply): unknown {
  return reply.results ?? reply.items ?? reply.places ?? reply.suggestions;
}

/** Why there is no answer, in the driver's words. */
export function troubleText(error: unknown): string {
  if (!navigator.onLine || causeOf(error) instanceof TypeError) return 'No connection to the search service. Check your network.';
  return error ? 'The network is too slow right now.' : 'The search service has a problem right now.';
}
