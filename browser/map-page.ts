import { pageAddress } from './page/addresses.ts';
import { tabStore } from './storage.ts';

const KEY = 'kt_map_page';
const MAP_PAGES = ['/kt', '/kt2', '/korvel-tambo-map'] as const;

export type MapPage = (typeof MAP_PAGES)[number];

/** The app that the driver has open: the pages around the map lead back to it. */
export const rememberMapPage = (page: MapPage) => tabStore.writeText(KEY, page);

/** Where "Map" leads: to the app that the driver came from. */
export const mapPage = (): MapPage => MAP_PAGES.find((page) => page === tabStore.readText(KEY)) ?? '/kt';

/** Where "Eye View" leads: to the camera of the same app. */
export const eyeAddress = () => pageAddress(mapPage(), { eye: 1 });

/** Whether the page was opened for the Eye. Loaded again, it shows what the driver has chosen since. */
export function isOpenedForEye(): boolean {
  const address = new URL(location.href);
  if (address.searchParams.get('eye') !== '1') return false;
  address.searchParams.delete('eye');
  history.replaceState(history.state, '', address);
  return true;
}
