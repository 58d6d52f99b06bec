import { findAddress } from '../../browser/find-address.ts';
import { type KeptPlace, ownPlace } from '../../browser/records/fixed-places.ts';
import { keepPosition } from '../../browser/records/place-position.ts';
import type { LatLng } from '../../lib/geo.ts';
import { askWhether, type Meant } from '../../lib/saved-address.ts';
import type { DriveDestination } from '../state/route.ts';

type Own = 'home' | 'work';
/** Whoever says so means their own. */
export const ownNamed = (query: string) => /^(?:my )?(home|work)$/i.exec(query)?.[1]?.toLowerCase() as Own | undefined;

/** What the driver is asked beside the ways to a place that was saved by its address alone. */
const questions = new WeakMap<DriveDestination, { text: string; place: KeptPlace; found: Meant }>();
export const questionAbout = (dest: DriveDestination) => questions.get(dest)?.text;
/** Whoever asks again has not meant the one before. */
let asked = 0;

/** Home or work as the driver saved it; null when they haven't, or when nobody knows the address. */
export async function findOwn(type: Own, at: LatLng): Promise<DriveDestination | null> {
  const place = await ownPlace(type);
  const name = type === 'home' ? 'Home' : 'Work';
  if (place?.lat && place.lng) return { lat: place.lat, lng: place.lng, name };
  const maybe = place?.address ? await findAddress(place.address, at) : [];
  const found = maybe[asked % maybe.length];
  if (!place || !found) return null;
  asked += 1;
  const dest = { lat: found.lat, lng: found.lng, name };
  questions.set(dest, { text: askWhether(name, found), place, found });
  return dest;
}

/** Who sets out has said yes, and is never asked again. */
export function keepOwn(dest: DriveDestination): void {
  const question = questions.get(dest);
  if (question) void keepPosition(question.place, question.found);
  questions.delete(dest);
}
