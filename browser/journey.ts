import type { GpsFix, PhoneReading } from '../lib/gps-fix.ts';
import { guessedPlaceOf } from '../lib/route/guessed-place.ts';
import type { FollowedRoute } from '../lib/route/follow-route.ts';
import { type Beginning, isTurnInDoubt, type Journey, lastSeen, setOut } from '../lib/route/journey.ts';
import { lengthOf } from '../lib/route/route-progress.ts';
import { kt2 } from './kt2.ts';
import { forgetDriven, storedDriven, storeDriven } from './records/driven-store.ts';
import { asTold, isSilent, showGuessedPlace } from './weak-signal.ts';

declare module './kt2.ts' {
  interface KT2 {
    /** The drive along a route, for all who draw, speak, warn and fetch by it; null without one. */
    journey?: Journey | null;
  }
}

export const theJourney = (): Journey | null => kt2().journey ?? null;

const NOTED_EVERY_MS = 5000;
let notedAt = 0;

const endWatchers = new Set<() => void>();
/** Tells when no drive is under way any more. The page may stay open for days, and for the next drives. */
export const onDriveEnd = (watcher: () => void) => void endWatchers.add(watcher);

/** For the app's own follower, which is the only one that moves the driver on. */
export function keepJourney(journey: Journey | null): void {
  kt2().journey = journey;
  showGuessedPlace(guessedPlaceOf(journey));
  if (!journey || journey.end) for (const watcher of endWatchers) watcher();
  const seen = journey && lastSeen(journey);
  if (!seen || Math.abs(seen.at - notedAt) < NOTED_EVERY_MS) return;
  notedAt = seen.at;
  storeDriven(seen, lengthOf(journey.way.line));
}

/** A new drive, or one that the driver was on already when the page opened. */
export function beginJourney(way: FollowedRoute, beginning: Beginning): Journey {
  if (!beginning.comesBack) forgetDriven();
  const mph = theJourney()?.where.speedMph;
  return setOut(way, { mph, ...beginning, driven: beginning.comesBack ? storedDriven(lengthOf(way.line)) : null });
}

/** The next maneuver, or the way there, lies behind the driver: nobody should hear or read of it any more. */
export const isNextPast = (): boolean => theJourney()?.leaving.isPast === true;

/** What comes next shouldn't be called yet: it lies behind the driver, or after a turn that they may have missed. */
export function mustCallWait(): boolean {
  const journey = theJourney();
  return journey !== null && (journey.leaving.isPast || isTurnInDoubt(journey));
}

interface Follower {
  /** Moves the driver on by a reading or, without one, by the time that has passed. */
  follow: (reading: PhoneReading | null) => void;
  /** Told afterwards, also without a route. */
  tell: (at: Pick<GpsFix, 'lat' | 'lng' | 'speed'>) => void;
}

/** What a follower has to do with all that the phone tells, and once a second when it tells nothing. */
export function followerOf({ follow, tell }: Follower) {
  const isFollowing = () => Boolean(theJourney()?.way.steps.length);
  const mph = () => theJourney()?.where.speedMph ?? 0;
  return {
    onFix(fix: GpsFix): void {
      if (isFollowing()) follow(asTold(fix));
      tell(fix);
    },
    onWeakReading(reading: PhoneReading): void {
      if (!isFollowing()) return;
      follow(reading);
      tell({ ...reading, speed: mph() });
    },
    /** In a tunnel the driver goes on all the same. */
    onSecond(): void {
      const { newestReading: last } = kt2();
      if (!isFollowing() || !last || !isSilent()) return;
      follow(null);
      tell({ ...last, speed: mph() });
    },
  };
}
