import type { GpsFix, PhoneReading } from '../lib/gps-fix.ts';
import { guessedPlaceOf } from '../lib/route/guessed-place.ts';
import type { Journey } from '../lib/route/journey.ts';
import { kt2 } from './kt2.ts';
import { asTold, isSilent, showGuessedPlace } from './weak-signal.ts';

declare module './kt2.ts' {
  interface KT2 {
    /** The drive along a route, for all who draw, speak, warn and fetch by it; null without one. */
    journey?: Journey | null;
  }
}

export const theJourney = (): Journey | null => kt2().journey ?? null;

/** For the app's own follower, which is the only one that moves the driver on. */
export function keepJourney(journey: Journey | null): void {
  kt2().journey = journey;
  showGuessedPlace(guessedPlaceOf(journey));
}

/** The next maneuver, or the way there, lies behind the driver: nobody should hear or read of it any more. */
export const isNextPast = (): boolean => theJourney()?.leaving.isPast === true;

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
