import type { Map as MapInstance } from 'maplibre-gl';
import { kt2 } from '../../browser/kt2.ts';
import { isPosition, type LngLat } from '../../lib/geo.ts';
import type { AdaptedRoute } from '../../lib/route/directions.ts';
import { isDarkMap, ON_LIGHT } from '../../ui/route-drawing.ts';
import { whenMapExists } from '../map/page-map.ts';

/* Differs from the main map page: names and look of the line, and before a drive the whole of it is shown. */

const SOURCE = 'kt-active-route';
const layersOn = (isDark: boolean) => ({
  'kt-active-route-glow': { 'line-color': '#a855f7', 'line-width': 14, 'line-opacity': 0.45 },
  // The bright line would be lost on light streets.
  'kt-active-route-line': { 'line-color': isDark ? '#22d3ee' : ON_LIGHT.line, 'line-width': 7, 'line-opacity': 0.95 },
});
const LAYERS = Object.keys(layersOn(true));
/** Earlier versions drew these. */
const OLDER = { layers: ['route-line-layer', 'route-line-glow'], source: 'route-line' };

type Line = AdaptedRoute['geometry'];

function erase(map: MapInstance): void {
  for (const layer of [...OLDER.layers, ...LAYERS]) if (map.getLayer(layer)) map.removeLayer(layer);
  for (const source of [OLDER.source, SOURCE]) if (map.getSource(source)) map.removeSource(source);
}

function show(map: MapInstance, { coordinates }: Line): void {
  const points = coordinates.filter(isPosition);
  if (!points.length) return;
  const [lngs, lats] = [points.map(([lng]) => lng), points.map(([, lat]) => lat)];
  const least = (values: number[]) => values.reduce((a, b) => Math.min(a, b));
  const most = (values: number[]) => values.reduce((a, b) => Math.max(a, b));
  const box: [LngLat, LngLat] = [
    [least(lngs), least(lats)],
    [most(lngs), most(lats)],
  ];
  map.fitBounds(box, { padding: 80, duration: 600, maxZoom: 16.5 });
}

/** The line that belongs on the map now, whichever style that has. */
let wanted: Line | null = null;

function draw(map: MapInstance): void {
  if (!map.getStyle()) return;
  erase(map);
  if (!wanted) return;
  map.addSource(SOURCE, { type: 'geojson', data: { type: 'Feature', properties: {}, geometry: wanted as GeoJSON.LineString } });
  // Names of streets and the driver stay above it.
  const above = map.getStyle().layers.find(({ type }) => type === 'symbol')?.id;
  for (const [id, paint] of Object.entries(layersOn(isDarkMap(map)))) {
    map.addLayer({ id, type: 'line', source: SOURCE, layout: { 'line-cap': 'round', 'line-join': 'round' }, paint }, above);
  }
}

function drawRoute(line?: Line | null): boolean {
  const { map, routeIsActive } = kt2();
  if (!line) return false;
  wanted = line;
  if (!map) return false;
  try {
    draw(map);
    // While driving the camera belongs to the driver.
    if (!routeIsActive?.()) show(map, line);
    return true;
  } catch (error) {
    console.warn('[Nav] Canonical route layer add failed:', error);
    return false;
  }
}

export function installRouteDrawing(): void {
  const shared = kt2();
  shared.mapDrawRoute = drawRoute;
  shared.mapClearRoute = () => {
    wanted = null;
    if (shared.map?.getStyle()) erase(shared.map);
  };
  whenMapExists((map) => {
    map.on('style.load', () => draw(map));
    draw(map);
  });
}
