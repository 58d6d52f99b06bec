import { tabStore } from './storage.ts';

const KEY = 'kt_map_page';
const MAP_PAGES = ['/kt', '/kt2', '/korvel-tambo-map'] as const;

export type MapPage = (typeof MAP_PAGES)[number];

/** The app that the driver has open: the pages around the map lead back to it. */
export const rememberMapPage = (page: MapPage) => tabStore.writeText(KEY, page);

/** Where "Map" leads: to the app that the driver came from. */
export const mapPage = (): MapPage => MAP_PAGES.find((page) => page === tabStore.readText(KEY)) ?? '/kt';
