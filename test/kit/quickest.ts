const MOST_READINGS = 40;
/** Who is so much slower needs no further reading. */
const LONGEST_MS = 20_000;

/** What a piece of work takes, in ms: a busy machine makes most readings longer, and none shorter. No more are taken than until one is `within`. */
export function quickest(work: () => unknown, within = 0): number {
  const first = performance.now();
  let least = Infinity;
  for (let reading = 0; reading < MOST_READINGS && least > within && performance.now() - first < LONGEST_MS; reading++) {
    const begun = performance.now();
    work();
    least = Math.min(least, performance.now() - begun);
  }
  return least;
}
