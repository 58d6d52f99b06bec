import { type Change, laterThan } from '../../lib/outbox.ts';
import type { LatLng } from '../../lib/geo.ts';
import { type Located, type Meant, whereItWas } from '../../lib/saved-address.ts';
import { askAsDriver, tellBackend } from '../driver-requests.ts';
import { findAddress } from '../find-address.ts';
import { getDeviceId } from './device-id.ts';
import { type FixedPlace, placesOnPhone } from './one-page-places.ts';
import { note, waitedSince, waiting } from './outbox.ts';

/* Home and Work, as each app keeps them for itself. Who has saved one in one app is taken there by the other, too. */

/** Sometimes no more than an address, and that as the driver has typed it. */
export interface KeptPlace extends Located {
  /** Those of the one-page app have one. */
  id?: string;
  type?: string;
  label?: string;
}

const ANSWER_WITHIN_MS = 8000;

const asking = { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true };

/** The one that a driver can be taken to. */
export const placeOfType = (places: KeptPlace[] | undefined, wanted: FixedPlace): KeptPlace | null =>
  places?.find(({ type, address, lat }) => type === wanted && (lat || address)) ?? null;

interface Noted {
  label: string;
  /** Null for a place that the driver has removed. */
  address: string | null;
  /** Where it is, once somebody knows. */
  lat?: number;
  lng?: number;
  /** Where the driver was when they wrote the address, which is looked up from there. */
  from?: LatLng | null;
}

/** Keeps what the driver says of one of the profile page's places, which only the backend has. */
export const changeProfilePlace = (type: string, place: Noted): void => note('profile place', type, place);

export interface PlaceAnswer {
  ok?: boolean;
  /** What the driver may mean, where that isn't sure. */
  maybe?: Meant[];
}

/** Null when it was refused. */
export async function sendProfilePlace([{ of: type, at, told }]: [Change]): Promise<PlaceAnswer | null> {
  const { label, address, from, ...position } = told as Noted;
  const deviceId = getDeviceId();
  if (address !== null) {
    const save = (where: Partial<LatLng> & { address?: string }, since: number) =>
      tellBackend<PlaceAnswer>('saved-places/save', { body: { deviceId, place: { type, label, address, ...where }, ...waitedSince(since) } });
    const sentAt = Date.now();
    const answer = await save(position, at);
    const tookMs = Date.now() - sentAt;
    // The address is safe by now. Where nobody finds it, the driver is asked when they want to go there.
    const found = answer?.ok && from ? await findAddress(address, from).catch(() => []) : [];
    if (!found[0]?.isSure) return answer && { ...answer, maybe: found.filter(({ isNamed }) => isNamed) };
    const { lat, lng, written } = found[0];
    return save({ lat, lng, address: written }, laterThan(at, tookMs));
  }
  const query = new URLSearchParams({ deviceId, unsentFor: String(waitedSince(at).unsentFor) });
  return tellBackend(`saved-places/${encodeURIComponent(type)}?${query}`, { method: 'DELETE' });
}

/** Those of the profile page, with what the backend doesn't know yet. Rejects without an answer. */
export async function profilePagePlaces(): Promise<KeptPlace[]> {
  const { places = [] } = await askAsDriver<{ places?: KeptPlace[] }>(`saved-places/list?deviceId=${encodeURIComponent(getDeviceId())}`, asking);
  const changed = waiting('profile place').map(({ of: type, told }) => ({ type, ...(told as Noted) }));
  const others = places.filter(({ type }) => !changed.some((place) => place.type === type));
  const kept = changed.filter((place): place is typeof place & { address: string } => place.address !== null);
  return [...kept.map((place) => whereItWas(place, places.find(({ type }) => type === place.type))), ...others];
}

/** From the one-page app, on this phone or another one of the driver. */
export async function onePagePlace(type: FixedPlace): Promise<KeptPlace | null> {
  const own = placeOfType(placesOnPhone(), type);
  return own ?? placeOfType((await askAsDriver<{ savedPlaces?: KeptPlace[] }>('user/profile', asking)).savedPlaces, type);
}

/** For a page that keeps none itself. */
export const ownPlace = async (type: FixedPlace): Promise<KeptPlace | null> =>
  placeOfType(await profilePagePlaces(), type) ?? onePagePlace(type);
