/*
 * Types the optional window function that answers a query with geocoded features.
 */
import type { GeocodeFeature } from './geocode.ts';

declare global {
  interface Window {
    ktSearchGeocode?: (query: string, lat?: number, lng?: number) => Promise<{ features: GeocodeFeature[] }>;
  }
}
