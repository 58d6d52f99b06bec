import { setTimeout as wait } from 'node:timers/promises';

/** Less than service managers wait before they kill. */
const LONGEST_MS = 10_000;

/** Closes what must be closed when whoever runs this process ends it, by whatever way but a kill. */
export function endInOrder(close: () => Promise<void>): void {
  let isEnding = false;
  const end = async () => {
    // Whoever presses Ctrl+C under npm sends it twice.
    if (isEnding) return;
    isEnding = true;
    await Promise.race([close(), wait(LONGEST_MS)]).catch(() => {});
    process.exit();
  };
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end());
}
