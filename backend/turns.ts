import { type RequestHandler, Router } from 'express';
import { phoneOf } from './account/drives.ts';

/**
 * Looking around where nobody has been lays out the world there first, which takes some tenths of a second. Profiles and
 * garages may hold megabytes of photos.
 */
const SLOW_PATHS = [
  ...['search', 'road/traffic-controls', 'road/traffic-intel', 'road/massdot-nearby', 'map/overpass', 'map/tiles', 'map/geocoder'],
  ...['korvel-eye', 'driver-profile', 'garage'],
]
  .map((path) => `/api/korvel-tambo/${path}`)
  .concat('/api/korvel-eye');

const SLOW_MS = 30;
const PAUSE_MS = 4;

/** A queue in which whoever waits for many things lets those go first who wait for few. */
export function fairQueue<T extends { phone: string }>() {
  const waiting: T[] = [];
  const countOf = (phone: string) => waiting.filter((one) => one.phone === phone).length;
  return {
    countOf,
    push: (one: T) => void waiting.push(one),
    take(): T | undefined {
      const counts = new Map<string, number>();
      for (const { phone } of waiting) counts.set(phone, (counts.get(phone) ?? 0) + 1);
      const least = Math.min(...counts.values());
      const [next] = waiting.splice(
        waiting.findIndex(({ phone }) => counts.get(phone) === least),
        1,
      );
      return next;
    },
  };
}

/** With many endpoints, Express looks for the right one in several rounds of events. */
const afterRounds = (rounds: number, work: () => void): void =>
  void setImmediate(() => (rounds > 1 ? afterRounds(rounds - 1, work) : work()));

/** Answers slow requests one at a time, and everything else that has come in between them. */
export function inTurn(): Router {
  const queue = fairQueue<{ phone: string; answer: () => void }>();
  let isBusy = false;
  const goOn = () => {
    const next = queue.take();
    isBusy = next !== undefined;
    if (!next) return;
    const begun = performance.now();
    next.answer();
    afterRounds(3, () => {
      // An answer takes several rounds of events; others get theirs before the next slow one begins.
      if (performance.now() - begun > SLOW_MS) setTimeout(goOn, PAUSE_MS);
      else goOn();
    });
  };
  const wait: RequestHandler = (request, response, next) => {
    queue.push({ phone: phoneOf(request) ?? '', answer: () => response.destroyed || next() });
    if (isBusy) return;
    isBusy = true;
    setImmediate(goOn);
  };
  return Router().use(SLOW_PATHS, wait);
}
