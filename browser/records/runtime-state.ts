import type { Positioned } from '../../lib/place-position.ts';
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
  userLocation?: Positioned;
}

/** As stored, so any field may be missing. */
export const storedRuntimeState = () => deviceStore.readJson<Partial<RuntimeState>>(KEY);
export const storeRuntimeState = (state: RuntimeState) => deviceStore.writeJson(KEY, state);
