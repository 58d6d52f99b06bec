/*
 * Places houses in the visible blocks of a cell, in rows along those sides that are streets. A
 * block is measured in metres from its south-west corner, and each house is turned into
 * coordinates only when it is added. Every block begins its own series of random numbers, from
 * which its houses draw in turn, so a draw that is added or moved shifts the values of all later
 * ones in that block.
 */
import type { LngLat } from '../../lib/geo.ts';
import { type Block, blocksOf, type Side } from './blocks.ts';
import { series } from '../chance.ts';
import { type Cell, METRES_PER_DEGREE } from './plan.ts';
import { quarter } from './town.ts';

export interface Building {
  /**
   * A closed ring: the first corner is repeated at the end.
   */
  outline: LngLat[];
  middle: LngLat;
  /** Metres. */
  height: number;
}

/** Ramps reach this far to the side of a highway. */
const HIGHWAY_ROOM_M = 100;

/** Simple houses in rows along the streets of a cell, in those blocks that somebody wants to see. */
export const buildingsIn = (cell: Cell, isSeen: (corners: Block['corners']) => boolean): Building[] =>
  blocksOf(quarter(cell).plan, isSeen).flatMap((block) => build(block, series('building', cell.column, cell.row, block.index)));

function build(block: Block, random: () => number): Building[] {
  if (block.use === 'park' || block.use === 'open') return [];
  const [southWest, southEast, , northWest] = block.corners;
  // Degrees of longitude shrink towards the poles; at 60° they are half as long as at the equator.
  const lngScale = METRES_PER_DEGREE * Math.cos((southWest[1] * Math.PI) / 180);
  const width = Math.hypot((southEast[0] - southWest[0]) * lngScale, (southEast[1] - southWest[1]) * METRES_PER_DEGREE);
  const depth = Math.hypot((northWest[0] - southWest[0]) * lngScale, (northWest[1] - southWest[1]) * METRES_PER_DEGREE);
  const isShops = block.use === 'shops';
  const plot = isShops ? 36 : 20;
  const house = isShops ? { wide: 30, deep: 26 } : { wide: 14, deep: 12 };
  const setback = 13;
  const buildings: Building[] = [];
  const add = (x: number, y: number, wide: number, deep: number) => {
    const middle = [x / width, y / depth] as const;
    // Judged by the middle of the house: the strip from 0.34 to 0.66 of the width stays free.
    if (block.cutBy === 'railway' && Math.abs(middle[0] - 0.5) < 0.16) return;
    if (block.cutBy === 'diagonal' && Math.abs(middle[0] - middle[1]) < 0.27) return;
    const [x1, x2, y1, y2] = [(x - wide / 2) / width, (x + wide / 2) / width, (y - deep / 2) / depth, (y + deep / 2) / depth];
    const outline = [pointIn(block, x1, y1), pointIn(block, x2, y1), pointIn(block, x2, y2), pointIn(block, x1, y2), pointIn(block, x1, y1)];
    // The cube makes tall shops rare: a draw of 0.5 gives 11 m, and the range is 7 to 44 m. Homes
    // have 4 to 8 m.
    const height = isShops ? 7 + Math.floor(random() ** 3 * 38) : 4 + Math.floor(random() * 5);
    buildings.push({ outline, middle: pointIn(block, ...middle), height });
  };
  const [south, east, north, west] = block.sides;
  /** Middles of the plots that fit between two sides of the block. */
  const plots = (length: number, start: Side, end: Side, corner: number) => {
    const low = start === 'highway' ? HIGHWAY_ROOM_M : corner;
    const high = length - (end === 'highway' ? HIGHWAY_ROOM_M : corner);
    const count = Math.max(0, Math.floor((high - low) / plot));
    // The row is centred, so both ends share what is left over. For homes, 100 m with 13 m off
    // each end leaves 74 m: three plots, with middles at 30, 50 and 70.
    return Array.from({ length: count }, (_, i) => (low + high) / 2 + (i - (count - 1) / 2) * plot);
  };
  const deepAt = () => house.deep * (0.85 + 0.35 * random());
  // At most 1.1 times the usual width, 15.4 m on a plot of 20 or 33 m on one of 36, so neighbours
  // in a row don't touch.
  const wideAt = () => house.wide * (0.8 + 0.3 * random());
  for (const [side, isFar] of [[south, false], [north, true]] as const) {
    if (side !== 'street') continue;
    for (const x of plots(width, west!, east!, setback)) {
      if (random() < 0.08) continue;
      const deep = deepAt();
      const y = setback + deep / 2 + random() * 2;
      add(x, isFar ? depth - y : y, wideAt(), deep);
    }
  }
  // The corners are taken by the houses of the streets in the south and in the north.
  const corner = setback + house.deep + 12;
  for (const [side, isFar] of [[west, false], [east, true]] as const) {
    if (side !== 'street') continue;
    // For homes the corner is 37 m, while houses along the south reach 13 + 2 + 14.4 = 29.4 m at
    // most.
    for (const y of plots(depth, south!, north!, corner)) {
      if (random() < 0.12) continue;
      const deep = deepAt();
      const x = setback + deep / 2 + random() * 2;
      // These houses face east or west, so their depth runs along x and the two sizes change
      // places.
      add(isFar ? width - x : x, y, deep, wideAt());
    }
  }
  return buildings;
}

/** The point of a block at a part of its width and of its depth. */
const pointIn = ({ corners }: Block, x: number, y: number): LngLat => [mix(corners, 0, x, y), mix(corners, 1, x, y)];

/**
 * Blends along the south and north sides first, then between them, so houses follow a block that
 * isn't a true rectangle.
 */
const mix = ([a, b, c, d]: Block['corners'], axis: 0 | 1, x: number, y: number): number =>
  (a[axis] * (1 - x) + b[axis] * x) * (1 - y) + (d[axis] * (1 - x) + c[axis] * x) * y;
