/*
 * Shows the route on the map as one GeoJSON source with two line layers: a first drawing adds
 * them, later ones only exchange the points, and erasing takes them away.
 */
import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { isPosition, type LngLat } from '../lib/geo.ts';

const SOURCE = 'kt-route';
const LINE = 'kt-route-line';
const GLOW = 'kt-route-glow';

/**
 * Widths between the zoom levels are interpolated: with 8, 16 and 24, zoom 15.5 lies halfway from
 * 14 to 17 and gives 12 pixels.
 */
const widthAt = (near: number, nearer: number, nearest: number) =>
  ['interpolate', ['linear'], ['zoom'], 14, near, 17, nearer, 19, nearest] as ['interpolate', ['linear'], ['zoom'], ...number[]];

/** The style's sources and layers can be changed. `isStyleLoaded` also waits for every tile, which a moving map hardly ever has. */
export function hasStyle(map: MapInstance): boolean {
  return Boolean(map.getStyle());
}

export function drawRoute(map: MapInstance | null | undefined, points: LngLat[]): void {
  if (!map) return;
  const line: GeoJSON.Feature = {
    type: 'Feature',
    properties: {},
    geometry: { type: 'LineString', coordinates: points.filter(isPosition) },
  };
  const source = map.getSource<GeoJSONSource>(SOURCE);
  if (source) {
    source.setData(line);
    return;
  }
  map.addSource(SOURCE, { type: 'geojson', data: line });
  // The glow is added first, so it lies under the line.
  map.addLayer({
    id: GLOW,
    type: 'line',
    source: SOURCE,
    paint: { 'line-color': 'rgba(168,85,247,0.28)', 'line-blur': 8, 'line-width': widthAt(18, 30, 42) },
  });
  map.addLayer({
    id: LINE,
    type: 'line',
    source: SOURCE,
    layout: { 'line-join': 'round', 'line-cap': 'round' },
    paint: { 'line-color': '#a855f7', 'line-width': widthAt(8, 16, 24) },
  });
}

export function eraseRoute(map: MapInstance | null | undefined): void {
  // The layers go first, since MapLibre doesn't remove a source that a layer still uses.
  for (const layer of [LINE, GLOW]) if (map?.getLayer(layer)) map.removeLayer(layer);
  if (map?.getSource(SOURCE)) map.removeSource(SOURCE);
}
