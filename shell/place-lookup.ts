import { whenBack } from '../browser/page/when-back.ts';
import { locateOwnPlaces } from '../browser/records/place-position.ts';
import { driverPlace } from '../browser/weak-signal.ts';

/** Home may have been saved before the phone knew where it was, or without a connection. */
export function installPlaceLookup(): void {
  const look = () => {
    const { lat, lng } = driverPlace() ?? {};
    if (lat && lng) void locateOwnPlaces({ lat, lng });
  };
  window.addEventListener('kt:gps', ({ detail: { lat, lng } }) => void locateOwnPlaces({ lat, lng }), { once: true });
  whenBack(look);
}
