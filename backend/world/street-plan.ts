import { series } from '../chance.ts';
import { type Corner, type Grid, gridOf } from './grid.ts';
import { hasGates } from './main-roads.ts';
import { isInPark, type Park, placePark } from './parks.ts';
import { type Cell, modulo } from './plan.ts';
import { hasRiver, northOfRiver } from './river.ts';

/** A piece of street between two neighbouring corners. `line` names the street: x3, y5 or d, the diagonal one. */
export interface Link {
  line: string;
  from: Corner;
  to: Corner;
}

/** What is laid out between the main roads of a cell. */
export interface StreetPlan {
  grid: Grid;
  links: Link[];
  isSuburb: boolean;
  /** The one street each way that runs through the whole cell. */
  through: Corner;
  /** The corner that is a roundabout. */
  circle: Corner | null;
  park: Park | null;
  hasDiagonal: boolean;
  /** The column of blocks through which a railway runs, or -1. */
  railwayAt: number;
}

const RAILWAY_EVERY = 6;

export function planStreets(cell: Cell): StreetPlan {
  const random = series('quarter', cell.column, cell.row);
  const isSuburb = random() < 0.45;
  const grid = gridOf(cell, [0.5 * (random() - 0.5), 0.5 * (random() - 0.5)]);
  const { east, north } = grid;
  const through = [Math.round(east / 2), random() < 0.5 ? 4 : 5] as const;
  const circle = random() < 0.4 && !grid.at(through).isBlocked ? through : null;
  const park = random() < 0.55 ? placePark(through, east, random) : null;
  const hasDiagonal = !park && random() < 0.6;
  const railwayAt = modulo(cell.column / cell.span, RAILWAY_EVERY) === 3 ? Math.floor(east / 2) - 1 : -1;

  const links: (Link & { keep: boolean })[] = [];
  const add = (line: string, from: Corner, to: Corner, oddsToGo: number) => {
    const [a, b] = [grid.at(from), grid.at(to)];
    if (a.isBlocked || b.isBlocked || isInPark(park, [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2])) return;
    const isBridge = hasRiver(cell.row) && northOfRiver(...a.plan, cell.row) * northOfRiver(...b.plan, cell.row) < 0;
    links.push({ line, from, to, keep: !oddsToGo || random() > (isBridge ? 0.9 : oddsToGo) });
  };
  const gaps = isSuburb ? 0.3 : 0.1;
  const [firstNorth, lastNorth] = [hasGates('eastWest', cell.column, cell.row), hasGates('eastWest', cell.column, cell.row + 1)];
  for (let x = 1; x < east; x++) {
    for (let y = firstNorth ? 0 : 1; y < (lastNorth ? north : north - 1); y++) {
      add(`x${x}`, [x, y], [x, y + 1], x === through[0] ? 0 : gaps);
    }
  }
  const [firstEast, lastEast] = [hasGates('northSouth', cell.column, cell.row), hasGates('northSouth', cell.column + cell.span, cell.row)];
  for (let y = 1; y < north; y++) {
    for (let x = firstEast ? 0 : 1; x < (lastEast ? east : east - 1); x++) {
      add(`y${y}`, [x, y], [x + 1, y], y === through[1] ? 0 : x === railwayAt ? 0.75 : gaps);
    }
  }
  if (hasDiagonal) {
    for (let i = 1; i < Math.min(east, north) - 1; i++) {
      if (i !== railwayAt) add('d', [i, i], [i + 1, i + 1], 0);
    }
  }
  keepConnected(links, east, north);
  return { grid, links: links.filter(({ keep }) => keep), isSuburb, through, circle, park, hasDiagonal, railwayAt };
}

/** Brings back just as many of the removed links as it takes to reach every corner. */
function keepConnected(links: { from: Corner; to: Corner; keep: boolean }[], east: number, north: number): void {
  // Each corner points to another one of its group. The main roads around the cell join all its gates: they are 0.
  const group = Array.from({ length: (east + 1) * (north + 1) }, (_, i) => i);
  const find = ([x, y]: Corner): number => {
    let at = x === 0 || y === 0 || x === east || y === north ? 0 : y * (east + 1) + x;
    while (group[at] !== at) at = group[at] = group[group[at]!]!;
    return at;
  };
  const join = (link: { from: Corner; to: Corner }) => {
    const [a, b] = [find(link.from), find(link.to)];
    group[a] = b;
    return a !== b;
  };
  for (const link of links) if (link.keep) join(link);
  for (const link of links) if (!link.keep) link.keep = join(link);
}
