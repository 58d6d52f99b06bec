import { html } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import type { LatLng } from '../../lib/geo.ts';
import { emptyText } from '../../ui/empty-text.ts';
import { type Category, CATEGORY_RADIUS_M } from '../category-words.ts';
import { findDriver, lastKnownPosition } from '../driver-position.ts';
import { measureDistance } from '../place-distance.ts';
import { placesOfCategory } from '../place-filters.ts';
import { placeRows } from '../place-row.ts';
import { placesIn, placesNearby } from '../place-service.ts';
import { type Place, toPlaces } from '../place.ts';
import { drawList } from '../steady-lists.ts';
import { type CategoryCache, freshPlaces, latestPlaces, readCategoryCache, rememberPlaces } from './category-cache.ts';
import { hideDeadNearbyText } from './dead-nearby-text.ts';
import { leaveOutOfNearby } from './nearby-list.ts';

const BOX = 'ktNearbyCategorySnapshotV102';
const POSITION_PATIENCE_MS = 7000;

/** Shown in this order, each with what the place service is asked for. */
const NEARBY: Array<[category: Category, query: string]> = [
  ['food', 'food'],
  ['fuel', 'fuel'],
  ['hotels', 'hotels'],
  ['hospital', 'hospitals'],
  ['parks', 'parks'],
  ['grocery', 'grocery'],
];

/** The box between the section's heading and its general list. */
function snapshotBox(): HTMLElement | null {
  const box = byId(BOX);
  if (box) return box;
  const heading = byId('ktNearbyHead');
  if (!heading) return null;
  const created = document.createElement('div');
  created.id = BOX;
  heading.after(created);
  drawList(created, emptyText('Finding closest places…'));
  hideDeadNearbyText();
  return created;
}

function say(text: string): void {
  drawList(snapshotBox(), emptyText(text));
  hideDeadNearbyText();
}

/** The closest place known of each category; far from all that is known, the latest ones. */
export function rowsFromCache(cache: CategoryCache, driver: LatLng | null): Place[] {
  return NEARBY.flatMap(([category]) => {
    const fresh = freshPlaces(cache, category, driver);
    const [place] = fresh.length ? fresh : latestPlaces(cache, category);
    // The stored distance counts from where the driver was then.
    return place ? [{ ...place, ...(driver && measureDistance(driver, place)) }] : [];
  });
}

export function drawSnapshot(places: Place[]): void {
  if (!places.length) return;
  drawList(snapshotBox(), html`${placeRows(places)}`);
  leaveOutOfNearby(places);
  hideDeadNearbyText();
}

/** Shows the closest place of each category, from the cache at once and then as the place service knows them. */
export async function refreshSnapshot(): Promise<void> {
  if (!snapshotBox()) return;
  const known = rowsFromCache(readCategoryCache(), lastKnownPosition());
  if (known.length) drawSnapshot(known);
  else say('Finding nearby places…');

  const driver = await findDriver(POSITION_PATIENCE_MS);
  if (!driver) {
    if (!known.length) say('Waiting for GPS to show nearby places…');
    return;
  }
  const places: Place[] = [];
  for (const [category, query] of NEARBY) {
    const place = await closestPlace(driver, category, query);
    if (place) places.push(place);
  }
  if (places.length) drawSnapshot(places);
  else if (!known.length) say('Nearby places are still loading…');
}

async function closestPlace(driver: LatLng, category: Category, query: string): Promise<Place | undefined> {
  const patienceMs = category === 'hospital' ? 18_000 : 12_000;
  try {
    const items = placesIn(await placesNearby(driver, { mode: category, q: query, radius: CATEGORY_RADIUS_M }, patienceMs));
    const matching = placesOfCategory(items, category);
    const places = matching.length ? matching : toPlaces(items, category);
    if (places.length) return freshPlaces(rememberPlaces(category, driver, places), category, driver)[0];
  } catch {
    // What is known already will do.
  }
  return freshPlaces(readCategoryCache(), category, driver)[0];
}
