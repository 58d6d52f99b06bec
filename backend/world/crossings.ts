import { cellSpan, columnMetres, HIGHWAY_EVERY, modulo, ROW_METRES } from './plan.ts';

/** Where a line of each direction meet on the plan. */
export interface Crossing {
  column: number;
  row: number;
}

/**
 * - level: main roads meet at a junction; a highway that ends here does too
 * - bridge: a main road passes a highway without meeting it
 * - interchange: the same, with ramps between the two
 * - cloverleaf: two highways, with ramps for every turn
 */
export type CrossingKind = 'level' | 'bridge' | 'interchange' | 'cloverleaf';

/** Directions of travel: north, east, south, west. The road to the right is always the next one. */
export type Heading = 0 | 1 | 2 | 3;
const AHEAD = [
  [0, 1],
  [1, 0],
  [0, -1],
  [-1, 0],
] as const;

export function isHighwayRow(line: number): boolean {
  return modulo(line, HIGHWAY_EVERY) === 0;
}

/** The road that runs north and south along a column through a row, if any does. */
export function columnLine(column: number, row: number): 'highway' | 'main' | null {
  const span = cellSpan(row);
  if (column % span) return null;
  return (column / span) % HIGHWAY_EVERY === 0 ? 'highway' : 'main';
}

export function crossingKind({ column, row }: Crossing): CrossingKind {
  const above = columnLine(column, row);
  const below = columnLine(column, row - 1);
  const hasRamps = (line: number) => modulo(line, 2) === 0;
  if (isHighwayRow(row)) {
    if (above === 'highway') return 'cloverleaf';
    return hasRamps(column / cellSpan(row)) ? 'interchange' : 'bridge';
  }
  if (above !== 'highway' || below !== 'highway') return 'level';
  return hasRamps(row) ? 'interchange' : 'bridge';
}

/** A point near a crossing: so many metres ahead of it and to the right, for someone who travels on a heading. */
export function spot(at: Crossing, heading: Heading, ahead: number, right: number): [u: number, v: number] {
  const [aheadX, aheadY] = AHEAD[heading];
  const [rightX, rightY] = AHEAD[((heading + 1) % 4) as Heading];
  return [
    at.column + (aheadX * ahead + rightX * right) / columnMetres(at.row),
    at.row + (aheadY * ahead + rightY * right) / ROW_METRES,
  ];
}

/** Where ramps meet the main road, this far beside the highway. */
export const RAMP_FOOT_M = 75;
