import { fetchPage, giveEntryBack } from '../browser/page/turn-into.ts';
import { rememberRoute, storeRoute } from '../browser/records/route-store.ts';
import type { RouteRecord } from '../lib/route/route-record.ts';
import { whyNotKept } from '../ui/not-kept.ts';
import { showToast } from '../ui/toast.ts';

const NOTICE_MS = 5000;
/** Stands on the button until the map is there. */
export const LOADING_MAP = 'Loading the map…';

export const noConnection = (button: string) => `No connection. Tap ${button} again when you're back online.`;

interface Beginning {
  /** Of the map. */
  address: string;
  /** Asked for once the map is there: how long ago a drive began tells it from one that goes on. */
  route: () => RouteRecord;
  /** The words on the button that was tapped. */
  button: string;
  /** Runs once the route is stored, before the map opens. */
  prepare: (record: RouteRecord) => unknown;
}

/**
 * Hands a route over to the map and opens it, however slowly it comes. Where the driver has to stay, they hear why, and `back`
 * tells of it as if they had gone Back. The drive that was under way stays as it is while the map is fetched, and comes back
 * with a driver who goes Back later.
 */
export async function beginDrive(back: AbortSignal, { address, route, button, prepare }: Beginning): Promise<void> {
  const open = await fetchPage(address, back);
  if (back.aborted) return;
  if (!open) {
    giveEntryBack();
    showToast(noConnection(button), { ms: NOTICE_MS, isWarning: true });
    return;
  }
  const undo = rememberRoute();
  const record = route();
  if (!storeRoute(record)) {
    undo();
    giveEntryBack();
    alert(whyNotKept('Could not save the route. Please try again.'));
    return;
  }
  back.addEventListener('abort', undo);
  await prepare(record);
  if (!back.aborted) await open(undo);
}
