/*
 * Looks after the wall once its tiles are in the page: it opens the viewer on a click, marks tiles
 * whose media failed and has the videos watched. The listeners sit on the feed, so tiles drawn
 * later need none of their own.
 */
import { watchVideos } from '../feed/seen-videos.ts';
import { openViewer } from './viewer.ts';

const TILE = '.ke-observation-tile';
const AFTER_DRAWING_MS = 80;
const AFTER_ERROR_MS = 20;

declare global {
  interface Window {
    keRefreshObservationVideos?: typeof watchVideos;
    cleanFluidWallV71?: typeof cleanFluidWallV71;
  }
}

/** Marks tiles without a picture. They keep their place, so that nothing on the wall moves. */
function cleanFluidWallV71(): boolean {
  const wall = document.querySelector('.ke-fluid-wall-v71');
  for (const tile of wall?.querySelectorAll(TILE) ?? []) {
    if (hasFailed(tile)) tile.classList.add('ke-media-check-failed-v78j');
  }
  watchVideos();
  return wall !== null;
}

function hasFailed(tile: Element): boolean {
  const media = tile.querySelector('.ke-tile-media');
  // An image still loading isn't complete, so a width of zero means a failure only together with
  // complete.
  const isBroken = media instanceof HTMLImageElement && media.complete && media.naturalWidth === 0;
  return !media || isBroken || tile.matches('.ke-media-failed, .ke-no-media');
}

export const afterWallDrawn = (): void => void setTimeout(cleanFluidWallV71, AFTER_DRAWING_MS);

export function installWallUpkeep(feed: HTMLElement): void {
  Object.assign(window, { keRefreshObservationVideos: watchVideos, cleanFluidWallV71 });
  feed.addEventListener('click', ({ target }) => {
    const tile = (target as Element).closest<HTMLElement>(TILE);
    if (tile) openViewer(tile);
  });
  // Error events of media don't bubble, so the feed hears them only while capturing. The class set
  // here is what hasFailed finds shortly afterwards.
  feed.addEventListener(
    'error',
    ({ target }) => {
      const tile = (target as Element).closest(TILE);
      if (!tile) return;
      if (target instanceof HTMLImageElement) target.dataset['keMediaError'] = '1';
      tile.classList.add('ke-media-failed');
      setTimeout(cleanFluidWallV71, AFTER_ERROR_MS);
    },
    { capture: true },
  );
}
