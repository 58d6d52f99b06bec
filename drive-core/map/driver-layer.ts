import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { LngLat } from '../../lib/geo.ts';
import type { MapEngine } from './engine-state.ts';

const SOURCE = 'user-position';
const VIOLET = '#7b18ff';

const feature = (coordinates: LngLat): GeoJSON.Feature => ({ type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates } });

function draw(engine: MapEngine, map: MapInstance, at: LngLat): void {
  try {
    if (!map.getSource(SOURCE)) map.addSource(SOURCE, { type: 'geojson', data: feature(at) });
    // On a leaning map they stay round.
    const upright = { 'circle-color': VIOLET, 'circle-pitch-alignment': 'viewport' } as const;
    if (!map.getLayer(`${SOURCE}-glow`)) {
      const paint = { ...upright, 'circle-radius': 18, 'circle-opacity': 0.22, 'circle-blur': 1.2 };
      map.addLayer({ id: `${SOURCE}-glow`, type: 'circle', source: SOURCE, paint });
    }
    if (!map.getLayer(`${SOURCE}-dot`)) {
      const paint = { ...upright, 'circle-radius': 9, 'circle-stroke-width': 2.5, 'circle-stroke-color': '#fff' };
      map.addLayer({ id: `${SOURCE}-dot`, type: 'circle', source: SOURCE, paint });
    }
    kt2().userMarker = { _isGLLayer: true };
    engine.positionLayerReady = true;
  } catch (error) {
    console.warn('[KTMap] GL position layer init failed:', (error as Error).message);
    engine.positionLayerReady = false;
  }
}

/** Shows the driver where `userPos` says. */
export function updateUserMarker(engine: MapEngine): void {
  const { map, userPos } = engine;
  if (!map || !userPos) return;
  try {
    const source = map.getSource<GeoJSONSource>(SOURCE);
    if (engine.positionLayerReady && source) {
      source.setData(feature(userPos));
      announce('kt:gps:move', { lat: userPos[1], lng: userPos[0], speed: kt2().currentSpeedMph ?? 0 });
    } else if (map.isStyleLoaded()) {
      draw(engine, map, userPos);
    }
  } catch {
    console.warn('[KTMap] marker update failed');
  }
}

/** A new style takes the driver away with the old one. */
export function keepUserMarker(engine: MapEngine, map: MapInstance): void {
  map.on('style.load', () => {
    engine.positionLayerReady = false;
    const { displayPosition } = kt2();
    const at: LngLat | null = displayPosition ? [displayPosition.lng, displayPosition.lat] : engine.userPos;
    if (at) draw(engine, map, at);
  });
}
