import { barePath, pageAddress } from '../browser/page/addresses.ts';
import { whilePageLasts } from '../browser/page/page-life.ts';
import { openSurface } from '../ui/open-surface.ts';
import { hopTo } from '../ui/page-hop.ts';

const ITEMS = '.kt-shell-nav-item[data-target], .nav-item[data-target]';

/** The name under which the bottom bars know a page. */
export function pageName(path: string): string {
  return path === '/kt' ? 'map-v10' : path.slice(path.lastIndexOf('/') + 1) || 'map';
}

/** Makes the bottom bar of a shell page work: a tap loads the item's page, the current page's item is marked. */
export function installNavRouter(): void {
  // A path that ends in "/" is a folder's, not its last page's.
  const current = pageName(location.pathname.endsWith('/') ? '/' : barePath(location.pathname));

  document.addEventListener(
    'click',
    (event) => {
      const item = event.target instanceof Element && event.target.closest<HTMLElement>(ITEMS);
      const target = item && item.dataset['target'];
      if (!target) return;
      event.preventDefault();
      if (target === '/kt' || target === 'eye-view') openSurface(target === '/kt' ? 'map' : 'eye');
      else if (target !== current) void hopTo(pageAddress(target));
    },
    { capture: true, signal: whilePageLasts() },
  );

  for (const item of document.querySelectorAll<HTMLElement>(ITEMS)) {
    item.classList.toggle('active', item.dataset['target'] === current);
  }
}
