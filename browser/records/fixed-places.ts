import { FIXED_TYPES, type FixedPlace, isFixed } from '../../lib/places/home-and-work.ts';
import { type Change, laterThan } from '../../lib/outbox.ts';
import type { LatLng } from '../../lib/geo.ts';
import { type Located, type Meant, whereItWas } from '../../lib/places/saved-address.ts';
import { askAsDriver, tellBackend } from '../driver-requests.ts';
import { findAddress } from '../find-address.ts';
import { getDeviceId } from './device-id.ts';
import { isSignedIn } from './driver-name.ts';
import type { SavedPlace } from './one-page-lists.ts';
import { changeFixed, hasSharedPlaces, learnPosition, placesOnPhone, shareWithAccount } from './one-page-places.ts';
import { isWaiting, note, waitedSince, waiting } from './outbox.ts';

/* The profile page's places. Two of them, Home and Work, are the one-page app's as well. */

/** Sometimes no more than an address, and that as the driver has typed it. */
export interface KeptPlace extends Located {
  /** Those of the one-page app have one. */
  id?: string;
  type?: string;
  label?: string;
}

const ANSWER_WITHIN_MS = 8000;
/** Whose phone knows the way waits no longer for news of it. */
const NEWS_WITHIN_MS = 2000;

const asking = { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true };

const placeOnPhone = (type: FixedPlace) => placesOnPhone().find((place) => place.type === type);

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

/** Keeps what the driver says of one of the profile page's places. Of the others only the backend has a record. */
export function changeProfilePlace(type: string, place: Noted): void {
  const { address, lat, lng } = place;
  if (isFixed(type)) changeFixed(type, address === null ? null : { address, lat, lng });
  note('profile place', type, place);
}

export interface PlaceAnswer {
  ok?: boolean;
  /** What the driver may mean, where that isn't sure. */
  maybe?: Meant[];
}

/** Null when it was refused. */
export async function sendProfilePlace([change]: [Change]): Promise<PlaceAnswer | null> {
  const answer = await tellPlace(change);
  // The phone's list has to agree with the account's on it, or a later removal elsewhere would make it look new here.
  if (isFixed(change.of)) note('places', 'places');
  return answer;
}

async function tellPlace({ of: type, at, told }: Change): Promise<PlaceAnswer | null> {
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
    const kept = await save({ lat, lng, address: written }, laterThan(at, tookMs));
    if (isFixed(type)) learnPosition(type, address, { lat, lng, address: written });
    return kept;
  }
  const query = new URLSearchParams({ deviceId, unsentFor: String(waitedSince(at).unsentFor) });
  return tellBackend(`saved-places/${encodeURIComponent(type)}?${query}`, { method: 'DELETE' });
}

/** Those of the profile page, with what the backend doesn't know yet. Rejects without an answer. */
export async function profilePagePlaces(): Promise<KeptPlace[]> {
  // Earlier versions kept some on the phone alone.
  if (!hasSharedPlaces()) await shareWithAccount().catch(() => {});
  const { places = [] } = await askAsDriver<{ places?: KeptPlace[] }>(`saved-places/list?deviceId=${encodeURIComponent(getDeviceId())}`, asking);
  const changed = new Map<string | undefined, KeptPlace | undefined>(
    waiting('profile place').map(({ of: type, told }) => {
      const { address, ...place } = told as Noted;
      return [type, address === null ? undefined : { type, ...place, address }];
    }),
  );
  for (const type of FIXED_TYPES) if (isWaiting('places', type)) changed.set(type, placeOnPhone(type));
  const kept = [...changed.values()].flatMap((place) => (place ? whereItWas(place, places.find(({ type }) => type === place.type)) : []));
  return [...kept, ...places.filter(({ type }) => !changed.has(type))];
}

/** Where a driver can be taken to: their Home or Work, in whichever app and on whichever phone they saved it last. */
export async function ownPlace(type: FixedPlace): Promise<KeptPlace | null> {
  const own = placesOnPhone();
  const placeIn = (places: SavedPlace[]) => places.find((place) => place.type === type);
  const waitMs = placeIn(own)?.lat ? NEWS_WITHIN_MS : ANSWER_WITHIN_MS;
  let isTheirs = true;
  const take = ({ signedIn }: { signedIn?: boolean }) => void (isTheirs = signedIn !== false || !isSignedIn());
  const places = await new Promise<SavedPlace[]>((resolve, reject) => {
    setTimeout(reject, waitMs, new Error('no answer in time'));
    shareWithAccount(take, resolve).catch(reject);
  }).catch((error: unknown) => {
    // Who has found a lost phone is told of none.
    if (!isTheirs) return [];
    // Without an answer the phone's own leads there all the same.
    if (!placeIn(own)) throw error;
    return own;
  });
  const place = placeIn(places);
  return place?.lat || place?.address ? place : null;
}
