import type { LngLat } from '../../lib/geo.ts';
import { BLOCKS_NORTH, blocksEast } from './main-roads.ts';
import { cellSpan, toWorld } from './plan.ts';
import type { StreetPlan } from './street-plan.ts';

/** The railway of a cell, from south to north through the middle of its blocks. */
export function railwayOf({ grid, railwayAt }: StreetPlan): LngLat[] | undefined {
  if (railwayAt < 0) return undefined;
  const { column, row, span } = grid.cell;
  return Array.from({ length: BLOCKS_NORTH + 1 }, (_, y) => {
    // Where the number of streets changes from one row to the next, both sides meet in the middle.
    const isLoose = (y === 0 && !joinsOn(row)) || (y === BLOCKS_NORTH && !joinsOn(row + 1));
    return isLoose ? toWorld(column + span / 2, row + y / BLOCKS_NORTH) : toWorld(...grid.onPlan([railwayAt + 0.5, y]));
  });
}

const joinsOn = (line: number) => cellSpan(line) === cellSpan(line - 1) && blocksEast(line) === blocksEast(line - 1);
