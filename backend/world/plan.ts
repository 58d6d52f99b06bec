import type { LatLng, LngLat } from '../../lib/geo.ts';
import { LAST_LATITUDE } from '../streets.ts';

/**
 * The plan: a flat drawing board on which the town is laid out, wrapped around the earth.
 *
 * `u` counts columns eastward from the antimeridian, `v` counts rows northward from the equator. Main roads run along
 * the whole numbers of both and bound the cells between them. Nothing is drawn at its place on the plan: everything
 * goes through `toWorld`, which bends the board gently, so that no road on earth is quite straight.
 */
export const ROW_DEGREES = 0.0125;
export const COLUMNS = 360 / ROW_DEGREES;

export const METRES_PER_DEGREE = 111_195;
export const ROW_METRES = ROW_DEGREES * METRES_PER_DEGREE;

/** Every so many main roads, one is a highway. */
export const HIGHWAY_EVERY = 6;

/** Rows from which on the cells are twice as many columns wide, since columns narrow towards the poles. */
const WIDER_FROM = [4802, 6044, 6626];

const RAD = Math.PI / 180;

/** How many columns wide the cells of a row are: 1, 2, 4 or 8. */
export function cellSpan(row: number): number {
  const fromEquator = row >= 0 ? row : -1 - row;
  return 2 ** WIDER_FROM.filter((first) => fromEquator >= first).length;
}

export function columnMetres(v: number): number {
  return ROW_METRES * Math.cos(v * ROW_DEGREES * RAD);
}

/** Remainder that is never negative. */
export function modulo(value: number, by: number): number {
  return ((value % by) + by) % by;
}

/** A cell, named by its south-west corner on the plan. */
export interface Cell {
  column: number;
  row: number;
  span: number;
}

/** The cell that holds a point of the plan. */
export function cellAt(u: number, v: number): Cell {
  const row = Math.floor(v);
  const span = cellSpan(row);
  return { column: modulo(Math.floor(u / span) * span, COLUMNS), row, span };
}

export function cellKey(cell: Cell): number {
  return cell.row * COLUMNS + cell.column;
}

/** Nearer to the poles, columns are so narrow that a mile would hold thousands of cells. */
export const LAST_ROW = LAST_LATITUDE / ROW_DEGREES;

/** The cells whose ground lies within `metres` of a point of the plan. */
export function cellsAround(u: number, v: number, metres: number): Cell[] {
  const cells: Cell[] = [];
  const rows = metres / ROW_METRES;
  const last = Math.min(Math.floor(v + rows), LAST_ROW);
  for (let row = Math.max(Math.floor(v - rows), -LAST_ROW); row <= last; row++) {
    const span = cellSpan(row);
    const columns = Math.min(metres / columnMetres(row + 0.5), COLUMNS / 2 - span);
    for (let column = Math.floor((u - columns) / span) * span; column <= u + columns; column += span) {
      cells.push({ column: modulo(column, COLUMNS), row, span });
    }
  }
  return cells;
}

/**
 * Waves through the earth that push the ground aside, in metres: the long ones bend highways across a country, the
 * short ones bend streets. The slopes of all waves together stay below 1, so the ground never folds over itself.
 */
const STEEPEST = 0.11;
const WAVES = [
  { length: 3100, toward: [-0.66, -0.21, 0.72], aside: 3.6 },
  { length: 7300, toward: [0.25, 0.57, -0.78], aside: 5.1 },
  { length: 11_000, toward: [0.7, -0.62, 0.35], aside: 1.3 },
  { length: 29_000, toward: [0.61, 0.35, 0.71], aside: 0.4 },
  { length: 74_000, toward: [-0.48, 0.79, 0.38], aside: 2.2 },
  { length: 260_000, toward: [0.58, 0.58, 0.57], aside: 0.1 },
  { length: 870_000, toward: [-0.3, 0.36, 0.88], aside: 4.2 },
  { length: 2_600_000, toward: [0.76, -0.42, -0.5], aside: 2.9 },
].map(({ length, toward, aside }) => {
  const turnsPerMetre = (2 * Math.PI) / length;
  const push = STEEPEST / turnsPerMetre;
  return {
    turns: toward.map((part) => part * turnsPerMetre * 6_371_000),
    east: push * Math.cos(aside),
    north: push * Math.sin(aside),
  };
});

/** How far the ground at a position is pushed aside, in degrees. */
function push(lat: number, lng: number): LatLng {
  const cosLat = Math.cos(lat * RAD);
  const x = cosLat * Math.cos(lng * RAD);
  const y = cosLat * Math.sin(lng * RAD);
  const z = Math.sin(lat * RAD);
  let east = 0;
  let north = 0;
  for (const wave of WAVES) {
    const height = Math.sin(wave.turns[0]! * x + wave.turns[1]! * y + wave.turns[2]! * z);
    east += height * wave.east;
    north += height * wave.north;
  }
  return { lat: north / METRES_PER_DEGREE, lng: east / (METRES_PER_DEGREE * Math.max(cosLat, 0.05)) };
}

/**
 * Where a point of the plan lies on earth, in degrees with 6 decimals. Whoever computes the same point gets the same
 * numbers, so roads that meet share their end exactly. Longitudes run on past 180 where the plan does.
 */
export function toWorld(u: number, v: number): LngLat {
  const once = modulo(u, COLUMNS);
  const lat = v * ROW_DEGREES;
  const lng = once * ROW_DEGREES - 180;
  const aside = push(lat, lng);
  return [round6(lng + aside.lng + (u - once) * ROW_DEGREES), round6(lat + aside.lat)];
}

/** The point of the plan that lies at a position on earth. */
export function toPlan(lat: number, lng: number): { u: number; v: number } {
  let at = { lat, lng };
  for (let error = 1; error > 1e-7; ) {
    const aside = push(at.lat, at.lng);
    const next = { lat: lat - aside.lat, lng: lng - aside.lng };
    error = Math.abs(next.lat - at.lat) + Math.abs(next.lng - at.lng);
    at = next;
  }
  return { u: modulo((at.lng + 180) / ROW_DEGREES, COLUMNS), v: at.lat / ROW_DEGREES };
}

export function round6(degrees: number): number {
  return Math.round(degrees * 1e6) / 1e6;
}

/** The longitude, plus or minus whole turns, that lies nearest to another one. */
export function nearLng(lng: number, other: number): number {
  return lng + 360 * Math.round((other - lng) / 360);
}
