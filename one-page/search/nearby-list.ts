/*
 * Fills the nearby list of the search page. renderNearby asks the geocoder for all categories at
 * once around the driver's place, nearest merges the answers into one short list, and placeRow
 * draws it. A shared counter numbers the calls, so an answer that comes after a newer call is
 * thrown away.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { driverPlace } from '../../browser/weak-signal.ts';
import { distanceBetween, EARTH_RADIUS_MILES, isPosition, type LatLng } from '../../lib/geo.ts';
import { emptyText } from '../../ui/empty-text.ts';
import type { GivenPlace } from './place.ts';
import { placeRow } from './place-row.ts';
import { tryAgain } from './try-again.ts';

const CATEGORIES = [
  { query: 'Gas', icon: '⛽', colour: 'purple' },
  { query: 'Food', icon: '🍽️', colour: 'orange' },
  { query: 'Coffee', icon: '☕', colour: 'green' },
  { query: 'Parking', icon: '🅿️', colour: 'blue' },
  { query: 'Pharmacy', icon: '💊', colour: 'green' },
  { query: 'Grocery', icon: '🛒', colour: 'purple' },
  { query: 'Hospital', icon: '🏥', colour: 'blue' },
  { query: 'Bank', icon: '🏦', colour: 'green' },
];
const FARTHEST_MILES = 15;
const MOST = 12;
/** A road is no place to go to, unless its name says more. */
const ROAD_NAME = /^[\w\s]+\b(street|avenue|boulevard|highway|parkway|drive|road|lane)$/i;
/**
 * "Old Post Road" is dropped, while "Martin Luther King Boulevard" stays because it has four
 * words.
 */
const isRoad = (name: string) => ROAD_NAME.test(name.trim()) && name.trim().split(/ +/).length <= 3;

interface Nearby extends GivenPlace {
  miles: number;
  icon: string;
  colour: string;
}
type Feature = { text?: string; place_name?: string; center?: number[]; _korvel?: { address?: string } };

/** What all categories found around a position, the nearest first and each name once. */
export function nearest(found: Feature[][], at: LatLng): Nearby[] {
  const seen = new Set<string>();
  const places = found.flatMap((features, category) =>
    features.flatMap(({ text, place_name, center, _korvel }) => {
      const name = text || place_name || '';
      if (!isPosition(center) || !name || isRoad(name)) return [];
      // A center holds the longitude first.
      const [lng, lat] = center;
      // Rounded to tenths before the limit is checked, so 15.04 miles still counts as 15 and 15.06
      // does not.
      const miles = Math.round(distanceBetween(at.lat, at.lng, lat, lng, EARTH_RADIUS_MILES) * 10) / 10;
      const key = name.trim().toLowerCase();
      // Written as a negation so that a distance that is not a number is dropped too. A name is
      // noted only after this check, so a branch too far away does not shut out a later one within
      // reach.
      if (!(miles <= FARTHEST_MILES) || seen.has(key)) return [];
      seen.add(key);
      return [{ name, address: _korvel?.address || place_name, lat, lng, miles, ...CATEGORIES[category]! }];
    }),
  );
  return places.sort((a, b) => a.miles - b.miles).slice(0, MOST);
}

let latest = 0;

/** Rows that are there stay until new ones come. */
export async function renderNearby(): Promise<void> {
  const list = document.querySelector<HTMLElement>('.kt-search-results[data-results="nearby"]');
  // Counted even when there is no list, which also outdates a search still under way.
  latest += 1;
  const mine = latest;
  if (!list) return;
  const show = (content: TemplateResult) => render(content, list);
  const { lat, lng } = driverPlace() ?? {};
  if (!lat || !lng) {
    show(emptyText('Waiting for GPS…'));
    return;
  }
  const isEmpty = () => !list.querySelector('.kt-search-result');
  if (isEmpty()) show(emptyText('Finding nearby places…'));
  try {
    // A failed category becomes null instead of failing them all; the order stays that of
    // CATEGORIES, which nearest relies on for icon and colour.
    const found = await Promise.all(
      CATEGORIES.map(({ query }) => window.ktSearchGeocode!(query, lat, lng).then(({ features }) => features, () => null)),
    );
    if (mine !== latest) return;
    // Only when no category answered is it an error; empty answers lead to the "No nearby places
    // found." text.
    if (found.every((features) => !features)) throw new Error('no answer');
    const places = nearest(found.map((features) => features ?? []), { lat, lng });
    show(places.length ? html`${places.map((place) => placeRow(place, place))}` : emptyText('No nearby places found.'));
  } catch (error) {
    console.warn('[Nearby]', error);
    if (mine !== latest) return;
    // Old rows are worth more than an error text, so it shows only where there are none.
    if (isEmpty()) show(emptyText('Could not load nearby places.'));
    tryAgain(renderNearby, () => mine === latest);
  }
}
