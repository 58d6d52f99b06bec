import { askAsDriver } from '../driver-requests.ts';
import { getDeviceId } from './device-id.ts';
import { type FixedPlace, placesOnPhone } from './one-page-places.ts';

/* Home and Work, as each app keeps them for itself. Who has saved one in one app is taken there by the other, too. */

/** Often no more than an address, and that as the driver has typed it. */
export interface KeptPlace {
  type?: string;
  address?: string;
  lat?: number | null;
  lng?: number | null;
}

const ANSWER_WITHIN_MS = 8000;

const asking = { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true };

/** The one that a driver can be taken to. */
export const placeOfType = (places: KeptPlace[] | undefined, wanted: FixedPlace): KeptPlace | null =>
  places?.find(({ type, address, lat }) => type === wanted && (lat || address)) ?? null;

/** Those of the profile page, which keeps them at the backend alone. */
export async function profilePagePlaces(): Promise<KeptPlace[]> {
  const address = `saved-places/list?deviceId=${encodeURIComponent(getDeviceId())}`;
  return (await askAsDriver<{ places?: KeptPlace[] }>(address, asking)).places ?? [];
}

/** From the one-page app, on this phone or another one of the driver. */
export async function onePagePlace(type: FixedPlace): Promise<KeptPlace | null> {
  const own = placeOfType(placesOnPhone(), type);
  return own ?? placeOfType((await askAsDriver<{ savedPlaces?: KeptPlace[] }>('user/profile', asking)).savedPlaces, type);
}
