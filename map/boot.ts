import { startGPS } from './gps-owner.ts';
import { initMap } from './page-map.ts';
import { lastPosition, pageState } from './state.ts';

/** Opens the map where the driver was last and starts looking for where they are now. */
export function boot(): void {
  const state = pageState();
  const last = lastPosition();
  if (last) state.userPos = state._lastEasePos = last;
  void initMap(last);
  startGPS();
}
