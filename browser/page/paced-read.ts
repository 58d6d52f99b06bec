import { distanceBetween, type LatLng } from '../../lib/geo.ts';
import { nextTask } from './next-task.ts';

interface Pace {
  everyMs: number;
  /** Sooner when the driver has gone this far. */
  orAfterM?: number;
}

/** Tells whether it is time to look at the driver's surroundings again. A forced look counts as one. */
export function pace({ everyMs, orAfterM = Infinity }: Pace) {
  let last: (LatLng & { at: number }) | null = null;
  return ({ lat, lng }: LatLng, isForced = false): boolean => {
    // The phone's clock may be put back.
    const isRecent = last && Math.abs(Date.now() - last.at) < everyMs;
    if (!isForced && isRecent && distanceBetween(last!.lat, last!.lng, lat, lng) < orAfterM) return false;
    last = { lat, lng, at: Date.now() };
    return true;
  };
}

/**
 * Reads what lies around the driver, one read at a time and each at its pace; call it with every fix. `failure` is what
 * the console says before a failed read's reason.
 */
export function pacedRead<At extends LatLng>(howOften: Pace, failure: string, read: (at: At) => Promise<void>) {
  const isDue = pace(howOften);
  let isReading = false;
  return async (at: At): Promise<void> => {
    if (isReading || !isDue(at)) return;
    isReading = true;
    try {
      await nextTask();
      await read(at);
    } catch (error) {
      console.warn(failure, error instanceof Error ? error.message : error);
    } finally {
      isReading = false;
    }
  };
}
