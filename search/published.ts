import type { RouteAdapter } from '../lib/directions.ts';

declare global {
  interface Window {
    /** Only some pages have one. */
    ktFetchRoute?: RouteAdapter;
  }
}
