/*
 * Keeps the driver's position from the browser's geolocation watch and tells subscribers about it.
 * Each reading is written to the private `state`, the shared `gps` object and `mine.reading`
 * before the speed and heading display, the `onFix` callbacks and the subscribers get their turn,
 * so they all find the same fix. Errors, manual positions and forgetting an old place go through
 * the same `state`. The owner is put on `window`, so it must be installed before other code looks
 * for it there.
 */
import { byId } from '../../browser/dom.ts';
import { type PositionWatch, takeReading, watchPosition } from '../../browser/position.ts';
import { toReading } from '../../lib/gps-fix.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';

const MPH_PER_MPS = 2.23694;
/** A position this young needs no new reading. */
const FRESH_MS = 5000;

type Status = 'idle' | 'requesting' | 'acquiring' | 'locked' | 'weak' | 'lost' | 'denied' | 'manual';
type Confidence = 'none' | 'HIGH' | 'GOOD' | 'WEAK' | 'UNRELIABLE';
type Subscriber = (event: { type: string } & Record<string, unknown>) => void;

interface GpsOwnerState {
  status: Status;
  lat: number | null;
  lng: number | null;
  heading: number | null;
  /** Miles per hour. */
  speed: number;
  accuracy: number | null;
  watchId: number | null;
  lastFix: number;
  permission: 'unknown' | 'prompt' | 'denied';
  confidence: Confidence;
  subscribers: Subscriber[];
}

const ROSE = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'];
/**
 * Adding 360 before dividing makes negative degrees work, and the last remainder folds the top of
 * the circle back to north: -10 becomes 350, 350 / 45 rounds to 8, and 8 % 8 is 'N'. A missing
 * heading gives a dash, while 0 still counts as north.
 */
const compass = (deg: unknown) => (Number.isFinite(deg) ? ROSE[Math.round((((deg as number) % 360) + 360) / 45) % 8]! : '—');

/**
 * The limits are inclusive, so 15 m is GOOD and 50 m is WEAK. An unknown accuracy counts as
 * infinitely bad.
 */
function confidenceOf(accuracy: number | null): Confidence {
  const metres = accuracy ?? Number.POSITIVE_INFINITY;
  if (metres <= 5) return 'HIGH';
  if (metres <= 15) return 'GOOD';
  return metres <= 50 ? 'WEAK' : 'UNRELIABLE';
}

/** What spares the phone. */
const watchOptions = (): PositionOptions => ({
  enableHighAccuracy: !/android|iphone|ipad|ipod/i.test(navigator.userAgent),
  maximumAge: 2000,
  timeout: 15_000,
});

/**
 * Null stands for undefined and NaN too, so that `??` can fall back to an older value, while a
 * true 0 is kept.
 */
const finite = (value: number | null | undefined) => (Number.isFinite(value) ? value! : null);

