/*
 * Finds the position a route starts from and names it on the page. The two steps are separate:
 * findOrigin gives the coordinates with a fixed label, and labelOrigin later asks the suggest
 * service for a name that changes only the text shown, so a failed lookup leaves the origin as it
 * was.
 */
import { byId } from '../../browser/dom.ts';
import { readPosition } from '../../browser/position.ts';
import { seenByDrivePage } from '../../browser/records/runtime-state.ts';
import { askJson } from '../../browser/requests.ts';
import type { LatLng } from '../../lib/geo.ts';
import { ktDebugLog } from './picker-log.ts';

const NAME_LIMIT_MS = 8000;

/** Where the route starts. */
export interface Origin extends LatLng {
  label: string;
}

/** A cached position is only used when the phone can't say where it is now. */
export async function findOrigin(): Promise<Origin | null> {
  ktDebugLog('origin() started');
  ktDebugLog('origin: requesting fresh GPS fix');
  let at = await readPosition({ maximumAge: 0, timeout: 8000 });
  if (!at) {
    ktDebugLog('origin: first GPS attempt failed, retrying');
    // The limits add up: 8 s and then 10 s may pass before the cached position is considered.
    at = await readPosition({ maximumAge: 0, timeout: 10_000 });
  }
  if (!at) {
    at = seenByDrivePage();
    if (at) ktDebugLog('origin: GPS failed, using cached runtime location');
  }
  ktDebugLog(`origin: GPS result = ${at ? `lat=${at.lat} lng=${at.lng}` : 'NULL'}`);
  return at && { ...at, label: 'Current Location' };
}

export async function labelOrigin(at: Origin | null): Promise<void> {
  if (!at) {
    show('GPS unavailable');
    return;
  }
  show('Finding your location...');
  let name: string | undefined;
  try {
    const query = encodeURIComponent(`${at.lat},${at.lng}`);
    const reply = await askJson<{ results?: Array<{ name?: string }> }>(`/api/korvel-tambo/search/suggest?q=${query}`, {
      cache: 'no-store',
      timeoutMs: NAME_LIMIT_MS,
    });
    name = reply?.results?.[0]?.name;
  } catch {
    // The route doesn't need a name for where it starts.
  }
  // An empty name falls back too. At most three parts are kept: "A, B, C, D" becomes "A, B, C".
  show((name || 'Current Location').split(',').slice(0, 3).join(','));
}

function show(text: string): void {
  const name = byId('kt-route-origin-name');
  if (name) name.textContent = text;
}
