import type { DirectionsResponse } from '../navigation/published.ts';

/** Asks for a route between two points; of the options it sends the heading and the preferences. */
export type RouteAdapter = (
  fromLat: number,
  fromLng: number,
  toLat: number,
  toLng: number,
  options?: { heading?: number | null },
) => Promise<DirectionsResponse>;

declare global {
  interface Window {
    /** Only some pages have one. */
    ktFetchRoute?: RouteAdapter;
  }
}
