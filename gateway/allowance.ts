/** Keeps a count over a restart. */
export interface Kept {
  read(period: number): number;
  write(period: number, used: number): void;
}

/**
 * Shares out what costs money: so much in each period, and to no network more than it leaves to others. Gives a function
 * that tells whether a network may use some more.
 */
export function sharedAllowance(most: number, periodMs: number, kept?: Kept) {
  let period = -1;
  let used = 0;
  let ofNetwork = new Map<string, number>();
  return (network: string, count = 1): boolean => {
    const now = Math.floor(Date.now() / periodMs);
    if (now !== period) {
      period = now;
      used = kept?.read(now) ?? 0;
      ofNetwork = new Map();
    }
    const own = (ofNetwork.get(network) ?? 0) + count;
    const left = most - used - count;
    if (left < 0 || own > Math.max(1, left)) return false;
    used += count;
    ofNetwork.set(network, own);
    kept?.write(now, used);
    return true;
  };
}

const DAY_MS = 24 * 3_600_000;
/** What is said counts by its length: a long question costs as much as many short ones. */
const BYTES_AN_ANSWER = 4000;
/** In an hour; of fewer, hardly anybody would get one. */
const LEAST_ANSWERS = 10;

/** By the hour, so that whoever uses up the answers of a network only does so until the next one. */
export function answerAllowance(mostADay: number, kept?: Kept): (network: string, said: object) => boolean {
  const periods = mostADay < 24 * LEAST_ANSWERS ? 1 : 24;
  const mayUse = sharedAllowance(Math.floor(mostADay / periods), DAY_MS / periods, kept);
  return (network, said) => mayUse(network, Math.ceil(Buffer.byteLength(JSON.stringify(said)) / BYTES_AN_ANSWER));
}

export const talkAllowance = (mostADay: number, kept?: Kept) => sharedAllowance(mostADay, DAY_MS, kept);
