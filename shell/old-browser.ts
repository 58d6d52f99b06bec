import { tabStore } from '../browser/storage.ts';

/**
 * The oldest browsers that the app supports know all of this: Safari 17, Chrome 120 and Firefox 121. The build and the
 * linter hold the code to them.
 */
const isTooOld = () => typeof URL.canParse !== 'function' || !CSS.supports('selector(:has(a))');

const WORDS = 'This browser is too old for parts of Korvel Tambo. You need Safari 17 (iOS 17), Chrome 120 or Firefox 121.';

const TOLD = 'kt_told_old_browser';

/** Tells who has an older one why things are missing, until they touch the screen. Answers whether it is one. */
export function tellOldBrowser(show: (words: string) => HTMLElement): boolean {
  if (!isTooOld()) return false;
  if (tabStore.readText(TOLD)) return true;
  const note = show(WORDS);
  const hide = () => {
    note.remove();
    tabStore.writeText(TOLD, '1');
  };
  document.addEventListener('click', hide, { once: true, capture: true });
  return true;
}
