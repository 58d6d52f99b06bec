import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import type { LngLat } from '../../lib/geo.ts';
import { LARGE_TILES } from '../../ui/route-drawing.ts';
import type { MapEngine } from './engine-state.ts';

const SOURCE = 'user-position';
const VIOLET = '#7b18ff';

/**
 * How the map moves to the driver's new place, and their mark with it: so it stays where it is on the screen. Following
 * them is what the map is for, also on phones that leave out animations.
 */
export const GLIDE = { duration: 400, easing: (part: number) => part, essential: true };
/** Each step keeps the map's worker busy; so small a one isn't seen. */
const STEP_MS = 60;

const feature = (coordinates: LngLat): GeoJSON.Feature => ({ type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates } });

function draw(engine: MapEngine, map: MapInstance, at: LngLat): void {
  try {
    if (!map.getSource(SOURCE)) map.addSource(SOURCE, { type: 'geojson', data: feature(at), ...LARGE_TILES });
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

let drawn: LngLat | null = null;
let gliding: ReturnType<typeof setInterval> | undefined;

function glideTo(to: LngLat, map: MapInstance): void {
  const from = drawn ?? to;
  const start = performance.now();
  const step = () => {
    // Behind the camera's picture the map stands still most of the time.
    const part = map.isMoving() ? Math.min(1, (performance.now() - start) / GLIDE.duration) : 1;
    drawn = [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part];
    map.getSource<GeoJSONSource>(SOURCE)?.setData(feature(drawn));
    if (part === 1) clearInterval(gliding);
  };
  clearInterval(gliding);
  gliding = setInterval(step, STEP_MS);
}

/** Shows the driver where `userPos` says. */
export function updateUserMarker(engine: MapEngine): void {
  const { map, userPos } = engine;
  if (!map || !userPos) return;
  try {
    if (engine.positionLayerReady && map.getSource(SOURCE)) {
      glideTo(userPos, map);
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
