/*
 * Removes the route record and the picker's record from both local and session storage, then
 * writes the outcome into the page's status and detail elements, which must exist. A failed
 * removal is reported there too.
 */
import { byId } from '../../browser/dom.ts';
import { PICKER_KEY } from '../../lib/picker-state.ts';
import { ROUTE_KEY } from '../../lib/route/route-record.ts';

const KEYS = [ROUTE_KEY, PICKER_KEY];

/** A way out for a driver whose phone keeps starting an old route. */
export function clearRoute(): void {
  const show = (status: string, detail: string) => {
    byId('status')!.textContent = status;
    byId('detail')!.textContent = detail;
  };
  try {
    for (const key of KEYS) for (const storage of [localStorage, sessionStorage]) storage.removeItem(key);
    show('Route cleared.', `${KEYS.join(' and ')} removed.`);
  } catch (error) {
    show('Error clearing route.', error instanceof Error ? error.message : String(error));
  }
}
