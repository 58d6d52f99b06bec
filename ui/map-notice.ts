import { showToast } from './toast.ts';

const UNFIT = "This phone can't show the map. Guidance continues without it.";
const ON_ITS_WAY = 'The map will appear once your connection is better. Guidance continues without it.';

/** Says why a page has no map: a phone that can't draw one, or only a dead spot while it loads. */
export function showNoMap(notice: HTMLElement | null, error: unknown, isOnItsWay = false): void {
  console.error('[KT map] no map', error);
  if (!notice) return;
  notice.textContent = isOnItsWay ? ON_ITS_WAY : UNFIT;
  notice.hidden = false;
}

const STREETS_LOST_MS = 6000;

/** The road ahead stays free: the notice goes by itself, and so does what it tells of. */
export const tellLostStreets = (): void =>
  showToast('The map waits for a connection.', { ms: STREETS_LOST_MS });
