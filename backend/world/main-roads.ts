import { chance, pick } from '../chance.ts';
import { columnLine, crossingKind, isHighwayRow, RAMP_FOOT_M, spot } from './crossings.ts';
import { isScenic } from './highways.ts';
import { type Axis, mainRoadName, stretchStart } from './names.ts';
import { type Cell, cellSpan, COLUMNS, columnMetres, modulo, toWorld } from './plan.ts';
import type { Road, RoadClass, Way } from './roads.ts';

/** Distance that small streets keep from each other. */
const STREET_M = 150;
/** Blocks from south to north in every cell. */
export const BLOCKS_NORTH = 9;

/** Blocks from west to east in the cells of a row. */
export function blocksEast(row: number): number {
  return Math.max(4, Math.round((columnMetres(row + 0.5) * cellSpan(row)) / STREET_M));
}

/**
 * How far along a cell's side its small street `index` starts, as a part of the side. Both cells beside a main road
 * ask here, so that streets cross it straight.
 */
export function gate(axis: Axis, column: number, row: number, index: number, count: number): number {
  if (index === 0 || index === count) return index / count;
  return (index + 0.34 * (chance(`${axis} gate`, modulo(column, COLUMNS), row, index) - 0.5)) / count;
}

/** Small streets cross a main road only where both sides have the same number of them. */
export function hasGates(axis: Axis, column: number, row: number): boolean {
  if (axis === 'northSouth') return columnLine(column, row) === 'main';
  return !isHighwayRow(row) && cellSpan(row) === cellSpan(row - 1) && blocksEast(row) === blocksEast(row - 1);
}

/** Numbers given to the houses along one cell. */
const HOUSES_PER_CELL = 140;

/** House numbers count on through all cells in which a road keeps its name. */
export function houseNumber(along: number, start: number): number {
  return 2 + Math.round((along - start) * HOUSES_PER_CELL);
}

export function mainRoadAt(axis: Axis, line: number, along: number): { road: Road; start: number } {
  const start = stretchStart(along, line);
  const scenic = isScenic(axis, line, start);
  const kind: RoadClass = modulo(line, 3) === 0 ? 'primary' : 'secondary';
  // Limits change every few cells, as they do between a town's parts.
  const limits = kind === 'primary' ? [35, 40, 45, 50] : [30, 35, 35, 40];
  const limit = pick(limits, `${axis} limit`, line, Math.floor(along / 2));
  return { road: { kind, name: mainRoadName(axis, line, start, scenic), limit, limitKnown: 'posted', scenic }, start };
}

/** The main roads along a cell's south and west side. */
export function mainRoadsOf(cell: Cell): Way[] {
  const { column, row, span } = cell;
  const ways: Way[] = [];
  if (!isHighwayRow(row)) {
    // Where the cells get wider, the line still has all the junctions of the narrower side.
    const step = Math.min(span, cellSpan(row - 1));
    for (let west = column; west < column + span; west += step) ways.push(eastWest(west, row, step));
  }
  if (columnLine(column, row) === 'main') ways.push(northSouth(column, row, span));
  return ways;
}

export function eastWest(column: number, row: number, span: number): Way {
  const points: [number, number][] = [[column, row]];
  if (crossingKind({ column, row }) === 'interchange') points.push(spot({ column, row }, 0, 0, RAMP_FOOT_M));
  const count = hasGates('eastWest', column, row) ? blocksEast(row) : 0;
  for (let i = 1; i < count; i++) points.push([column + span * gate('eastWest', column, row, i, count), row]);
  const end = { column: column + span, row };
  if (crossingKind(end) === 'interchange') points.push(spot(end, 2, 0, RAMP_FOOT_M));
  points.push([end.column, row]);
  const { road, start } = mainRoadAt('eastWest', row, column / span);
  return way(road, points, column / span, start);
}

export function northSouth(column: number, row: number, span: number): Way {
  const points: [number, number][] = [[column, row]];
  if (crossingKind({ column, row }) === 'interchange') points.push(spot({ column, row }, 3, 0, RAMP_FOOT_M));
  for (let i = 1; i < BLOCKS_NORTH; i++) points.push([column, row + gate('northSouth', column, row, i, BLOCKS_NORTH)]);
  const end = { column, row: row + 1 };
  if (crossingKind(end) === 'interchange') points.push(spot(end, 1, 0, RAMP_FOOT_M));
  points.push([column, row + 1]);
  const { road, start } = mainRoadAt('northSouth', column / span, row);
  return way(road, points, row, start);
}

function way(road: Road, points: [number, number][], along: number, start: number): Way {
  return {
    road,
    points: points.map((point) => toWorld(...point)),
    joints: [...points.keys()],
    houses: [houseNumber(along, start), houseNumber(along + 1, start)],
  };
}
