import { geoJSONToTile } from '@maplibre/geojson-vt';
import { fromGeojsonVt } from '@maplibre/vt-pbf';
import type { LngLat } from '../../../lib/geo.ts';
import type { Tile } from '../../streets.ts';
import { nearLng } from '../plan.ts';
import { LAST_TILE_ZOOM } from './style.ts';

export type LayerName =
  | 'transportation'
  | 'transportation_name'
  | 'building'
  | 'water'
  | 'water_name'
  | 'landcover'
  | 'landuse'
  | 'place'
  | 'poi';

export interface Bounds {
  west: number;
  east: number;
  south: number;
  north: number;
}

export function boundsOf({ zoom, x, y }: Tile): Bounds {
  const tiles = 2 ** zoom;
  const lat = (row: number) => (Math.atan(Math.sinh(Math.PI * (1 - (2 * row) / tiles))) * 180) / Math.PI;
  return { west: (x / tiles) * 360 - 180, east: ((x + 1) / tiles) * 360 - 180, south: lat(y + 1), north: lat(y) };
}

type Properties = Record<string, string | number>;

/** A line is drawn on a little beyond the edge, or its end would show: so many of the 4096 parts of a tile. */
const BEYOND = 96;

/** Collects what a tile shows and writes it in the vector tile format. */
export function tileWriter(tile: Tile) {
  const bounds = boundsOf(tile);
  const middle = (bounds.west + bounds.east) / 2;
  const features = new Map<LayerName, GeoJSON.Feature[]>();
  const add = (layer: LayerName, geometry: GeoJSON.Geometry, properties: Properties) => {
    const list = features.get(layer);
    const feature: GeoJSON.Feature = { type: 'Feature', geometry, properties };
    if (list) list.push(feature);
    else features.set(layer, [feature]);
  };
  /** The world's longitudes run on past the antimeridian; a tile beside it wants all of them on its own side. */
  const onThisSide = (points: LngLat[]): LngLat[] => {
    const turn = nearLng(points[0]![0], middle) - points[0]![0];
    return turn ? points.map(([lng, lat]) => [lng + turn, lat]) : points;
  };
  // Degrees of latitude differ within a large tile, so there is room for twice as much.
  const room = (2 * BEYOND) / 4096;
  const [wide, high] = [room * (bounds.east - bounds.west), room * (bounds.north - bounds.south)];
  /** Whether a shape can be seen. Most of a town lies beside a close tile. */
  const reachesIn = (points: LngLat[]): boolean => {
    const shape = onThisSide(points);
    return (
      shape.some(([lng]) => lng > bounds.west - wide) &&
      shape.some(([lng]) => lng < bounds.east + wide) &&
      shape.some(([, lat]) => lat > bounds.south - high) &&
      shape.some(([, lat]) => lat < bounds.north + high)
    );
  };
  return {
    bounds,
    middle,
    reachesIn,
    line(layer: LayerName, points: LngLat[], properties: Properties): void {
      if (reachesIn(points)) add(layer, { type: 'LineString', coordinates: onThisSide(points) }, properties);
    },
    area(layer: LayerName, outline: LngLat[], properties: Properties): void {
      if (reachesIn(outline)) add(layer, { type: 'Polygon', coordinates: [onThisSide(outline)] }, properties);
    },
    point: (layer: LayerName, at: LngLat, properties: Properties) =>
      add(layer, { type: 'Point', coordinates: onThisSide([at])[0]! }, properties),
    write(): Uint8Array {
      const { zoom, x, y } = tile;
      // The closest tiles are looked at from closer still and keep every point; the others those that can be told apart.
      const options = { maxZoom: Math.max(zoom, LAST_TILE_ZOOM), buffer: BEYOND, clip: true } as const;
      const layers = [...features].map(([name, list]) => [
        name,
        geoJSONToTile({ type: 'FeatureCollection', features: list }, zoom, x, y, options),
      ]);
      return fromGeojsonVt(Object.fromEntries(layers), { version: 2, extent: 4096 });
    },
  };
}

export type TileWriter = ReturnType<typeof tileWriter>;
