import type { LngLat } from '../../../lib/geo.ts';
import { chance } from '../../chance.ts';
import { cellSpan, COLUMNS, HIGHWAY_EVERY, modulo, toPlan, toWorld } from '../plan.ts';
import { hasRiver, riverLine } from '../river.ts';
import { type Town, townAt } from '../towns.ts';
import type { Bounds, TileWriter } from './tile-layers.ts';

/** From afar a tile shows the highways between ever larger blocks of cells, each with its main town. */
const BLOCKS = [HIGHWAY_EVERY * 64, HIGHWAY_EVERY * 16, HIGHWAY_EVERY * 4, HIGHWAY_EVERY] as const;

/** How many kinds of block a zoom shows: roads and towns appear before they get crowded. */
const shown = (zoom: number) => (zoom < 4 ? 1 : zoom < 7 ? 2 : zoom < 9 ? 3 : 4);

/** The rectangle of the plan that a tile covers, with room for what reaches in from outside. */
function planBounds({ west, east, south, north }: Bounds, room: number) {
  const middleLng = (west + east) / 2;
  if (east - west > 90) return { west: 0, east: COLUMNS, south: -6800, north: 6800 };
  const corners = [south, (south + north) / 2, north].flatMap((lat) =>
    [west, middleLng, east].map((lng) => {
      const { u, v } = toPlan(Math.max(-85, Math.min(85, lat)), lng);
      // Keep the corners of a tile at the antimeridian together.
      const middle = ((middleLng + 180) / 360) * COLUMNS;
      return { u: u + COLUMNS * Math.round((middle - u) / COLUMNS), v };
    }),
  );
  const us = corners.map(({ u }) => u);
  const vs = corners.map(({ v }) => v);
  return {
    west: Math.min(...us) - room,
    east: Math.max(...us) + room,
    south: Math.max(-6800, Math.min(...vs) - room),
    north: Math.min(6800, Math.max(...vs) + room),
  };
}

export function drawOverview(tile: TileWriter, zoom: number): void {
  const plan = planBounds(tile.bounds, 2 ** Math.max(0, 12 - zoom));
  const blocks = BLOCKS.slice(0, shown(zoom));
  drawHighways(tile, plan, blocks.at(-1)!, zoom);
  drawTowns(tile, plan, blocks, zoom);
  if (zoom >= 7) drawRivers(tile, plan, zoom);
  drawWoods(tile, plan, zoom);
}

type Plan = ReturnType<typeof planBounds>;

function drawHighways(tile: TileWriter, plan: Plan, every: number, zoom: number): void {
  const step = every / 6;
  const properties = (line: number): Record<string, string | number> => ({
    class: modulo(line, HIGHWAY_EVERY * 4) === 0 ? 'motorway' : 'trunk',
  });
  for (let row = ceilTo(plan.south, every); row <= plan.north; row += every) {
    for (let column = floorTo(plan.west, every); column < plan.east; column += every) {
      if (zoom < 9 && chance('seen row', modulo(column, COLUMNS), row, every) < 0.22) continue;
      tile.line('transportation', path(column, row, column + every, row, step), properties(row));
    }
  }
  for (let row = floorTo(plan.south, every); row < plan.north; row += every) {
    const span = cellSpan(row + every / 2);
    for (let column = ceilTo(plan.west, every * span); column <= plan.east; column += every * span) {
      if (zoom < 9 && chance('seen column', modulo(column, COLUMNS), row, every) < 0.22) continue;
      tile.line('transportation', path(column, row, column, row + every, step), properties(column / span));
    }
  }
}

function path(u: number, v: number, toU: number, toV: number, step: number): LngLat[] {
  const pieces = Math.round(Math.max(toU - u, toV - v) / step);
  return Array.from({ length: pieces + 1 }, (_, i) => toWorld(u + ((toU - u) * i) / pieces, v + ((toV - v) * i) / pieces));
}

/** The main town of a block is that of one of the smaller blocks in it, so towns keep their place on every zoom. */
function mainTown(column: number, row: number, size: number): Town {
  if (size === HIGHWAY_EVERY) return townAt(column, row);
  const part = size / 4;
  const aside = (way: string) => part * Math.floor(4 * chance(`main town ${way}`, modulo(column, COLUMNS), row, size));
  return mainTown(column + aside('east'), row + aside('north'), part);
}

const TOWN_CLASS = ['city', 'city', 'town', 'village'];

function drawTowns(tile: TileWriter, plan: Plan, blocks: readonly number[], zoom: number): void {
  const seen = new Set<string>();
  for (const [rank, block] of blocks.entries()) {
    for (let row = floorTo(plan.south, block); row < plan.north; row += block) {
      const wide = block * cellSpan(row + block / 2);
      for (let column = floorTo(plan.west, wide); column < plan.east; column += wide) {
        const { name, at } = mainTown(column, row, block);
        const key = String(at);
        if (seen.has(key)) continue;
        seen.add(key);
        // Seen from space, only the larger half of the cities shines.
        const size = chance('town size', Math.round(at[0] * 1000), Math.round(at[1] * 1000));
        if (zoom < 4 && size < 0.5) continue;
        tile.point('place', at, { class: TOWN_CLASS[rank]!, name, rank: rank + 1, glow: (1.4 - 0.25 * rank) * (0.4 + size) });
      }
    }
  }
}

function drawRivers(tile: TileWriter, plan: Plan, zoom: number): void {
  const step = Math.max(1, 2 ** (11 - zoom)) / 3;
  for (let row = Math.floor(plan.south); row < plan.north; row++) {
    if (!hasRiver(row)) continue;
    const points: LngLat[] = [];
    for (let u = floorTo(plan.west, step); u <= plan.east + step; u += step) points.push(toWorld(u, riverLine(u, row)));
    tile.line('water', points, { class: 'river' });
  }
}

/** Soft patches of woodland, one to a block, that give the land between the highways its shape. */
function drawWoods(tile: TileWriter, plan: Plan, zoom: number): void {
  // Half a block, unless that is so small on the screen that a phone has hundreds to lay out.
  const size = BLOCKS[shown(zoom) - 1]! / (zoom < 3 || zoom === 4 || zoom >= 10 ? 1 : 2);
  for (let row = floorTo(plan.south, size); row < plan.north; row += size) {
    const wide = size * cellSpan(row + size / 2);
    for (let column = floorTo(plan.west, wide); column < plan.east; column += wide) {
      const odds = (what: string) => chance(`wood ${what}`, modulo(column, COLUMNS), row, size);
      if (odds('there') < 0.45) continue;
      const radius = 0.28 + 0.3 * odds('size');
      const middle = [column + wide * (0.2 + 0.6 * odds('east')), row + size * (0.2 + 0.6 * odds('north'))] as const;
      const outline = Array.from({ length: 33 }, (_, i) => {
        const turn = ((i % 32) / 32) * 2 * Math.PI;
        const wave = 1 + 0.25 * Math.sin(2 * turn + 6 * odds('a')) + 0.16 * Math.sin(3 * turn + 6 * odds('b'));
        return toWorld(middle[0] + Math.cos(turn) * wide * radius * wave, middle[1] + Math.sin(turn) * size * radius * wave);
      });
      tile.area('landcover', outline, { class: 'wood' });
    }
  }
}

const floorTo = (value: number, step: number) => Math.floor(value / step) * step;
const ceilTo = (value: number, step: number) => Math.ceil(value / step) * step;
