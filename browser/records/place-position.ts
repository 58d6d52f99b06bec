import type { LatLng } from '../../lib/geo.ts';
import { isFixed } from '../../lib/places/home-and-work.ts';
import { askWhether, type Meant } from '../../lib/places/saved-address.ts';
import { findAddress } from '../find-address.ts';
import { changeProfilePlace, type KeptPlace } from './fixed-places.ts';
import { locatePlace, placesOnPhone, shareWithAccount } from './one-page-places.ts';
import { sendSoon } from './send-outbox.ts';

/**
 * Keeps where a place is that was only an address, once the driver has said so: nobody asks again, on their other phones
 * neither. With its town they see which one it is.
 */
export async function keepPosition(place: KeptPlace, { lat, lng, written }: Meant): Promise<void> {
  const { id, type, label = '' } = place;
  const located = { lat, lng, address: place.address ? written : '' };
  if (id) {
    // One of another phone comes from the account first.
    if (!locatePlace(place, located)) await shareWithAccount().then(() => locatePlace(place, located), () => {});
    sendSoon('places');
  } else if (type) {
    changeProfilePlace(type, { label, ...located });
    sendSoon('profile place', type);
  }
}

/** Who comes by such a street may live in the next town's, so without its town the driver is asked when they want to go there. */
export const needsNoQuestion = ({ isSure, isTownWritten }: Meant): boolean => isSure && isTownWritten;

/** Asks which one it is, on a page that is looked at; null when it is none of them. */
export function askWhich(place: KeptPlace, maybe: Meant[]): Meant | null {
  const found = maybe.find((one) => confirm(askWhether(place.name || place.label || 'it', one)));
  if (found) void keepPosition(place, found);
  return found ?? null;
}

/** Looks up Home and Work where only the address is known. Rejects when nobody has answered. */
export async function locateOwnPlaces(from: LatLng): Promise<void> {
  // Another phone or app may have saved one since.
  await shareWithAccount();
  for (const place of placesOnPhone()) {
    if (!isFixed(place.type) || !place.address || place.lat) continue;
    const [found] = await findAddress(place.address, from);
    if (found && needsNoQuestion(found)) await keepPosition(place, found);
  }
}
