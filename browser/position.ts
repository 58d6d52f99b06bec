import type { LatLng } from '../lib/geo.ts';

/** One reading of where the phone is, or null when it can't or mustn't tell. */
export function readPosition(options: PositionOptions): Promise<LatLng | null> {
  return new Promise((resolve) => {
    const geolocation = navigator.geolocation as Geolocation | undefined;
    if (!geolocation) {
      resolve(null);
      return;
    }
    geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      () => resolve(null),
      { enableHighAccuracy: true, ...options },
    );
  });
}
