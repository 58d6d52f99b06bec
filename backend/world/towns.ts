import type { LngLat } from '../../lib/geo.ts';
import { chance } from '../chance.ts';
import { townName } from './names.ts';
import { type Cell, cellAt, cellSpan, COLUMNS, HIGHWAY_EVERY, modulo, toWorld } from './plan.ts';

export interface Town {
  name: string;
  /** The cell at whose corner its centre is. */
  centre: Cell;
  at: LngLat;
}

/** The town between four highways, found by any point inside them. */
export function townAt(u: number, v: number): Town {
  const span = cellSpan(Math.floor(v));
  const wide = HIGHWAY_EVERY * span;
  const west = Math.floor(u / wide) * wide;
  const south = Math.floor(v / HIGHWAY_EVERY) * HIGHWAY_EVERY;
  const aside = (way: string) => 2 + Math.floor(3 * chance(`town ${way}`, modulo(west, COLUMNS), south));
  const [column, row] = [west + aside('east') * span, south + aside('north')];
  const centre = cellAt(column, row);
  return { name: townName(centre), centre, at: toWorld(column, row) };
}
