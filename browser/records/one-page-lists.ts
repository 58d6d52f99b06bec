/** Lists that the one-page app and its older scripts keep on the device. */
export const PLACES_KEY = 'kt_saved_places';
export const RECENT_KEY = 'kt_recent_searches';
