import { findAddress } from '../../browser/find-address.ts';
import { kt2 } from '../../browser/kt2.ts';
import { outside } from '../../browser/page/addresses.ts';
import type { KeptPlace } from '../../browser/records/fixed-places.ts';
import { askWhich } from '../../browser/records/place-position.ts';
import { askJson } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import type { LatLng } from '../../lib/geo.ts';
import { lacksAddress, type Meant, placesMeant } from '../../lib/places/saved-address.ts';

const UNNAMED = 'Selected';
const FOUND_WITHIN_MS = 15_000;

interface Geocoded {
  features?: Array<{ center?: number[] }>;
}

const textOf = (element: HTMLElement, part: string) => element.querySelector(`.kt-profile-saved-card-${part}`)?.textContent?.trim();

/** Null when the element tells of no place. */
function placeOf({ dataset }: HTMLElement): LatLng | null {
  const [lat, lng] = [Number(dataset['lat'] ?? NaN), Number(dataset['lng'] ?? NaN)];
  return Number.isFinite(lat) && Number.isFinite(lng) && (lat || lng) ? { lat, lng } : null;
}

/** Without the vendor's token our own place search knows most places, around the driver. */
async function findPlace({ name = '', address = '' }: KeptPlace): Promise<Meant[]> {
  const token = kt2().mapboxToken || window.MAPBOX_TOKEN;
  const from = driverPlace();
  if (!from?.lat) throw new Error('no position');
  if (!token) return findAddress(address || name, from);
  const at = await geocode([address, name].filter(Boolean).join(' '), token);
  return placesMeant(address || name, [{ ...at, name: address || name }], from);
}

function centreOf({ features }: Geocoded): LatLng {
  const [lng, lat] = features?.[0]?.center ?? [];
  if (typeof lng !== 'number' || typeof lat !== 'number') throw new Error('nothing found');
  return { lat, lng };
}

async function geocode(query: string, token: string): Promise<LatLng> {
  const params = new URLSearchParams({ limit: '1', access_token: token });
  const address = `${outside.mapboxApi}/geocoding/v5/mapbox.places/${encodeURIComponent(query)}.json?${params}`;
  return centreOf(await askJson<Geocoded>(address, { timeoutMs: FOUND_WITHIN_MS, mustSucceed: true }));
}

const toast = (text: string) => kt2().hudShowToast?.(text);

/** Where a saved place is of which only the words are known: the driver tells whether it is that one, or hears that nobody knows. */
export async function locatePlace(place: KeptPlace): Promise<LatLng | null> {
  toast('Finding saved place…');
  try {
    const found = await findPlace(place);
    if (!found.length) throw new Error('nothing found');
    return askWhich(place, found);
  } catch (error) {
    console.warn('[ActionRouter] saved place geocode failed', error);
    toast('Could not locate saved place');
    return null;
  }
}

/** Hands a saved or recent place on; one without a position is looked up first, and then knows it. */
export async function selectPlace(element: HTMLElement): Promise<void> {
  const name = textOf(element, 'name') || element.dataset['name'] || UNNAMED;
  const address = textOf(element, 'address') || element.dataset['address'] || '';
  let place = placeOf(element);
  if (!place) {
    if (lacksAddress({ name, address }) || (!address && name === UNNAMED)) {
      toast('Saved place needs an address');
      return;
    }
    place = await locatePlace({ id: element.dataset['placeId'], name, address });
    if (!place) return;
    Object.assign(element.dataset, { lat: place.lat, lng: place.lng });
  }
  kt2().searchSelectPlace?.({ name, address, lat: place.lat, lng: place.lng });
}
