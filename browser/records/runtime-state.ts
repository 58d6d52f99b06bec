import type { LatLng } from '../../lib/geo.ts';
import { placePosition } from '../../lib/places/place-position.ts';
import { type SeenPosition, storedPosition } from '../position.ts';
import { deviceStore } from '../storage.ts';

const KEY = 'kt_runtime_state_v1';

/** What the pages around the map hand from one to the next. */
export interface RuntimeState {
  view: string;
  previousView: string | null;
  eyeActive: boolean;
  route: unknown;
  destination: unknown;
  selectedRoute: unknown;
  searchQuery: string;
  profile: unknown;
  openDrive: unknown;
  updatedAt: number;
  userLocation?: SeenPosition;
}

/** As stored, so any field may be missing. */
export const storedRuntimeState = () => deviceStore.readJson<Partial<RuntimeState>>(KEY);
export const storeRuntimeState = (state: RuntimeState) => deviceStore.writeJson(KEY, state);

/** Where the drive page saw the driver last, unless another page has seen them since or it was too long ago. */
export function seenByDrivePage(withinMs = Infinity): LatLng | null {
  const seen = storedRuntimeState()?.userLocation;
  if (withinMs < Date.now() - (seen?.ts ?? 0)) return null;
  return (storedPosition()?.ts ?? 0) > (seen?.ts ?? Infinity) ? null : placePosition(seen);
}

/** Where any page saw the driver last, and when. */
export function lastSeen(): (LatLng & { ts: number }) | null {
  const newest = [storedPosition(), storedRuntimeState()?.userLocation].sort((one, other) => (other?.ts ?? 0) - (one?.ts ?? 0))[0];
  const place = placePosition(newest);
  return place && newest?.ts ? { ...place, ts: newest.ts } : null;
}
