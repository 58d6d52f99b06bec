import { whenBack } from '../browser/page/when-back.ts';
import { locateOwnPlaces } from '../browser/records/place-position.ts';
import { driverPlace } from '../browser/weak-signal.ts';
import type { LatLng } from '../lib/geo.ts';

const TRY_AGAIN_MS = 30_000;

/** Home may have been saved before the phone knew where it was, or without a connection. */
export function installPlaceLookup(): void {
  let nextAt = 0;
  const look = async ({ lat, lng }: LatLng) => {
    nextAt = Infinity;
    // With a later position, once somebody answers again.
    await locateOwnPlaces({ lat, lng }).catch(() => void (nextAt = Date.now() + TRY_AGAIN_MS));
  };
  window.addEventListener('kt:gps', ({ detail }) => void (Date.now() >= nextAt && look(detail)));
  whenBack(() => {
    const place = driverPlace();
    if (place?.lat) void look(place);
  });
}
