import type { Map as MapInstance } from 'maplibre-gl';
import { byId } from '../../browser/dom.ts';
import { startPositions } from '../../browser/gps-owner.ts';
import { kt2 } from '../../browser/kt2.ts';
import { createMap, loadMapLibrary, type MapLibrary } from '../../browser/map/map-library.ts';
import { storedPosition } from '../../browser/position.ts';
import { showNoMap, tellLostStreets } from '../../ui/map-notice.ts';
import { ownBaseMap } from './base-map.ts';
import { keepDriverDrawn, placeDriver } from './driver-mark.ts';
import { showDriverSpeed } from './speed.ts';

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

const LOAD_AGAIN_MS = 10_000;

async function openMap(): Promise<void> {
  const notice = byId('kt-map-notice');
  const library = await loadMapLibrary().catch((error: unknown) => showNoMap(notice, error, true));
  if (!library) {
    // A lost request mustn't cost the map for the whole drive.
    setTimeout(() => void openMap(), LOAD_AGAIN_MS);
    return;
  }
  notice?.setAttribute('hidden', '');
  try {
    create(library);
  } catch (error) {
    showNoMap(notice, error);
  }
}

function create(library: MapLibrary): void {
  const center = lastPosition();
  const map = createMap(library, {
    container: 'kt-map-container',
    center: center ?? [0, 20],
    zoom: center ? 16.5 : 2,
    pitch: center ? 45 : 0,
    // The library clamps to 60 otherwise.
    maxPitch: 85,
    canvasContextAttributes: { antialias: true, preserveDrawingBuffer: true },
    tellLost: tellLostStreets,
  });
  ownBaseMap(map);
  window.KT_V2_MAP = kt2().map = map;
  keepDriverDrawn(map, (element) => new library.Marker({ element, pitchAlignment: 'map', rotationAlignment: 'map' }));
  for (const work of waiting.splice(0)) work(map);
}

/** Opens the map where the driver was last and looks for where they are now. */
export function installPageMap(): void {
  void openMap();
  startPositions({
    // The first fix counts however weak it is: search and routes begin there.
    isPositionKnown: () => kt2().gpsPosition !== undefined,
    onFirstReading: (lat, lng) => placeDriver({ lat, lng }),
    onWeakSpeed: showDriverSpeed,
    // The notice stays until the driver has allowed the position.
    onForbidden: () => window.ktBubble?.(NO_PERMISSION),
    onAllowed: () => window.ktBubbleClear?.(),
  });
}
