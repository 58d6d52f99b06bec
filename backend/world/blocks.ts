/*
 * Divides the street plan of a cell into blocks and tells what each is used for, what borders it
 * and what cuts through it. Blocks are numbered row by row from the south-west, and those out of
 * sight are dropped before their use and sides are worked out. The order of corners set by
 * cornersOf carries through to the sides and to whoever places houses.
 */
import type { LngLat } from '../../lib/geo.ts';
import { columnLine, isHighwayRow } from './crossings.ts';
import type { Corner } from './grid.ts';
import { isInPark } from './parks.ts';
import { hasRiver, northOfRiver } from './river.ts';
import type { StreetPlan } from './street-plan.ts';

/** The ground between four corners of the street grid. */
export interface Block {
  /** Counted from the cell's south-west corner. */
  index: number;
  corners: [southWest: LngLat, southEast: LngLat, northEast: LngLat, northWest: LngLat];
  use: 'homes' | 'shops' | 'park' | 'open';
  /** What lies along its south, east, north and west side. Houses stand along streets and keep away from highways. */
  sides: Side[];
  /** A railway or a diagonal street runs through it. */
  cutBy?: 'railway' | 'diagonal';
}

export type Side = 'street' | 'highway' | null;

/** Those blocks of a plan that somebody wants to see. */
export function blocksOf(plan: StreetPlan, isSeen: (corners: Block['corners']) => boolean): Block[] {
  const { grid, links, isSuburb, through, park, hasDiagonal, railwayAt } = plan;
  const { cell, east, north } = grid;
  // Keys look like "2,1-3,1" and have a direction, so sides are asked for from west to east and
  // from south to north.
  const streets = new Set(links.map(({ from, to }) => `${from}-${to}`));
  const sideBetween = (from: Corner, to: Corner): Side => {
    // Lines on the cell's rim are highways or main roads and aren't looked up among the links; a
    // line inside is a street only if a link runs there.
    const isOuter = from[1] === to[1] ? from[1] % north === 0 : from[0] % east === 0;
    if (!isOuter) return streets.has(`${from}-${to}`) ? 'street' : null;
    const isHighway =
      from[1] === to[1]
        ? isHighwayRow(cell.row + from[1] / north)
        : columnLine(cell.column + (from[0] / east) * cell.span, cell.row) === 'highway';
    return isHighway ? 'highway' : 'street';
  };
  const useOf = (x: number, y: number): Block['use'] => {
    if (isInPark(park, [x + 0.5, y + 0.5])) return 'park';
    const corners = cornersOf(x, y).map(grid.at);
    const banks = hasRiver(cell.row) ? corners.map(({ plan }) => northOfRiver(...plan, cell.row) > 0) : [];
    // Corners on both banks mean that the river runs through the block. Without a river the set is
    // empty and decides nothing.
    if (corners.some(({ isBlocked }) => isBlocked) || new Set(banks).size > 1) return 'open';
    // If through[0] is 3, the columns 2 and 3 on either side of it count as central.
    const isCentral = Math.abs(x + 0.5 - through[0]) < 1 || Math.abs(y + 0.5 - through[1]) < 1;
    return isCentral && !isSuburb ? 'shops' : 'homes';
  };
  const blockAt = (index: number): Block | [] => {
    const [x, y] = [index % east, Math.floor(index / east)];
    const corners = cornersOf(x, y).map((corner) => grid.at(corner).world) as Block['corners'];
    if (!isSeen(corners)) return [];
    const [southWest, southEast, northEast, northWest] = cornersOf(x, y);
    // The first and last blocks of the diagonal stay whole: with east at 6, only 1 to 4 are cut.
    const isOnDiagonal = hasDiagonal && x === y && x > 0 && x < east - 1;
    return {
      index,
      corners,
      use: useOf(x, y),
      sides: [
        sideBetween(southWest, southEast),
        sideBetween(southEast, northEast),
        sideBetween(northWest, northEast),
        sideBetween(southWest, northWest),
      ],
      cutBy: x === railwayAt ? 'railway' : isOnDiagonal ? 'diagonal' : undefined,
    };
  };
  return Array.from({ length: east * north }, (_, index) => index).flatMap(blockAt);
}

const cornersOf = (x: number, y: number): [Corner, Corner, Corner, Corner] => [
  [x, y],
  [x + 1, y],
  [x + 1, y + 1],
  [x, y + 1],
];
