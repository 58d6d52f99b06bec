/*
 * Draws the general list of nearby places and keeps out of it what the list above already shows.
 * The two lists load independently: the last answer and the keys shown above are both kept here,
 * so whichever arrives second leads to a correct drawing. Messages for waiting, failure and no
 * result go into the same element as the rows.
 */
import { byId } from '../../browser/dom.ts';
import { emptyReason, emptyText } from '../../ui/empty-text.ts';
import { findDriver } from '../driver-position.ts';
import { placeKey } from '../merge-places.ts';
import { placeRows } from '../place-row.ts';
import { placesNearby } from '../place-service.ts';
import { type Place, toPlaces } from '../place.ts';
import { drawList } from '../steady-lists.ts';

const RADIUS_M = '3500';
const MOST_ROWS = 8;

let places: Place[] = [];
/** The closest of each kind stand in a list of their own above this one. */
let shownAbove = new Set<string>();

export function leaveOutOfNearby(above: Place[]): void {
  shownAbove = new Set(above.map(placeKey));
  if (places.length) drawPlaces();
}

function drawPlaces(): void {
  // A repeated key keeps its first position in the order but takes the later copy. Filtering comes
  // before the cut to eight, so places left out above make room for others.
  const once = new Map(places.map((place) => [placeKey(place), place]));
  const left = [...once].filter(([key]) => !shownAbove.has(key)).map(([, place]) => place);
  drawList(byId('ktNearbyBody'), placeRows(left.slice(0, MOST_ROWS)));
}

/** Places of any kind around the driver, as the place service orders them. */
export async function drawNearby(): Promise<void> {
  const list = byId('ktNearbyBody');
  const say = (text: string) => drawList(list, emptyText(text));
  const sayFailed = () =>
    drawList(list, emptyReason(['Could not load nearby places.'], [{ text: 'Try again', go: () => void drawNearby() }]));
  drawList(list, emptyText('Finding nearby places…'), true);
  const driver = await findDriver();
  if (!driver) {
    say('Open Map first so Korvel can search near you.');
    return;
  }
  try {
    const { ok, results } = await placesNearby(driver, { mode: 'all', radius: RADIUS_M });
    places = toPlaces(results);
    // Places that did arrive are shown even when the reply says it failed.
    if (places.length) drawPlaces();
    else if (ok === false) sayFailed();
    else say('No nearby places found.');
  } catch {
    sayFailed();
  }
}
