import type { LatLng } from '../lib/geo.ts';
import { type Positioned, placePosition } from '../lib/place-position.ts';
import type { LastDriven } from '../lib/route/parking.ts';
import { deviceStore } from './storage.ts';

const LAST_POSITION = 'kt_last_gps';

/** A document that asks in this one's place. */
let asking: HTMLIFrameElement | undefined;
const phone = () => (asking?.contentWindow?.navigator ?? navigator).geolocation as Geolocation | undefined;

/** WebKit puts the question to the driver once for each document, and takes a no for its whole life. */
const isRefusedForLife = () => navigator.vendor.startsWith('Apple');

function askInNewDocument(): void {
  asking?.remove();
  asking = document.createElement('iframe');
  asking.hidden = true;
  // A page that turns into another one changes its body.
  document.documentElement.append(asking);
}

/** One reading of where the phone is, or null when it can't or mustn't tell. */
export function readPosition(options: PositionOptions): Promise<LatLng | null> {
  return new Promise((resolve) => {
    const geolocation = phone();
    if (!geolocation) {
      resolve(null);
      return;
    }
    geolocation.getCurrentPosition(
      ({ coords }) => resolve({ lat: coords.latitude, lng: coords.longitude }),
      () => resolve(null),
      { enableHighAccuracy: true, ...options },
    );
  });
}

interface Watching extends PositionOptions {
  onReading: (coords: GeolocationCoordinates) => void;
  /** The watch goes on: the next reading may come all the same, unless the driver has refused. */
  onFailure?: (error: GeolocationPositionError, isRefused: boolean) => void;
}

/** Whoever was refused hears nothing any more. */
const refused = new Set<() => void>();

export interface PositionWatch {
  /** The phone's own handle. */
  id: number;
  stop: () => void;
}

/** Every reading until it is stopped. Null on a phone that has none. */
export function watchPosition({ onReading, onFailure, ...options }: Watching): PositionWatch | null {
  if (!phone()) return null;
  let geolocation: Geolocation;
  const start = () => {
    geolocation = phone()!;
    watch.id = geolocation.watchPosition(
      ({ coords }) => onReading(coords),
      (error) => {
        const isRefused = error.code === error.PERMISSION_DENIED;
        if (isRefused) refused.add(start);
        onFailure?.(error, isRefused);
      },
      { enableHighAccuracy: true, ...options },
    );
  };
  const watch: PositionWatch = {
    id: 0,
    stop: () => {
      refused.delete(start);
      geolocation.clearWatch(watch.id);
    },
  };
  start();
  return watch;
}

/** Asks again for all who were refused: the driver may have allowed it meanwhile. */
export function askAgainForPosition(): void {
  const waiting = [...refused];
  refused.clear();
  if (waiting.length && isRefusedForLife()) askInNewDocument();
  for (const start of waiting) start();
}

/** A position with the time at which it was seen, in ms. As stored, so it may hold anything. */
export interface SeenPosition extends Positioned {
  ts?: number;
  /** Metres; of a fix alone. */
  accuracy?: number;
}

/** Where the driver was last, for the next cold start. */
export const storedPosition = () => deviceStore.readJson<SeenPosition>(LAST_POSITION);
export const storePosition = (lat: number, lng: number, accuracy?: number) =>
  deviceStore.writeJson(LAST_POSITION, { lat, lng, ts: Date.now(), accuracy });

/** Where the phone was before the page opened; the first reading takes its place. */
export function whereLeft(): LastDriven | null {
  const stored = storedPosition();
  const place = placePosition(stored);
  return place && stored?.ts ? { ...place, at: stored.ts } : null;
}
