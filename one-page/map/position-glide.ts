/*
 * Publishes on KT2 how to move the driver's mark and how to ask where it is.
 */
import { kt2 } from '../../browser/kt2.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { placeDriver } from './driver-mark.ts';
import { publishShownPlace } from './shown-place.ts';

/** Puts the driver somewhere at once; the camera carries the movement. */
export function installPositionGlide(): void {
  const shared = kt2();
  shared.smoothGlideTo = (givenLat, givenLng) => {
    const [lat, lng] = [Number(givenLat), Number(givenLng)];
    // Unusable coordinates, or no map yet, leave the last place standing.
    if (!Number.isFinite(lat) || !Number.isFinite(lng) || !shellMap(['KT_V2_MAP', 'KT2.map'])) return;
    placeDriver({ lat, lng });
    shared.lanePosition = publishShownPlace({ lat, lng });
  };
  // Before anything has been shown, the plain fix answers.
  shared.getSmoothPosition = () => shared.displayPosition ?? shared.gpsPosition;
  console.log('[KT2] Smooth location glide controller active');
}
