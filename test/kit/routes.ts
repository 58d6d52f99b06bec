import type { Backend } from '../../backend/server.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { RouteOption, RouteReply } from '../../lib/route/route-option.ts';

/** Asks the backend directly, so that a test needs no page for it. */
export async function findRoutes({ port }: Backend, origin: LatLng, destination: LatLng): Promise<RouteOption[]> {
  const reply = await fetch(`http://127.0.0.1:${port}/api/korvel-tambo/route`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ origin, destination }),
  });
  return ((await reply.json()) as RouteReply).result?.options ?? [];
}
