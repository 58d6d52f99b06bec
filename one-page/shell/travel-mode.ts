import { kt2 } from '../../browser/kt2.ts';

/** The chase camera knows the way to travel by another name, and the phone remembers it. */
export function installTravelMode(): void {
  const shared = kt2();
  const set = shared.setTransportMode;
  shared.travelMode = shared.transportMode;
  shared.setTransportMode = (mode) => {
    shared.travelMode = mode;
    set?.(mode);
    try {
      shared.store?.saveTransportMode(mode);
    } catch (error) {
      // On a full phone it holds until the page is left.
      console.warn('[TravelMode] not kept', error);
    }
  };
}
