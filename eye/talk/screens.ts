import { pageAddress } from '../../browser/addresses.ts';
import { app, page } from '../app.ts';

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

/** Shows what the driver asked to see; false when there is no such thing. */
export function openScreen(name: string, params: Record<string, string> = {}): boolean {
  if (hasScreens()) {
    app().screenShow?.(name);
    return Boolean(app().screenShow);
  }
  if (name === 'map' || name === 'ar') {
    page().KTApplySurfaceBlendV15?.(name === 'ar' ? 'eye' : 'map', 'voice');
    return Boolean(page().KTApplySurfaceBlendV15);
  }
  const target = PAGES[name];
  if (!target) return false;
  location.href = pageAddress(target, params);
  return true;
}
