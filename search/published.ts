import type { LatLng } from '../lib/geo.ts';
import type { GeocodeFeature } from './geocode.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Shows what a search finds. */
    searchQuery?: (query: string) => void;
    /** Starts a route to a place without another question. */
    searchExecuteAutoNav?: (place: LatLng & { name: string; address: string }, greeting?: string, isWanted?: () => boolean) => Promise<unknown>;
  }
}

declare global {
  interface Window {
    ktSearchGeocode?: (query: string, lat?: number, lng?: number) => Promise<{ features: GeocodeFeature[] }>;
  }
}
