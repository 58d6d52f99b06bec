import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { drive } from '../state/drive.ts';
import { onDriveChange } from './drive-control.ts';
import { cancelSearch } from './route.ts';
import { hideCards, showSearchBar } from './route-cards.ts';

const FOCUS_MS = 80;

const field = () => byId<HTMLInputElement>('ktSearchInput')!;

function openSearchBar(): void {
  showSearchBar(true);
  setTimeout(() => field().focus(), FOCUS_MS);
}

function closeSearchBar(): void {
  showSearchBar(false);
  field().blur();
  field().value = '';
}

/** Ends the search, and the choice among what it has found. */
export function closeSearch(): void {
  closeSearchBar();
  cancelSearch();
  hideCards();
}

/** Where a driver types the destination. The search itself is the page's own, as when it is spoken. */
export function installSearchBar(): void {
  whenReady(() => {
    byId('ktNoDestPill')!.addEventListener('click', openSearchBar);
    for (const id of ['ktBtnSearchClose', 'ktBtnChoiceClose']) byId(id)!.addEventListener('click', closeSearch);
    field().addEventListener('keydown', ({ key }) => {
      if (key !== 'Enter') return;
      // The keyboard would cover the ways to choose from.
      field().blur();
      void window.KTRoute?.search(field().value);
    });
  });
  onDriveChange(() => drive.navigating && closeSearchBar());
}
