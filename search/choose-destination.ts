/*
 * Turns a tapped place into a destination, stores it and opens the route picker. A place without a
 * position, a full storage or a missing connection each end in a message, and the driver stays on
 * the page.
 */
import { pageAddress } from '../browser/page/addresses.ts';
import { leaveFor } from '../browser/page/leave-page.ts';
import { storePick } from '../browser/records/destination-pick.ts';
import type { LatLng } from '../lib/geo.ts';
import type { PickedDestination } from '../lib/picker-state.ts';
import { placePosition } from '../lib/places/place-position.ts';
import { whyNotKept } from '../ui/not-kept.ts';
import { showToast } from '../ui/toast.ts';
import type { PlaceItem } from './place.ts';
import { saveRecent } from './recents.ts';

const NOTICE_MS = 5000;

/**
 * Text such as "3.2", NaN and infinity become null, so what reads the destination gets a finite
 * number or nothing.
 */
const numberOrNull = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null);

/**
 * The longitude is given as both `lng` and `lon`. A place without a name or address still gets a
 * name, "Destination", and an empty address.
 */
export function toDestination(place: PlaceItem & { display_name?: string }, at: LatLng): PickedDestination {
  return {
    name: place.name || place.display_name || 'Destination',
    address: place.address || place.name || '',
    ...at,
    lon: at.lng,
    type: place.type || 'place',
    distanceMiles: numberOrNull(place.distanceMiles),
    durationMinutes: numberOrNull(place.durationMinutes),
  };
}

/** Hands a place over to the route picker. */
export async function chooseDestination(place: PlaceItem): Promise<void> {
  const at = placePosition(place);
  if (!at) {
    showToast("We don't know exactly where this place is, so there's no route to it. Please pick another one.", { ms: NOTICE_MS, isWarning: true });
    return;
  }
  const destination = toDestination(place, at);
  saveRecent(destination);
  // Stored before the page is left, so a failure can still be told here, for 10 seconds instead of
  // 5. The place is already among the recents by then.
  if (!storePick(destination)) {
    const full = 'This phone is out of storage. Please delete something, then tap the place again.';
    showToast(whyNotKept(full), { ms: 2 * NOTICE_MS, isWarning: true });
    return;
  }
  const isLeaving = await leaveFor(pageAddress('route-picker'));
  if (!isLeaving) showToast("No connection. Tap the place again when you're back online.", { ms: NOTICE_MS, isWarning: true });
}
