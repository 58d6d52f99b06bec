import { outside } from '../../browser/addresses.ts';
import { askJson } from '../../browser/requests.ts';
import type { LatLng } from '../../lib/geo.ts';
import { app } from './app.ts';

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

async function geocode(query: string, token: string): Promise<LatLng> {
  const params = new URLSearchParams({ limit: '1', access_token: token });
  const address = `${outside.mapboxApi}/geocoding/v5/mapbox.places/${encodeURIComponent(query)}.json?${params}`;
  const { features } = await askJson<Geocoded>(address, { timeoutMs: FOUND_WITHIN_MS, mustSucceed: true });
  const [lng, lat] = features?.[0]?.center ?? [];
  if (typeof lng !== 'number' || typeof lat !== 'number') throw new Error('nothing found');
  return { lat, lng };
}

/** Hands a saved or recent place on; one without a position is looked up first, and then knows it. */
export async function selectPlace(element: HTMLElement): Promise<void> {
  const toast = (text: string) => app().hudShowToast?.(text);
  const name = textOf(element, 'name') || element.dataset['name'] || 'Selected';
  const address = textOf(element, 'address') || element.dataset['address'] || '';
  let place = placeOf(element);
  if (!place) {
    const token = app().mapboxToken || (window as { MAPBOX_TOKEN?: string }).MAPBOX_TOKEN;
    const query = [address, name].filter(Boolean).join(' ').trim();
    if (!token || !query) {
      toast('Saved place needs an address');
      return;
    }
    toast('Finding saved place…');
    try {
      place = await geocode(query, token);
    } catch (error) {
      console.warn('[ActionRouter] saved place geocode failed', error);
      toast('Could not locate saved place');
      return;
    }
    Object.assign(element.dataset, { lat: place.lat, lng: place.lng });
  }
  app().searchSelectPlace?.({ name, address, ...place });
}