/** The one writer of `gps`. Each fix is followed by `onFix`, in its order. */
export function createGpsOwner(onFix: ReadonlyArray<() => void>) {
  const mine = own('gps', 'reading');
  const { gps } = mine;
  const state: GpsOwnerState = {
    status: 'idle',
    lat: null,
    lng: null,
    heading: null,
    speed: 0,
    accuracy: null,
    watchId: null,
    lastFix: 0,
    permission: 'unknown',
    confidence: 'none',
    subscribers: [],
  };
  let watch: PositionWatch | null = null;

  const tell = (subscriber: Subscriber, type: string, payload: object) => {
    try {
      // `type` comes last so that no field of the payload can replace it, and each subscriber gets
      // an object of its own.
      subscriber({ ...payload, type });
    } catch {
      // Whoever fails to listen must not cost the others the position.
    }
  };
  const emit = (type: string, payload: object) => {
    // Runs over a copy, because a subscriber may unsubscribe while it is being told, and the
    // splice would make the loop skip the next one.
    for (const subscriber of [...state.subscribers]) tell(subscriber, type, payload);
  };
  const enter = (status: Status) => {
    state.status = status;
    emit('status', { status });
  };
  const announce = () => {
    const { lat, lng, speed, heading, accuracy, confidence, status } = state;
    emit('position', { lat, lng, speed, heading, accuracy, confidence, status });
  };

  const owner = {
    init(): void {
      if (!navigator.geolocation) {
        note('GPS', 'Geolocation unavailable');
        state.permission = 'denied';
        enter('denied');
      } else if (watch) {
        note('GPS', 'Already watching, skipping duplicate init');
      } else {
        enter('requesting');
        state.permission = 'prompt';
        owner.start();
      }
    },
    start(): void {
      if (watch) return;
      // The later key wins: of the shared options only `maximumAge` and `timeout` take effect
      // here.
      watch = watchPosition({
        ...watchOptions(),
        // At a corner, a few metres decide.
        enableHighAccuracy: true,
        onReading: (coords) => owner._onPosition({ coords }),
        onFailure: (error) => owner._onError(error),
      });
      state.watchId = watch?.id ?? null;
      enter('acquiring');
      note('GPS', 'Watch started');
    },
    stop(): void {
      if (!watch) return;
      watch.stop();
      watch = null;
      state.watchId = null;
      enter('idle');
      note('GPS', 'Watch stopped');
    },
    getCurrentPosition(): Promise<{ lat: number; lng: number; accuracy: number | null }> {
      const { lat, lng, accuracy, lastFix } = state;
      // A manual position counts as fresh too, since it also sets `lastFix`. A reading taken below
      // goes to the caller alone and leaves `state` as it was.
      if (lat !== null && lng !== null && Date.now() - lastFix < FRESH_MS) return Promise.resolve({ lat, lng, accuracy });
      return takeReading({ timeout: 10_000, maximumAge: 0 }).then((coords) => ({ lat: coords.latitude, lng: coords.longitude, accuracy: coords.accuracy }));
    },
    isReady: () => state.lat !== null && state.lng !== null,
    getState: () => state,
    /** What was read long ago says nothing of where the driver is. */
    forgetPlace(): void {
      // A place younger than five seconds is kept. Otherwise only the coordinates go, which makes
      // `isReady` false until the next fix; speed, heading and `lastFix` stay.
      if (Date.now() - state.lastFix < FRESH_MS) return;
      Object.assign(state, { lat: null, lng: null });
      Object.assign(gps, { lat: null, lng: null });
      mine.reading = null;
      enter('acquiring');
    },
    setManual(lat: number, lng: number): void {
      // The status is set without a 'status' event; the 'position' event below carries it. The
      // `onFix` callbacks do not run for a manual position.
      Object.assign(state, { lat, lng, accuracy: 0, confidence: 'HIGH', status: 'manual', lastFix: Date.now() });
      Object.assign(gps, { lat, lng, accuracy: 0 });
      mine.reading = null;
      emit('position', { lat, lng, accuracy: 0, confidence: 'HIGH', status: 'manual' });
      note('GPS', 'Manual set', { lat, lng });
    },
    subscribe(subscriber: Subscriber): (() => void) | undefined {
      if (typeof subscriber !== 'function') return undefined;
      state.subscribers.push(subscriber);
      // Whoever subscribes late hears the known position at once, before `subscribe` has returned.
      if (owner.isReady()) tell(subscriber, 'position', state);
      return () => owner.unsubscribe(subscriber);
    },
    unsubscribe(subscriber: Subscriber): void {
      const place = state.subscribers.indexOf(subscriber);
      if (place >= 0) state.subscribers.splice(place, 1);
    },
    emit,
    compass,

    _onPosition({ coords }: { coords: GeolocationCoordinates }): void {
      state.lat = coords.latitude;
      state.lng = coords.longitude;
      // A null speed counts as standing still. 10 m/s becomes about 22.4 mph.
      state.speed = Math.max(0, (coords.speed || 0) * MPH_PER_MPS);
      // Without a usable heading, as when the device stands still, the last known one stays.
      state.heading = finite(coords.heading) ?? state.heading;
      state.accuracy = finite(coords.accuracy) ?? state.accuracy;
      state.lastFix = Date.now();
      state.confidence = confidenceOf(state.accuracy);
      // Confidence and status have different limits: 40 m is WEAK but still 'locked', and only
      // above 50 m does the status turn 'weak'.
      state.status = state.confidence === 'UNRELIABLE' ? 'weak' : 'locked';
      const { lat, lng, speed, heading, accuracy, confidence } = state;
      Object.assign(gps, { lat, lng, speedMph: speed, heading, accuracy });
      mine.reading = toReading(coords, state.lastFix);
      showPills(mine.reading.speed, heading);
      // The callbacks read what was written above, so they must come after it. They are not
      // guarded as subscribers are: one that throws keeps the later ones and `announce` from
      // running.
      for (const follow of onFix) follow();
      announce();
      note('GPS', 'Position', { lat, lng, speed, heading, accuracy, confidence });
    },
    _onError({ code, message }: GeolocationPositionError): void {
      note('GPS', 'Error', { code, message });
      // Code 1 is a refused permission; the other codes mean no position for now. The coordinates
      // and the watch are left alone, so `isReady` can stay true while the status is 'lost'.
      if (code === 1) Object.assign(state, { status: 'denied', permission: 'denied' });
      else state.status = 'lost';
      emit('error', { code, message });
    },
    _batterySafeOptions: watchOptions,
  };
  return owner;
}

export type GpsOwner = ReturnType<typeof createGpsOwner>;

function showPills(mph: number | null, heading: number | null): void {
  const [speed, course] = [byId('speed'), byId('heading')];
  if (speed) speed.textContent = `${mph === null ? '--' : Math.round(mph)} MPH`;
  if (course) course.textContent = compass(heading);
}

export function installGpsOwner(onFix: ReadonlyArray<() => void>): void {
  window.KTGPSManager = createGpsOwner(onFix);
}
