import type { LngLat } from '../../lib/geo.ts';
import { crossingKind } from './crossings.ts';
import { BLOCKS_NORTH, blocksEast, gate } from './main-roads.ts';
import type { Axis } from './names.ts';
import { type Cell, columnMetres, ROW_METRES, toWorld } from './plan.ts';
import { hasRiver, northOfRiver, RIVER_M } from './river.ts';

/** A corner of the street grid inside a cell, counted in blocks from its south-west corner. */
export type Corner = readonly [east: number, north: number];

export interface GridPoint {
  plan: [u: number, v: number];
  world: LngLat;
  /** No small street may lead here. */
  isBlocked: boolean;
}

/** The corners at which the streets of a cell can meet. */
export interface Grid {
  cell: Cell;
  /** Blocks from west to east and from south to north. */
  east: number;
  north: number;
  at(corner: Corner): GridPoint;
  /** Where a corner, or the middle between two of them, lies on the plan. */
  onPlan(corner: Corner): [u: number, v: number];
}

/** Streets bow inside the cell, as far as `bend` says, and meet the main roads at their gates. */
export function gridOf(cell: Cell, bend: readonly [east: number, north: number]): Grid {
  const { column, row, span } = cell;
  const east = blocksEast(row);
  const north = BLOCKS_NORTH;
  const sides = {
    south: gates('eastWest', column, row, east),
    north: gates('eastWest', column, row + 1, east),
    west: gates('northSouth', column, row, north),
    east: gates('northSouth', column + span, row, north),
  };
  const onPlan = ([x, y]: Corner): [number, number] => {
    const south = gateAt(sides.south, x);
    const west = gateAt(sides.west, y);
    const a = south + ((gateAt(sides.north, x) - south) * y) / north;
    const b = west + ((gateAt(sides.east, y) - west) * x) / east;
    return [
      column + span * (a + bend[0] * a * (1 - a) * Math.sin(2 * Math.PI * b)),
      row + b + bend[1] * b * (1 - b) * Math.sin(2 * Math.PI * a),
    ];
  };
  const isBlocked = blockedGround(cell);
  const points = Array.from({ length: (east + 1) * (north + 1) }, (_, i): GridPoint => {
    const plan = onPlan([i % (east + 1), Math.floor(i / (east + 1))]);
    return { plan, world: toWorld(...plan), isBlocked: isBlocked(...plan) };
  });
  return { cell, east, north, onPlan, at: ([x, y]) => points[y * (east + 1) + x]! };
}

const gates = (axis: Axis, column: number, row: number, count: number) =>
  Array.from({ length: count + 1 }, (_, i) => gate(axis, column, row, i, count));

/** The gate of a street, or the middle between two of them. */
const gateAt = (gates: number[], index: number) => (gates[Math.floor(index)]! + gates[Math.ceil(index)]!) / 2;

/** Tells the ground that no small street may use: the ramps of a cloverleaf and the river's banks. */
function blockedGround({ column, row, span }: Cell): (u: number, v: number) => boolean {
  const cloverleaves = [
    { column, row },
    { column: column + span, row },
    { column, row: row + 1 },
    { column: column + span, row: row + 1 },
  ].filter((corner) => crossingKind(corner) === 'cloverleaf');
  const wide = columnMetres(row + 0.5);
  const river = hasRiver(row);
  return (u, v) =>
    (river && Math.abs(northOfRiver(u, v, row)) < RIVER_M / 2 + 22) ||
    cloverleaves.some((at) => Math.abs(u - at.column) * wide + Math.abs(v - at.row) * ROW_METRES < 480);
}
