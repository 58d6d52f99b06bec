import { kt2 } from '../../browser/kt2.ts';
import { pageAddress } from '../../browser/page/addresses.ts';
import { leaveFor } from '../../browser/page/leave-page.ts';
import { show } from '../shown.ts';
import { speak } from '../voice.ts';

const OFFLINE = "I can't open that without a connection.";

/** The pages that stand in for screens where the app isn't one page. */
const PAGES: Partial<Record<string, string>> = {
  search: 'search-v2',
  settings: 'settings',
  profile: 'profile',
  opendrive: 'open-drive',
  music: 'music-v2',
  messages: 'messages',
  contacts: 'messages',
};

/** Whether this page shows its parts as screens. */
export const hasScreens = () => document.querySelector('[data-screen]') !== null;

/** What lies over a screen would hide it. */
export function showScreen(name: string): void {
  kt2().closePanels?.();
  kt2().screenShow?.(name);
}

/** Shows what the driver asked to see; false when there is no such thing. */
export function openScreen(name: string): boolean {
  if (hasScreens()) {
    showScreen(name);
    return Boolean(kt2().screenShow);
  }
  if (name === 'map' || name === 'ar') {
    kt2().chooseSurface?.(name === 'ar' ? 'eye' : 'map', 'voice');
    return Boolean(kt2().chooseSurface);
  }
  const target = PAGES[name];
  if (!target) return false;
  void leaveFor(pageAddress(target)).then((isLeaving) => {
    if (isLeaving) return;
    show(OFFLINE);
    speak(OFFLINE);
  });
  return true;
}
