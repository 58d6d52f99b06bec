import { hasPosition, type LatLng } from '../../lib/geo.ts';
import { loadMapLibrary } from '../../browser/map/map-library.ts';
import { drive } from '../state/drive.ts';
import type { MapEngine } from './engine-state.ts';

const FLIGHT = { zoom: 15, duration: 1500 };

function createMark(): HTMLElement {
  const element = document.createElement('div');
  element.className = 'kt-destination-mark';
  return element;
}

async function renderDestination(engine: MapEngine, { lat, lng }: LatLng): Promise<void> {
  const { map } = engine;
  if (!map) return;
  const { Marker } = await loadMapLibrary();
  if (engine.destMarker) engine.destMarker.setLngLat([lng, lat]);
  else engine.destMarker = new Marker({ element: createMark() }).setLngLat([lng, lat]).addTo(map);
  // On the way there the map stays with the driver.
  if (!engine.ktRouteActive) map.flyTo({ center: [lng, lat], ...FLIGHT });
}

/** Marks where the drive goes to, else the place that another page has left as the destination. */
export function checkRouteRender(engine: MapEngine): void {
  if (!engine.initDone) return;
  const left = window.KTRuntime?.read().destination as Partial<LatLng> | null | undefined;
  const destination = drive.navigating ? drive.route?.dest : left;
  if (!hasPosition(destination)) {
    engine.destMarker?.remove();
    engine.destMarker = null;
  } else if (engine.destMarker?.getLngLat().lng !== destination.lng) {
    void renderDestination(engine, destination);
  }
}
