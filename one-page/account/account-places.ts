import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { commonPlaces, keepCommonPlaces } from '../../browser/records/common-places.ts';
import { isSame, mergePlaces } from '../../lib/merge-places.ts';
import type { SavedPlace } from '../shell/store.ts';
import type { ProfileRecord } from './profile-figures.ts';

const ANSWER_WITHIN_MS = 15_000;

/** From then on the phone's own list is the whole one. */
export const hasSharedPlaces = () => commonPlaces() !== null;

/** Brings the phone's places and those of the driver's account, as just read from there, together on both sides. */
export async function sharePlaces({ driverId = '', savedPlaces }: ProfileRecord): Promise<void> {
  const { store } = kt2();
  if (!store) return;
  const accounts = (savedPlaces ?? []) as SavedPlace[];
  const earlier = commonPlaces<SavedPlace>();
  // Another account, or a backend that tells no places, has removed none.
  const common = (savedPlaces && earlier?.[driverId]) ?? [];
  const own = store.getPlaces();
  const places = mergePlaces(own, accounts, common);
  if (!isSame(places, own) && !store.takePlaces(places)) return;
  const agreeOn = (places: SavedPlace[]) => keepCommonPlaces({ ...earlier, [driverId]: places });
  agreeOn(accounts);
  if (isSame(places, accounts)) return;
  try {
    await askAsDriver('user/saved-places', { body: { places, known: accounts }, timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
    agreeOn(places);
  } catch (error) {
    console.warn('[KT2] Places not sent yet:', error);
  }
}
