import { chance } from '../chance.ts';
import { COLUMNS, modulo, ROW_METRES } from './plan.ts';

/** Rivers run from west to east through every so many rows, away from the highways. */
const ROWS_APART = 12;
const FIRST_ROW = 8;
export const RIVER_M = 64;

export function hasRiver(row: number): boolean {
  return modulo(row, ROWS_APART) === FIRST_ROW;
}

/** How far north on the plan the river of a row is at `u`. Its bends close up around the earth. */
export function riverLine(u: number, row: number): number {
  const turn = (2 * Math.PI * u) / COLUMNS;
  const start = 2 * Math.PI * chance('river', row);
  return row + 0.5 + 0.2 * Math.sin(turn * 3700 + start) + 0.08 * Math.sin(turn * 8900 + 2 * start);
}

/** Metres north of the river's middle; negative south of it. */
export function northOfRiver(u: number, v: number, row: number): number {
  return (v - riverLine(u, row)) * ROW_METRES;
}
