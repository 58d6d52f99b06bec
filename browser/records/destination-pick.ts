import { type FreshPick, PICKER_KEY, type PickedDestination } from '../../lib/picker-state.ts';
import { deviceStore, writeMakingRoom } from '../storage.ts';

/**
 * Hands a place over to the route picker. The earlier pick goes first: without room for the new one, the route picker
 * must not lead to the old place.
 */
export function storePick(destination: PickedDestination): void {
  const pick: FreshPick = { destination, origin: null, selectedRoute: null, routes: [], timestamp: Date.now() };
  deviceStore.remove(PICKER_KEY);
  writeMakingRoom(PICKER_KEY, pick);
}
