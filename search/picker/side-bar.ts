import { pageAddress } from '../../browser/addresses.ts';
import { mapPage } from '../../browser/map-page.ts';
import { hopTo } from '../../ui/page-hop.ts';

/** Where the items of the wide screen's side bar lead. */
const TARGETS: Record<string, string> = {
  map: '/kt',
  search: 'search-v2',
  ardrive: 'eye-view',
  opendrive: 'open-drive',
  profile: 'profile',
};

export function installSideBar(): void {
  for (const item of document.querySelectorAll<HTMLElement>('.kt-side-bar [data-page]')) {
    item.addEventListener('click', () => {
      const target = TARGETS[item.dataset['page'] ?? ''] ?? TARGETS['map']!;
      void hopTo(pageAddress(target === TARGETS['map'] ? mapPage() : target));
    });
  }
}
