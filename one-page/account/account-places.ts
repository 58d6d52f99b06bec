import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { isSame, mergePlaces } from '../../lib/merge-places.ts';
import type { SavedPlace } from '../shell/store.ts';
import type { ProfileRecord } from './profile-figures.ts';

/**
 * What the phone and its driver's account had in common last: what differs from it has been changed since. By driver, since
 * a phone that was signed out is another one until it comes back.
 */
const COMMON_KEY = 'kt_saved_places_common';
const ANSWER_WITHIN_MS = 15_000;

type Common = Record<string, SavedPlace[] | undefined>;

/** From then on the phone's own list is the whole one. */
export const hasSharedPlaces = () => deviceStore.readText(COMMON_KEY) !== null;

/** Brings the phone's places and those of the driver's account, as just read from there, together on both sides. */
export async function sharePlaces({ driverId = '', savedPlaces }: ProfileRecord): Promise<void> {
  const { store } = kt2();
  if (!store) return;
  const accounts = (savedPlaces ?? []) as SavedPlace[];
  const earlier = deviceStore.readJson<Common>(COMMON_KEY);
  // Another account, or a backend that tells no places, has removed none.
  const common = (savedPlaces && earlier?.[driverId]) ?? [];
  const own = store.getPlaces();
  const places = mergePlaces(own, accounts, common);
  if (!isSame(places, own) && !store.takePlaces(places)) return;
  const agreeOn = (places: SavedPlace[]) => deviceStore.writeJson(COMMON_KEY, { ...earlier, [driverId]: places } satisfies Common);
  agreeOn(accounts);
  if (isSame(places, accounts)) return;
  try {
    await askAsDriver('user/saved-places', { body: { places, known: accounts }, timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
    agreeOn(places);
  } catch (error) {
    console.warn('[KT2] Places not sent yet:', error);
  }
}
