import { type FoundPlace, type Meant, placesMeant, type Whereabouts } from '../lib/places/saved-address.ts';
import { askJson } from './requests.ts';

const ANSWER_WITHIN_MS = 8000;
/** Their home may be in another town. */
const RADIUS_M = 160_000;

/** The places that a driver's own address may mean, seen from where they are. Rejects without an answer. */
export async function findAddress(address: string, from: Whereabouts): Promise<Meant[]> {
  const query = new URLSearchParams({ q: address, lat: String(from.lat), lng: String(from.lng), radius: String(RADIUS_M) });
  const path = `/api/korvel-tambo/search/suggest?${query}`;
  const { results = [] } = await askJson<{ results?: FoundPlace[] }>(path, { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
  return placesMeant(address, results, from);
}
