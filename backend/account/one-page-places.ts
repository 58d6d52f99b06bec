/** The one-page app's saved places: one list for each driver, among the settings. */
export const PLACES_BLOCK = 'one-page-places';
export const LONGEST_PLACES = 50_000;
