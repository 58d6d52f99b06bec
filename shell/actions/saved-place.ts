import { kt2 } from '../../browser/kt2.ts';
import { outside } from '../../browser/page/addresses.ts';
import { askJson } from '../../browser/requests.ts';
import type { LatLng } from '../../lib/geo.ts';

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
async function findPlace(name: string, address: string): Promise<LatLng> {
  const token = kt2().mapboxToken || window.MAPBOX_TOKEN;
  if (token) return geocode([address, name].filter(Boolean).join(' '), token);
  const { lat, lng } = kt2().gpsPosition ?? {};
  return centreOf((await window.ktSearchGeocode?.(address || name, lat, lng)) ?? {});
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

/** Where a place is of which only the words are known. When nobody knows, the driver hears of it. */
export async function locatePlace(name: string, address: string): Promise<LatLng | null> {
  toast('Finding saved place…');
  try {
    return await findPlace(name, address);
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
    if (!address && name === UNNAMED) {
      toast('Saved place needs an address');
      return;
    }
    place = await locatePlace(name, address);
    if (!place) return;
    Object.assign(element.dataset, { lat: place.lat, lng: place.lng });
  }
  kt2().searchSelectPlace?.({ name, address, ...place });
}
