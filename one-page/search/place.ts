import type { Destination } from '../../lib/route/route-record.ts';

/** A place as the search service, a geocoder or an older record gives it. */
export interface GivenPlace {
  /** Of a saved place. */
  id?: string;
  type?: string;
  label?: string;
  name?: string;
  place_name?: string;
  text?: string;
  address?: string;
  lat?: number | string | null;
  lng?: number | string | null;
  center?: number[];
  /** From the driver, as the search service gives it. */
  distanceMiles?: number;
}

export const nameOf = ({ name, place_name }: GivenPlace) => name || place_name || '';
export const addressOf = ({ address, place_name }: GivenPlace) => address || place_name || '';

/** Where the driver can be taken, or null for a place without a position; a coordinate of 0 counts as none. */
export function destinationOf(place: GivenPlace): Destination | null {
  const lat = Number.parseFloat(String(place.lat || place.center?.[1] || 0));
  const lng = Number.parseFloat(String(place.lng || place.center?.[0] || 0));
  if (!lat || !lng) return null;
  return { name: nameOf(place) || place.text || 'Destination', lat, lng, address: addressOf(place) };
}
