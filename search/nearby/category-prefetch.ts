/*
 * Fills the category cache around the driver ahead of need, one category after another. A position
 * that is already known is used at once; otherwise the run waits a limited time and gives up
 * without one. Each category is skipped while its cache entry is fresh, and a failed request
 * leaves the rest of the run going.
 */
import type { LatLng } from '../../lib/geo.ts';
import { CATEGORIES, type Category, CATEGORY_RADIUS_M } from '../category-words.ts';
import { findDriver, lastKnownPosition } from '../driver-position.ts';
import { placesOfCategory } from '../place-filters.ts';
import { placesIn, placesNearby } from '../place-service.ts';
import { freshPlaces, readCategoryCache, rememberPlaces } from './category-cache.ts';

const ORDER: Category[] = ['fuel', 'food', 'hotels', 'hospital', 'parks', 'grocery'];
const POSITION_PATIENCE_MS = 4000;
const PATIENCE_MS = 6500;

let isRunning = false;

/** Asks for the categories around the driver, so that the tiles answer at once. */
export async function prefetchCategories(): Promise<void> {
  // A second call during a run returns at once and doesn't wait for the first.
  if (isRunning) return;
  isRunning = true;
  try {
    const driver = lastKnownPosition() ?? (await findDriver(POSITION_PATIENCE_MS));
    if (!driver) return;
    for (const category of ORDER) await prefetch(category, driver);
  } finally {
    isRunning = false;
  }
}

async function prefetch(category: Category, driver: LatLng): Promise<void> {
  if (freshPlaces(readCategoryCache(), category, driver).length) return;
  try {
    const wanted = { mode: category, q: CATEGORIES[category].query, radius: CATEGORY_RADIUS_M };
    const places = placesOfCategory(placesIn(await placesNearby(driver, wanted, PATIENCE_MS)), category);
    // An empty answer isn't stored, so the next run asks again.
    if (places.length) rememberPlaces(category, driver, places);
  } catch {
    // The next category may do better, and the tile itself asks again.
  }
}
