import { findAddress } from '../../browser/find-address.ts';
import { type KeptPlace, ownPlace } from '../../browser/records/fixed-places.ts';
import { keepPosition, needsNoQuestion } from '../../browser/records/place-position.ts';
import type { LatLng } from '../../lib/geo.ts';
import { askWhether, type Meant } from '../../lib/places/saved-address.ts';
import type { DriveDestination } from '../state/route.ts';

type Own = 'home' | 'work';
/** Whoever says so means their own. */
export const ownNamed = (query: string) => /^(?:my )?(home|work)$/i.exec(query)?.[1]?.toLowerCase() as Own | undefined;

/** What the driver is asked beside the ways to a place that was saved by its address alone. */
interface Question {
  text: string;
  place: KeptPlace;
  found: Meant;
  /** Of those that the address may mean. */
  number: number;
}
const questions = new WeakMap<DriveDestination, Question>();
export const questionAbout = (dest: DriveDestination) => questions.get(dest)?.text;

/** How many they have been asked about, by address. */
const asked = new Map<string, number>();
const keyOf = ({ type, address }: KeptPlace) => `${type} ${address}`;

/** The question as it is put to the driver. Whoever looks for their home again after that has not meant this one. */
export function putQuestion(dest: DriveDestination): string | undefined {
  const question = questions.get(dest);
  if (question) asked.set(keyOf(question.place), question.number + 1);
  return question?.text;
}

/** A title and a line. */
type Told = [title: string, line: string];

/** Home or work as the driver saved it, else what to tell them. */
export async function findOwn(type: Own, at: LatLng): Promise<DriveDestination | Told> {
  const place = await ownPlace(type);
  const name = type === 'home' ? 'Home' : 'Work';
  if (place?.lat && place.lng) return { lat: place.lat, lng: place.lng, name };
  if (!place?.address) return [`No ${type} address found`, 'Save one in your places.'];
  const maybe = await findAddress(place.address, at);
  const number = (asked.get(keyOf(place)) ?? 0) % maybe.length;
  const found = maybe[number];
  if (!found) return [`Can't find ${place.address} from here`, `Check your ${type} address in your places.`];
  const dest = { lat: found.lat, lng: found.lng, name };
  if (needsNoQuestion(found)) void keepPosition(place, found);
  else questions.set(dest, { text: askWhether(name, found), place, found, number });
  return dest;
}

/** Who sets out has said yes, and is never asked again. */
export function keepOwn(dest: DriveDestination): void {
  const question = questions.get(dest);
  if (question) void keepPosition(question.place, question.found);
  questions.delete(dest);
}
