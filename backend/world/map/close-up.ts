/*
 * Draws the detailed map tiles, cell by cell. The tile's bounds decide which cells take part, and
 * the zoom decides how much of each is written: small streets from 13, park names from 14,
 * buildings from 15. Everything goes out through the TileWriter, under layer and property names
 * that the map style reads.
 */
import type { LngLat } from '../../../lib/geo.ts';
import { buildingsIn } from '../buildings.ts';
import { parkName } from '../names.ts';
import { type Cell, cellKey, cellsAround, METRES_PER_DEGREE, nearLng, ROW_METRES, toPlan, toWorld } from '../plan.ts';
import { hasRiver, RIVER_M, riverLine } from '../river.ts';
import type { Road, Way } from '../roads.ts';
import { bigRoads, quarter } from '../town.ts';
import { townAt } from '../towns.ts';
import type { Bounds, TileWriter } from './tile-layers.ts';

/** The cells that reach into a tile. Ramps reach a little beyond their own cell. */
function cellsIn(bounds: Bounds): Cell[] {
  const middle = { lat: (bounds.south + bounds.north) / 2, lng: (bounds.west + bounds.east) / 2 };
  const metres =
    METRES_PER_DEGREE *
    Math.hypot((bounds.north - bounds.south) / 2, ((bounds.east - bounds.west) / 2) * Math.cos((middle.lat * Math.PI) / 180));
  const { u, v } = toPlan(middle.lat, middle.lng);
  // In degrees of latitude, about 500 metres. Longitude needs more degrees for the same distance:
  // at 60° north the room doubles to 0.009.
  const room = 0.0045;
  // A generous circle picks the candidates, then the box test drops those that don't reach the
  // tile.
  return cellsAround(u, v, metres * 1.5 + 500).filter(({ column, row, span }) => {
    const corners = [toWorld(column, row), toWorld(column + span, row), toWorld(column, row + 1), toWorld(column + span, row + 1)];
    // Keeps both sides of the antimeridian comparable: beside a tile at 179.9, a corner at -179.95
    // counts as 180.05.
    const lngs = corners.map(([lng]) => nearLng(lng, middle.lng));
    const lats = corners.map(([, lat]) => lat);
    const lngRoom = room / Math.cos((middle.lat * Math.PI) / 180);
    return (
      Math.min(...lngs) - lngRoom < bounds.east &&
      Math.max(...lngs) + lngRoom > bounds.west &&
      Math.min(...lats) - room < bounds.north &&
      Math.max(...lats) + room > bounds.south
    );
  });
}

export function drawCloseUp(tile: TileWriter, zoom: number): void {
  for (const cell of cellsIn(tile.bounds)) {
    for (const way of bigRoads(cell)) drawRoad(tile, way, zoom);
    drawTown(tile, cell);
    const { streets, park, railway } = quarter(cell);
    if (park) {
      tile.area('landuse', park, { class: 'park' });
      if (zoom >= 14) tile.point('poi', middleOf(park), { class: 'park', name: parkName(cell) });
    }
    if (hasRiver(cell.row)) tile.area('water', riverBed(cell), { class: 'river' });
    if (railway) tile.line('transportation', railway, { class: 'rail' });
    for (const way of streets) {
      if (zoom >= 13 || way.road.kind === 'tertiary') drawRoad(tile, way, zoom);
    }
    if (zoom >= 15) drawBuildings(tile, cell);
  }
}

function drawRoad(tile: TileWriter, { road, points }: Way, zoom: number): void {
  tile.line('transportation', points, roadProperties(road));
  // Ramps have an empty name and so get no label. At zoom 13 a minor street is drawn, but its name
  // waits until 14.
  if (road.name && !road.circle && (zoom >= 14 || road.kind !== 'minor')) {
    tile.line('transportation_name', points, { class: road.kind, name: road.name, ...(road.ref && { ref: road.ref }) });
  }
}

/**
 * Flags are left out rather than set to 0, because the style asks only whether `ramp` is present.
 */
function roadProperties(road: Road): Record<string, string | number> {
  return { class: road.kind, ...(road.ramp && { ramp: 1 }), ...(road.oneWay && { oneway: 1 }) };
}

/**
 * Several cells can share a town, so only the cell at its centre writes the label.
 */
function drawTown(tile: TileWriter, cell: Cell): void {
  const { name, centre, at } = townAt(cell.column, cell.row);
  if (cellKey(centre) === cellKey(cell)) tile.point('place', at, { class: 'village', name, rank: 4 });
}

function drawBuildings(tile: TileWriter, cell: Cell): void {
  const { west, east, south, north } = tile.bounds;
  for (const { outline, middle, height } of buildingsIn(cell, tile.reachesIn)) {
    const lng = nearLng(middle[0], tile.middle);
    // A house on the edge belongs to one tile only, or it would be drawn twice.
    if (lng < west || lng >= east || middle[1] < south || middle[1] >= north) continue;
    tile.area('building', outline, { render_height: height, render_min_height: 0 });
  }
}

/**
 * The south bank runs east, the north bank runs back west, and the first point closes the ring: 15
 * + 15 + 1 points.
 */
function riverBed({ column, row, span }: Cell): LngLat[] {
  const steps = 14;
  const bank = (side: 1 | -1) =>
    Array.from({ length: steps + 1 }, (_, i) => {
      const u = column + (span * i) / steps;
      return toWorld(u, riverLine(u, row) + (side * RIVER_M) / 2 / ROW_METRES);
    });
  const south = bank(-1);
  return [...south, ...bank(1).toReversed(), south[0]!];
}

function middleOf(outline: LngLat[]): LngLat {
  // A closed outline repeats its first corner at the end; counted twice, it would pull the mean
  // towards itself.
  const corners = outline.slice(1);
  const mean = (axis: 0 | 1) => corners.reduce((sum, point) => sum + point[axis], 0) / corners.length;
  return [mean(0), mean(1)];
}
