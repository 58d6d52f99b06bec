import { type PositionWatch, readPosition, storedPosition, watchPosition } from '../browser/position.ts';
import { seenByDrivePage } from '../browser/records/runtime-state.ts';
import { deviceStore } from '../browser/storage.ts';
import { distanceBetween, type LatLng } from '../lib/geo.ts';
import { placePosition, type Positioned } from '../lib/places/place-position.ts';
import { ROUTE_KEY } from '../lib/route/route-record.ts';

const EARLY_READING: PositionOptions = { maximumAge: 30_000, timeout: 10_000 };
const READING: PositionOptions = { maximumAge: 8000, timeout: 9000 };

interface WithLocation {
  userLocation?: Positioned;
}

declare global {
  interface Window {
    /** The last reading of the search page. */
    _ktSearchGPS?: LatLng;
  }
}

async function takeReading(options: PositionOptions): Promise<LatLng | null> {
  const reading = await readPosition(options);
  if (reading) window._ktSearchGPS = reading;
  return reading;
}

/** Asks for the phone's permission as soon as the page opens, so that the first search seldom has to wait. */
export function warmUpPosition(): void {
  void takeReading(EARLY_READING);
}

/** Takes a reading that has worked once again: the page may stay open for a whole drive. */
export async function followDriver(): Promise<void> {
  if (window._ktSearchGPS) await takeReading(EARLY_READING);
}

/** Distances to what is near are wrong from then on. */
const MOVED_ON_M = 500;

/** Tells when the page is looked at again somewhere else, or where nobody knew yet. */
export function onReturnElsewhere(tell: () => void): void {
  let left: LatLng | undefined;
  document.addEventListener('visibilitychange', async () => {
    if (document.hidden) {
      left = window._ktSearchGPS;
      return;
    }
    await followDriver();
    const at = window._ktSearchGPS;
    if (!left || !at || distanceBetween(left.lat, left.lng, at.lat, at.lng) > MOVED_ON_M) tell();
  });
}

/** Longer ago, the phone may have been carried anywhere. */
const STILL_THERE_MS = 60_000;
// A zero in one coordinate is taken for a missing one.
const unlessZero = (at: LatLng | null) => (at?.lat && at.lng ? at : null);

/**
 * Where the driver is, or null when that stays unknown for `limitMs`. What the drive page saw a moment ago comes first, and
 * what it saw earlier is better than nothing.
 */
export async function findDriver(limitMs?: number): Promise<LatLng | null> {
  const seen = unlessZero(seenByDrivePage(STILL_THERE_MS));
  if (seen) return seen;
  const position = window._ktSearchGPS ? Promise.resolve(window._ktSearchGPS) : takeReading(READING);
  const found = placePosition(await (limitMs ? Promise.race([position, nothingAfter(limitMs)]) : position));
  if (found) return found;
  awaitDriver();
  return unlessZero(seenByDrivePage());
}

let tellFound = () => {};
/** Called when the phone knows where it is after somebody had to go without. */
export const onDriverFound = (tell: () => void) => void (tellFound = tell);

let watch: PositionWatch | null = null;

/** In a garage that takes longer than a list waits. */
function awaitDriver(): void {
  const end = () => {
    watch?.stop();
    watch = null;
  };
  watch ??= watchPosition({
    onReading({ latitude: lat, longitude: lng }) {
      end();
      window._ktSearchGPS = { lat, lng };
      tellFound();
    },
    onFailure: (_, isRefused) => isRefused && end(),
  });
}

const nothingAfter = (ms: number) => new Promise<null>((resolve) => setTimeout(resolve, ms, null));

/** The last position that any page knew, without waiting. */
export function lastKnownPosition(): LatLng | null {
  return (
    placePosition(window._ktSearchGPS) ??
    placePosition(deviceStore.readJson<WithLocation>(ROUTE_KEY)?.userLocation) ??
    placePosition(storedPosition())
  );
}
