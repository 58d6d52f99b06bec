/** The one-page app's saved places: one list for each driver, among the settings. */
export const PLACES_BLOCK = 'one-page-places';
/** When the driver changed or removed each of them last, in ms. */
export const PLACE_TIMES_BLOCK = 'one-page-place-times';
/** When each kind of the profile page's places was removed, in ms, by its name. */
export const REMOVED_BLOCK = 'removed-places';
export const LONGEST_PLACES = 50_000;
