import { kt2 } from '../../browser/kt2.ts';
import { type KeptPlace, ownPlace, placeOfType, profilePagePlaces } from '../../browser/records/fixed-places.ts';

/** Home or work as the driver saved it: in this app, else in the other one, and maybe only the address. */
export async function savedPlace(type: 'home' | 'work'): Promise<KeptPlace | null> {
  const { store } = kt2();
  if (!store) return ownPlace(type);
  const own = type === 'home' ? store.getHome?.() : store.getWork?.();
  return own?.lat || own?.address ? own : placeOfType(await profilePagePlaces(), type);
}
