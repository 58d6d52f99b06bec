import { brotliCompressSync, constants } from 'node:zlib';
import { remember } from '../../bounded-cache.ts';
import type { Tile } from '../../streets.ts';
import { drawCloseUp } from './close-up.ts';
import { drawOverview } from './overview.ts';
import { tileWriter } from './tile-layers.ts';

/** From here on a tile shows every road; before, only what can be told apart. */
const CLOSE_UP_FROM = 12;

export function drawTile(tile: Tile): Uint8Array {
  const writer = tileWriter(tile);
  if (tile.zoom >= CLOSE_UP_FROM) drawCloseUp(writer, tile.zoom);
  else drawOverview(writer, tile.zoom);
  return writer.write();
}

/** From here on tiles take longer to pack and hardly shrink. */
const PACKED = { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } };

/** The latest tiles, since several phones and every base-map change ask for the same ones. */
export const packedTile: (tile: Tile) => Uint8Array = remember(
  400,
  ({ zoom, x, y }) => `${zoom}/${x}/${y}`,
  (tile) => brotliCompressSync(drawTile(tile), PACKED),
);
