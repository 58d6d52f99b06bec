import { deviceStore } from '../storage.ts';

/** Lists that the one-page app and its older scripts keep on the device. */
export const PLACES_KEY = 'kt_saved_places';
export const RECENT_KEY = 'kt_recent_searches';

export interface SavedPlace {
  id: string;
  type: string;
  icon: string;
  name: string;
  address: string;
  lat: number | null;
  lng: number | null;
  /** ISO text. */
  createdAt?: string;
}

/** A place as any of its writers left it. */
export type GivenPlace = Partial<SavedPlace> & { label?: string; place_name?: string; center?: number[] };

/** One entry that is none must not cost the driver all others. */
export function readList<T>(key: string): T[] {
  const stored = deviceStore.readJson<unknown>(key);
  return Array.isArray(stored) ? stored.filter((item) => item && typeof item === 'object') : [];
}
