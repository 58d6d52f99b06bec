import { distanceBetween, type LatLng } from './geo.ts';
import { METRES_PER_MILE } from './units.ts';

const FAR_MILES = 100;

/** Nobody is led so far by a word that may have been misheard: they are asked first. */
export const isFarAway = (from: LatLng, to: LatLng): boolean => distanceBetween(from.lat, from.lng, to.lat, to.lng) > FAR_MILES * METRES_PER_MILE;
