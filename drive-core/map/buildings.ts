/*
 * Adds a layer of raised building shapes to the map, and lets the map go on without it if that
 * fails.
 */
import type { Map as MapInstance } from 'maplibre-gl';

const LAYER = 'kt-3d-buildings';

/** Raises the houses along the road, below all names. */
export function raiseBuildings(map: MapInstance): void {
  if (map.getLayer(LAYER)) return;
  try {
    // Inserting below the first layer with text keeps the names readable. A style without one
    // gives undefined, and the houses go on top.
    const names = map.getStyle().layers.find((layer) => layer.type === 'symbol' && layer.layout?.['text-field']);
    map.addLayer(
      {
        id: LAYER,
        type: 'fill-extrusion',
        source: 'openmaptiles',
        'source-layer': 'building',
        minzoom: 14,
        paint: {
          'fill-extrusion-color': '#9aa0aa',
          'fill-extrusion-opacity': 0.58,
          'fill-extrusion-height': ['coalesce', ['get', 'render_height'], 6],
          'fill-extrusion-base': ['coalesce', ['get', 'render_min_height'], 0],
        },
      },
      names?.id,
    );
  } catch (error) {
    console.warn('[KTMap] 3D buildings unavailable:', (error as Error).message);
  }
}
