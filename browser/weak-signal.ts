import type { LatLng } from '../lib/geo.ts';
import { type GpsFix, type PhoneReading, SHARP_M, surestPlace } from '../lib/gps-fix.ts';
import type { GuessedPlace } from '../lib/route/guessed-place.ts';
import { announce } from './events.ts';
import { kt2 } from './kt2.ts';

declare module './kt2.ts' {
  interface KT2 {
    /** What the phone told last, also when it was too weak for a fix. */
    newestReading?: PhoneReading;
    /** Where the driver is on the route while the signal is weak; written by whoever follows the route. */
    guessedPlace?: GuessedPlace | null;
  }
}

declare global {
  interface WindowEventMap {
    /** A reading that is too weak for a fix. */
    'kt:gps:weak': CustomEvent<PhoneReading>;
    /** For those who show the driver: also without a reading, in a tunnel. */
    'kt:guessed-place': CustomEvent<GuessedPlace>;
  }
}

/** Where the driver was last, however weak the signal: the last fix may be minutes old. */
export const latestPlace = (): (LatLng & Partial<PhoneReading>) | undefined => kt2().newestReading ?? lastFix();
/** Of where the driver was in the drive before, a page may know no more than the place. */
const lastFix = (): (LatLng & Partial<PhoneReading>) | undefined => kt2().gpsPosition;

/** Where help is to come, and where a way or a search begins. */
export const driverPlace = () => surestPlace(lastFix(), kt2().newestReading);

/** A weak fix as the phone told it: there it matters what it didn't tell. */
export function asTold(fix: GpsFix): PhoneReading {
  const { newestReading } = kt2();
  return fix.accuracy > SHARP_M && newestReading?.ts === fix.ts ? newestReading : fix;
}

/** Phones that are late don't take so long. */
const SILENT_MS = 1500;

/** Phones stop a page that is put away, and take so long to tell where it is when it comes back. */
const ASLEEP_MS = 5000;
const WAKES_MS = 10_000;
let lookedAt = Number.POSITIVE_INFINITY;
let awakeSince = Number.NEGATIVE_INFINITY;

/** Ask each second: whoever drives on without a reading does so only while somebody looks. */
export function isSilentSince(readAt: number | undefined, now = Date.now()): boolean {
  if (now - lookedAt > ASLEEP_MS) awakeSince = now;
  lookedAt = now;
  return now - (readAt ?? now) >= SILENT_MS && now - awakeSince >= WAKES_MS;
}
export const isSilent = () => isSilentSince(kt2().newestReading?.ts);

export const guessedPlace = () => kt2().guessedPlace ?? null;

export function showGuessedPlace(place: GuessedPlace | null): void {
  kt2().guessedPlace = place;
  if (place) announce('kt:guessed-place', place);
}
