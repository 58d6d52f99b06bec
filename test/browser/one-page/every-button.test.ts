import { testEveryButton } from '../../kit/every-button.ts';

/** Opened from its bottom bar. */
const SCREENS = ['map', 'search', 'opendrive', 'profile', 'settings'].map((screen) => `/kt2 ${screen}`);

// They bring the map back to where it already is.
testEveryButton(SCREENS, { '/kt2 map': ['Recenter', 'kt-korvel-compass'] });
