import type { DirectionsResponse } from '../navigation/published.ts';

declare global {
  interface Window {
    /** The route adapter of the pages that have one; of the options it sends the heading and the preferences. */
    ktFetchRoute?: (
      fromLat: number,
      fromLng: number,
      toLat: number,
      toLng: number,
      options?: { heading?: number | null },
    ) => Promise<DirectionsResponse>;
  }
}
