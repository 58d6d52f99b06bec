import type { Corner } from './grid.ts';
import { BLOCKS_NORTH } from './main-roads.ts';

/** The corners of the street grid between which a park lies. */
export interface Park {
  west: number;
  east: number;
  south: number;
  north: number;
}

/** A park fills a few blocks of one of the four parts that the through streets leave. */
export function placePark(through: Corner, east: number, random: () => number): Park {
  const side = (low: number, high: number) => {
    const size = Math.min(high - low, 1 + Math.ceil(random() * 2));
    const start = low + Math.floor(random() * (high - low - size + 1));
    return [start, start + size] as const;
  };
  const [west, eastEnd] = random() < 0.5 ? side(1, through[0]) : side(through[0], east - 1);
  const [south, northEnd] = random() < 0.5 ? side(1, through[1]) : side(through[1], BLOCKS_NORTH - 1);
  return { west, east: eastEnd, south, north: northEnd };
}

export function outlineOf({ west, east, south, north }: Park): Corner[] {
  const outline: Corner[] = [];
  for (let x = west; x < east; x++) outline.push([x, south]);
  for (let y = south; y < north; y++) outline.push([east, y]);
  for (let x = east; x > west; x--) outline.push([x, north]);
  for (let y = north; y > south; y--) outline.push([west, y]);
  return [...outline, outline[0]!];
}

/** Whether a point of the grid lies inside a park rather than on its border. */
export function isInPark(park: Park | null, [x, y]: Corner): boolean {
  return !!park && x > park.west && x < park.east && y > park.south && y < park.north;
}
