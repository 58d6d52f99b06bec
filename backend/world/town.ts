import type { LngLat } from '../../lib/geo.ts';
import { remember } from '../bounded-cache.ts';
import { highwaysOf } from './highways.ts';
import { mainRoadsOf } from './main-roads.ts';
import { outlineOf } from './parks.ts';
import { type Cell, cellKey } from './plan.ts';
import { railwayOf } from './railway.ts';
import type { Way } from './roads.ts';
import { planStreets, type StreetPlan } from './street-plan.ts';
import { streetsOf } from './streets.ts';

/** The highways and main roads that a cell adds to the world. */
export const bigRoads: (cell: Cell) => Way[] = remember(6000, cellKey, (cell) => [...highwaysOf(cell), ...mainRoadsOf(cell)]);

/** What lies between the main roads of a cell. */
export interface Quarter {
  plan: StreetPlan;
  streets: Way[];
  /** The park's border; it begins at the corner where people walk in. */
  park?: LngLat[];
  railway?: LngLat[];
}

export const quarter: (cell: Cell) => Quarter = remember(1500, cellKey, layOut);

export function layOut(cell: Cell): Quarter {
  const plan = planStreets(cell);
  const { grid, park } = plan;
  return {
    plan,
    streets: streetsOf(plan),
    park: park ? outlineOf(park).map((corner) => grid.at(corner).world) : undefined,
    railway: railwayOf(plan),
  };
}
