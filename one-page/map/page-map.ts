import type { Map as MapInstance } from 'maplibre-gl';
import { byId } from '../../browser/dom.ts';
import { startPositions } from '../../browser/gps-owner.ts';
import { kt2 } from '../../browser/kt2.ts';
import { createMap, loadMapLibrary } from '../../browser/map-library.ts';
import { storedPosition } from '../../browser/position.ts';
import { showToast } from '../../ui/toast.ts';
import { ownBaseMap } from './base-map.ts';
import { keepDriverDrawn, placeDriver } from './driver-mark.ts';

/*
 * Differs from the main map page: the map is published under the names by which this page's modules look for it, may lean
 * as far as the chase camera wants, and keeps its picture for those who file one.
 */

const NO_PERMISSION = "Korvel can't see where you are. Allow location for this app.";
const waiting: Array<(map: MapInstance) => void> = [];

/** Does work that needs the map as soon as there is one; never on a phone that can't draw it. */
export function whenMapExists(work: (map: MapInstance) => void): void {
  const { map } = kt2();
  if (map) work(map);
  else waiting.push(work);
}

function lastPosition(): [number, number] | null {
  const { gpsPosition } = kt2();
  const { lat, lng } = gpsPosition ?? storedPosition() ?? {};
  return Number(lat) && Number(lng) ? [Number(lng), Number(lat)] : null;
}

async function openMap(): Promise<void> {
  try {
    const library = await loadMapLibrary();
    const center = lastPosition();
    const map = createMap(library, {
      container: 'kt-map-container',
      center: center ?? [0, 20],
      zoom: center ? 16.5 : 2,
      pitch: center ? 45 : 0,
      // The library clamps to 60 otherwise.
      maxPitch: 85,
      canvasContextAttributes: { antialias: true, preserveDrawingBuffer: true },
    });
    ownBaseMap(map);
    window.KT_V2_MAP = kt2().map = map;
    keepDriverDrawn(map, (element) => new library.Marker({ element, pitchAlignment: 'map', rotationAlignment: 'map' }));
    for (const work of waiting.splice(0)) work(map);
  } catch (error) {
    console.error('[KT2 map] no map', error);
    byId('kt-map-notice')?.removeAttribute('hidden');
  }
}

/** Opens the map where the driver was last and looks for where they are now. */
export function installPageMap(): void {
  let isKnown = false;
  const first = (lat: number, lng: number) => {
    if (!isKnown) whenMapExists((map) => map.jumpTo({ center: [lng, lat], zoom: 17, pitch: 45 }));
    isKnown = true;
    placeDriver({ lat, lng });
  };
  void openMap();
  startPositions({
    isPositionKnown: () => isKnown,
    onFirstReading: first,
    onFix: ({ lat, lng }) => isKnown || first(lat, lng),
    onForbidden: () => showToast(NO_PERMISSION, { ms: 8000, isWarning: true }),
  });
}
