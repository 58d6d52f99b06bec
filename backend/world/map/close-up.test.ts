/*
 * Checks that the houses drawn for a tile at zoom 15 are exactly those of its four tiles at zoom
 * 16, so that none is lost or doubled at an edge.
 */
import { expect, test } from 'vitest';
import type { LngLat } from '../../../lib/geo.ts';
import type { Tile } from '../../streets.ts';
import { testPlaces } from '../../test-places.ts';
import { drawCloseUp } from './close-up.ts';
import { tileWriter } from './tile-layers.ts';

function housesIn(tile: Tile): string[] {
  const houses: string[] = [];
  const area = (layer: string, outline: LngLat[]) => void (layer === 'building' && houses.push(String(outline)));
  drawCloseUp({ ...tileWriter(tile), area }, tile.zoom);
  return houses;
}

test.each(testPlaces)('at %s each house is in one of the four closer tiles that a tile holds', (_, { lat, lng }) => {
  const slope = (lat * Math.PI) / 180;
  const x = Math.floor(((lng + 180) / 360) * 2 ** 15);
  const y = Math.floor(((1 - Math.asinh(Math.tan(slope)) / Math.PI) / 2) * 2 ** 15);
  const houses = housesIn({ zoom: 15, x, y });
  const closer = [0, 1, 2, 3].flatMap((i) => housesIn({ zoom: 16, x: 2 * x + (i % 2), y: 2 * y + (i >> 1) }));
  // Without this, two empty lists would pass as equal.
  expect(houses.length).toBeGreaterThan(10);
  // Sorting leaves the order aside but still counts a house drawn twice.
  expect(closer.toSorted()).toEqual(houses.toSorted());
});
