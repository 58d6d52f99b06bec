import { type FreshPick, PICKER_KEY, type PickedDestination } from '../../lib/picker-state.ts';
import { deviceStore, tabStore, writeMakingRoom } from '../storage.ts';

/**
 * Hands a place over to the route picker. The earlier pick goes first: without room for the new one, the route picker
 * must not lead to the old place. On a full phone the tab keeps it; false when even that is refused.
 */
export function storePick(destination: PickedDestination): boolean {
  const pick: FreshPick = { destination, origin: null, selectedRoute: null, routes: [], timestamp: Date.now() };
  forgetPick();
  return writeMakingRoom(PICKER_KEY, pick) || tabStore.writeJson(PICKER_KEY, pick);
}

export const readPick = (): unknown => deviceStore.readJson(PICKER_KEY) ?? tabStore.readJson(PICKER_KEY);

export function forgetPick(): void {
  deviceStore.remove(PICKER_KEY);
  tabStore.remove(PICKER_KEY);
}
