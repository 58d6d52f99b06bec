import type { LatLng } from '../lib/geo.ts';
import { type Positioned, placePosition } from '../lib/places/place-position.ts';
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

/** Since the driver was asked last. */
let isRefused = false;
const noteRefusal = ({ code, PERMISSION_DENIED }: GeolocationPositionError): boolean => {
  const isForbidden = code === PERMISSION_DENIED;
  isRefused ||= isForbidden;
  return isForbidden;
};

/** One reading as the phone tells it. Fails with the phone's own error. */
export function takeReading(options: PositionOptions = {}): Promise<GeolocationCoordinates> {
  return new Promise((resolve, reject) => {
    const geolocation = phone();
    if (!geolocation) throw new Error('GPS unavailable');
    const fail = (error: GeolocationPositionError) => {
      noteRefusal(error);
      reject(error);
    };
    geolocation.getCurrentPosition(({ coords }) => resolve(coords), fail, { enableHighAccuracy: true, ...options });
  });
}

/** One reading of where the phone is, or null when it can't or mustn't tell. */
export const readPosition = (options: PositionOptions): Promise<LatLng | null> =>
  takeReading(options).then(
    ({ latitude: lat, longitude: lng }) => ({ lat, lng }),
    () => null,
  );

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
        const isForbidden = noteRefusal(error);
        if (isForbidden) refused.add(start);
        onFailure?.(error, isForbidden);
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
  if (isRefused && isRefusedForLife()) askInNewDocument();
  isRefused = false;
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
