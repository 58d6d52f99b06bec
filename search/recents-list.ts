/*
 * Draws the recent places once if a position is known, and otherwise twice: at once with the
 * stored distances, then again when the wait for the driver ends. Clearing empties the stored list
 * and draws anew.
 */
import { byId } from '../browser/dom.ts';
import { emptyText } from '../ui/empty-text.ts';
import { findDriver, lastKnownPosition } from './driver-position.ts';
import { placeRows } from './place-row.ts';
import { clearRecents, measureRecents } from './recents.ts';
import { drawList } from './steady-lists.ts';

const MOST_ROWS = 12;
const POSITION_PATIENCE_MS = 3500;

export async function drawRecents(): Promise<void> {
  const known = lastKnownPosition();
  draw(known);
  // The list is read again after the wait: the driver may have cleared it or picked a place meanwhile.
  if (!known) draw(await findDriver(POSITION_PATIENCE_MS));
}

function draw(driver: Parameters<typeof measureRecents>[0]): void {
  // Measuring works on the whole stored list; the cut to twelve limits the rows, not what is kept.
  const recents = measureRecents(driver).slice(0, MOST_ROWS);
  byId('ktRecentClear')!.hidden = !recents.length;
  drawList(byId('ktRecentBody'), recents.length ? placeRows(recents) : emptyText('No recent searches yet.'));
}

export function installClearRecents(): void {
  byId('ktRecentClear')?.addEventListener('click', () => {
    clearRecents();
    void drawRecents();
  });
}
