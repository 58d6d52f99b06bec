import type { Caller, Tile } from '../../streets.ts';
import { fewAtOnce } from '../../turns.ts';
import { workThread } from '../../work-thread.ts';
import { LAST_TILE_ZOOM } from './style.ts';

const draw = workThread<{ tile: Tile }, Uint8Array>(new URL('thread.mjs', import.meta.url), { what: 'Drawing the map', memoryMb: 250 });
/** While the thread draws one, the next is there already. */
const turn = fewAtOnce(2);

/** A map asks for tiles as soon as it has its style, so the thread may start. */
export const expectTiles = (): void => draw({ tile: { zoom: 16, x: 0, y: 0 } }).end();

/** A tile, unless the map has none of that zoom or nobody wants it any more. A phone asks again for one that failed. */
export async function tileOf(tile: Tile, caller: Caller): Promise<Uint8Array | null> {
  if (tile.zoom > LAST_TILE_ZOOM + 2) return null;
  return turn(caller, async () => {
    if (!caller.isWanted()) return null;
    const talk = draw({ tile });
    return talk.next().finally(talk.end);
  });
}
