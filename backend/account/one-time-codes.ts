import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';

const PERIOD_MS = 10 * 60_000;
/** Without letters and digits that look alike. */
const SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const LENGTH = 8;
/** A driver who asks again and again gets one mail, unless thousands ask at once. */
const MOST_NOTED = 10_000;

/**
 * One-time codes that prove control of an e-mail address. They are worked out from the address and the time, not kept:
 * however many others are asked for, none is forgotten. Nobody guesses one in time, so no wrong tries are counted, and
 * strangers have nothing to use up. No mail leaves this backend: its own log stands in for it.
 */
export function oneTimeCodes(now = Date.now) {
  const secret = randomBytes(32);
  /** How many codes an address has used; only who reads its mail can add to it. */
  const used = new Map<string, number>();
  let mailed = new Set<string>();
  let mailedIn = 0;

  const period = () => Math.floor(now() / PERIOD_MS);
  const codeOf = (email: string, when: number): string => {
    const bytes = createHmac('sha256', secret).update(`${when} ${used.get(email) ?? 0} ${email}`).digest();
    return Array.from(bytes.subarray(0, LENGTH), (byte) => SIGNS[byte % SIGNS.length]).join('');
  };

  return {
    send(email: string): void {
      if (mailedIn !== period() || mailed.size >= MOST_NOTED) mailed = new Set();
      mailedIn = period();
      const code = codeOf(email, mailedIn);
      if (mailed.has(code)) return;
      mailed.add(code);
      console.log(`[backend] one-time code, in place of an e-mail: ${code}`);
    },
    /** Good for ten minutes and up to twenty, once. */
    redeem(email: string, typed: string): boolean {
      const code = Buffer.from(typed.replace(/[\s-]/g, '').toUpperCase());
      const isRight = [period(), period() - 1].some((when) => code.length === LENGTH && timingSafeEqual(code, Buffer.from(codeOf(email, when))));
      if (isRight) used.set(email, (used.get(email) ?? 0) + 1);
      return isRight;
    },
  };
}

export type OneTimeCodes = ReturnType<typeof oneTimeCodes>;
