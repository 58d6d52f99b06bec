import type { LngLat } from '../../../lib/geo.ts';
import { columnLine, isHighwayRow } from '../crossings.ts';
import { addToJunctions, bigEdges, distance, type Edge, type Junctions, type RoadPoint, streetEdges } from '../network.ts';
import { type Cell, cellKey, cellsAround, ROW_METRES, toWorld } from '../plan.ts';
import { isHighway } from '../roads.ts';
import { type Ground, type Path, search, type Start, type Taste } from './search.ts';

/** Small streets count this near to both ends, main roads that far; between them there are only highways. */
const STREETS_WITHIN_M = 3000;
const MAIN_ROADS_WITHIN_M = 14_000;

/** The way that costs the driver least. `ends` are those where small streets count. */
export function findNearPath(start: Start, end: RoadPoint, taste: Taste, ends: LngLat[] = [start.at.at, end.at]): Path | null {
  const whole = distance(start.at.at, end.at);
  // On a street grid no way is as short as the straight line. On longer ways a slightly dearer route that is found at once
  // beats the cheapest one, so there the search expects the usual road rather than the best one.
  const far = Math.min(1, whole / 60_000);
  const haste = 1.35 + 0.4 * Math.min(1, whole / 500_000);
  const perMetre = 1.1 * taste.leastMetre * (1 - far) + haste * taste.usualMetre * far;
  const isOpen = taste.byMainRoads || whole < 2 * MAIN_ROADS_WITHIN_M;
  return search(start, end, taste, {
    leaving: roadsAround(ends, isOpen ? bigEdges : highwaysIn),
    left: ({ points }) => distance(points.at(-1)!, end.at) * perMetre,
  });
}

/** A cell's highways with all their ramps. */
export const highwaysIn = (cell: Cell): Edge[] =>
  isHighwayRow(cell.row) || columnLine(cell.column, cell.row) === 'highway' ? bigEdges(cell).filter(({ road }) => isHighway(road)) : [];

/** Gives the roads that leave an edge's end, and lays out the world around it when it is first asked. */
export function roadsAround(ends: LngLat[], elsewhere: (cell: Cell) => Edge[]): Ground['leaving'] {
  const junctions: Junctions = new Map();
  const laidOut = new Set<number>();
  const surrounded = new Set<number>();
  const layOut = (cell: Cell) => {
    const middle = toWorld(cell.column + cell.span / 2, cell.row + 0.5);
    const away = Math.min(...ends.map((end) => distance(middle, end)));
    addToJunctions(junctions, away < MAIN_ROADS_WITHIN_M ? bigEdges(cell) : elsewhere(cell));
    if (away < STREETS_WITHIN_M) addToJunctions(junctions, streetEdges(cell));
  };
  return ({ cell, to }) => {
    const key = cellKey(cell);
    if (!surrounded.has(key)) {
      surrounded.add(key);
      for (const near of cellsAround(cell.column + cell.span / 2, cell.row + 0.5, ROW_METRES * 0.8)) {
        const nearKey = cellKey(near);
        if (laidOut.has(nearKey)) continue;
        laidOut.add(nearKey);
        layOut(near);
      }
    }
    return junctions.get(to) ?? [];
  };
}
