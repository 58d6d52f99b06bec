import { type GpsFix, isAccurateEnough, toGpsFix, toReading, withMotion } from '../lib/gps-fix.ts';
import { keepCourse } from './driver-heading.ts';
import { announce } from './events.ts';
import { kt2 } from './kt2.ts';
import { askAgainForPosition, readPosition, storePosition, watchPosition } from './position.ts';

const FIRST_READING: PositionOptions = { maximumAge: 0, timeout: 6000 };
const WATCH: PositionOptions = { maximumAge: 0, timeout: 15_000 };
const MOST_REMEMBERED = 5;

/** What a page does with the positions besides what all pages do. */
interface PagePart {
  isPositionKnown: () => boolean;
  /** The first reading only finds the driver on the map; it is no fix. */
  onFirstReading: (lat: number, lng: number) => void;
  /** After everyone else has heard of the fix. */
  onFix?: (fix: GpsFix) => void;
  /** The same for a reading that is too weak for a fix; null where the phone doesn't tell the speed. */
  onWeakSpeed?: (mph: number | null) => void;
  onForbidden: () => void;
  onAllowed?: () => void;
}

/** The one place where position readings become fixes. Runs for the life of the page. */
export function startPositions({ isPositionKnown, onFirstReading, onFix, onWeakSpeed, onForbidden, onAllowed }: PagePart): void {
  void readPosition(FIRST_READING).then((at) => {
    if (!at) return;
    storePosition(at.lat, at.lng);
    onFirstReading(at.lat, at.lng);
  });
  let lately: GpsFix[] = [];
  let isRefused = false;
  watchPosition({
    ...WATCH,
    onReading: (coords) => {
      const reading = toReading(coords, Date.now());
      kt2().newestReading = reading;
      keepCourse(reading, lately);
      if (isRefused) onAllowed?.();
      isRefused = false;
      const fix = withMotion(toGpsFix(coords, reading.ts), coords, lately);
      if (!isAccurateEnough(fix, isPositionKnown())) {
        // Speed and place are measured apart from each other.
        if (reading.speed !== null) kt2().currentSpeedMph = fix.speed;
        announce('kt:gps:weak', reading);
        onWeakSpeed?.(reading.speed);
        return;
      }
      lately = [...lately.slice(-MOST_REMEMBERED), fix];
      publish(fix);
      onFix?.(fix);
    },
    onFailure: (error, isForbidden) => {
      console.warn('[KT10 GPS]', error.code, error.message);
      isRefused ||= isForbidden;
      if (isForbidden) onForbidden();
    },
  });
  // Back from the phone's settings.
  document.addEventListener('visibilitychange', () => document.hidden || askAgainForPosition());
}

/**
 * Consumers rely on this order: the members of `KT2`, device storage, the subscribers, the listeners, and last the
 * page's own part.
 */
function publish(fix: GpsFix): void {
  const shared = kt2();
  shared.gpsPosition = shared.rawGpsPosition = shared.displayPosition = fix;
  shared.currentSpeedMph = fix.speed;
  if (Number.isFinite(fix.heading)) shared.activeHeading = shared.compassHeading = fix.heading;
  storePosition(fix.lat, fix.lng, fix.accuracy);
  // A subscriber added meanwhile gets its first call with the next fix.
  for (const subscriber of [...(shared._gpsSubscribers ?? [])]) {
    try {
      subscriber(fix);
    } catch (error) {
      console.warn('[KT10 GPS] a subscriber failed', error);
    }
  }
  announce('kt:gps', fix);
}
