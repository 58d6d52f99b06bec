/*
 * Gives each side bar item its click: a name listed in TARGETS hops to that page, and any other
 * opens a surface, "eye" for ardrive and "map" for the rest, a missing name included.
 */
import { pageAddress } from '../../browser/page/addresses.ts';
import { openSurface } from '../../ui/open-surface.ts';
import { hopTo } from '../../ui/page-hop.ts';

/** Where the items of the wide screen's side bar lead. */
const TARGETS: Record<string, string> = {
  search: 'search-v2',
  opendrive: 'open-drive',
  profile: 'profile',
};

export function installSideBar(): void {
  for (const item of document.querySelectorAll<HTMLElement>('.kt-side-bar [data-page]')) {
    item.addEventListener('click', () => {
      const page = item.dataset['page'] ?? '';
      const target = TARGETS[page];
      if (target) void hopTo(pageAddress(target));
      else openSurface(page === 'ardrive' ? 'eye' : 'map');
    });
  }
}
