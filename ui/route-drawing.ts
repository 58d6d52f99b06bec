import type { GeoJSONSource, Map as MapInstance } from 'maplibre-gl';
import { isPosition, type LngLat } from '../lib/geo.ts';

/**
 * For what the app itself puts on a map: tiles of this zoom are exact to a pixel on every closer one. A tilted map would
 * show dozens of smaller ones, and go through all of them in each frame.
 */
export const LARGE_TILES = { maxzoom: 14 };

const SOURCE = 'kt-route';
const LINE = 'kt-route-line';
const GLOW = 'kt-route-glow';
const PIN = 'kt-route-pin';

/** At least three times as bright, or as dark, as every road below it. */
export const ON_DARK = { line: '#d9c2ff', glow: 'rgba(168,85,247,0.45)' };
export const ON_LIGHT = { line: '#7b18ff', glow: 'rgba(255,255,255,0.9)' };

const widthAt = (near: number, nearer: number, nearest: number) =>
  ['interpolate', ['linear'], ['zoom'], 14, near, 17, nearer, 19, nearest] as ['interpolate', ['linear'], ['zoom'], ...number[]];

/** The style's sources and layers can be changed. `isStyleLoaded` also waits for every tile, which a moving map hardly ever has. */
export function hasStyle(map: MapInstance): boolean {
  return Boolean(map.getStyle());
}

/** Our own map by night says so; others are light. */
export const isDarkMap = (map: MapInstance) => (map.getStyle().metadata as { 'kt:dark'?: boolean } | undefined)?.['kt:dark'] === true;

/** The line, with a pin at its end. */
export function drawRoute(map: MapInstance, points: LngLat[]): void {
  drawRouteLine(map, points);
  drawPin(map, points);
}

export function drawRouteLine(map: MapInstance, points: LngLat[]): void {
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
  map.addSource(SOURCE, { type: 'geojson', data: line, ...LARGE_TILES });
  const colour = isDarkMap(map) ? ON_DARK : ON_LIGHT;
  const labels = map.getStyle().layers.find(({ type }) => type === 'symbol')?.id;
  const layout = { 'line-join': 'round', 'line-cap': 'round' } as const;
  map.addLayer(
    { id: GLOW, type: 'line', source: SOURCE, layout, paint: { 'line-color': colour.glow, 'line-blur': 3, 'line-width': widthAt(14, 26, 36) } },
    labels,
  );
  map.addLayer({ id: LINE, type: 'line', source: SOURCE, layout, paint: { 'line-color': colour.line, 'line-width': widthAt(8, 16, 24) } }, labels);
}

const PIN_SIZE = { width: 48, height: 64 };

/** Marks where the route ends. */
export function drawPin(map: MapInstance, points: LngLat[]): void {
  const end = points.findLast(isPosition);
  const source = map.getSource<GeoJSONSource>(PIN);
  const image = source ? undefined : pinImage();
  if (end) source?.setData(pinAt(end));
  if (!end || !image) return;
  if (!map.hasImage(PIN)) map.addImage(PIN, image, { pixelRatio: 1.5 });
  map.addSource(PIN, { type: 'geojson', data: pinAt(end), ...LARGE_TILES });
  map.addLayer({ id: PIN, type: 'symbol', source: PIN, layout: { 'icon-image': PIN, 'icon-anchor': 'bottom', 'icon-allow-overlap': true } });
}

const pinAt = (coordinates: LngLat): GeoJSON.Feature => ({ type: 'Feature', properties: {}, geometry: { type: 'Point', coordinates } });

function pinImage(): ImageData | undefined {
  const { width, height } = PIN_SIZE;
  const pen = Object.assign(document.createElement('canvas'), PIN_SIZE).getContext('2d');
  if (!pen) return undefined;
  pen.beginPath();
  pen.arc(24, 24, 20, Math.PI * 0.85, Math.PI * 0.15);
  pen.lineTo(24, 62);
  pen.closePath();
  pen.fillStyle = '#7b18ff';
  pen.fill();
  pen.strokeStyle = '#fff';
  pen.lineWidth = 4;
  pen.stroke();
  pen.beginPath();
  pen.arc(24, 24, 8, 0, 2 * Math.PI);
  pen.fillStyle = '#fff';
  pen.fill();
  return pen.getImageData(0, 0, width, height);
}

function erase(map: MapInstance | null | undefined, layers: string[], source: string): void {
  for (const layer of layers) if (map?.getLayer(layer)) map.removeLayer(layer);
  if (map?.getSource(source)) map.removeSource(source);
}

export const erasePin = (map: MapInstance | null | undefined) => erase(map, [PIN], PIN);

export function eraseRoute(map: MapInstance | null | undefined): void {
  erasePin(map);
  erase(map, [LINE, GLOW], SOURCE);
}
