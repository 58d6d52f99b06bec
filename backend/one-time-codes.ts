import { randomInt } from 'node:crypto';

const VALID_MS = 10 * 60_000;
const MOST_TRIES = 5;
const MOST_OPEN = 1000;

/** One-time codes that prove control of an e-mail address. No mail leaves this backend: its own log stands in for it. */
export function oneTimeCodes(now = Date.now) {
  const open = new Map<string, { code: string; until: number; tries: number }>();
  return {
    /** False when the one sent before is still good. */
    send(email: string): boolean {
      const earlier = open.get(email);
      // Asking again must not give new tries.
      if (earlier && earlier.until > now()) return false;
      open.delete(email);
      const code = String(randomInt(1_000_000)).padStart(6, '0');
      open.set(email, { code, until: now() + VALID_MS, tries: 0 });
      if (open.size > MOST_OPEN) open.delete(open.keys().next().value!);
      console.log(`[backend] one-time code, in place of an e-mail: ${code}`);
      return true;
    },
    redeem(email: string, code: string): boolean {
      const sent = open.get(email);
      if (!sent || sent.until <= now() || sent.tries++ >= MOST_TRIES || sent.code !== code.trim()) return false;
      open.delete(email);
      return true;
    },
    /** Too many wrong ones came; the next can be sent once this one is too old. */
    isUsedUp(email: string): boolean {
      const sent = open.get(email);
      return sent !== undefined && sent.until > now() && sent.tries >= MOST_TRIES;
    },
  };
}

export type OneTimeCodes = ReturnType<typeof oneTimeCodes>;
