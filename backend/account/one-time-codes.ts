import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';

const PERIOD_MS = 10 * 60_000;
/** Without letters and digits that look alike. */
const SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const LENGTH = 8;
/** For so many addresses a network gets codes at a time. All drivers of a company may sign up on the same morning. */
const MOST_OF_ONE = 100;
const MOST_ASKERS = 10_000;

/**
 * One-time codes that prove control of an e-mail address. They are worked out from the address and the time, not kept:
 * however many others are asked for, none is forgotten. Nobody guesses one in time, so no wrong tries are counted, and
 * strangers have nothing to use up. No mail leaves this backend: its own log stands in for it.
 */
export function oneTimeCodes(now = Date.now) {
  const secret = randomBytes(32);
  /** How many codes an address has used; only who reads its mail can add to it. */
  const used = new Map<string, number>();
  /** By who asked. Who asks again and again gets one mail. */
  let mailed = new Map<string | null, Set<string>>();
  let mailedIn = 0;

  const period = () => Math.floor(now() / PERIOD_MS);
  const codeOf = (email: string, when: number): string => {
    const bytes = createHmac('sha256', secret).update(`${when} ${used.get(email) ?? 0} ${email}`).digest();
    return Array.from(bytes.subarray(0, LENGTH), (byte) => SIGNS[byte % SIGNS.length]).join('');
  };

  const isRight = (email: string, typed: string): boolean => {
    const code = Buffer.from(typed.replace(/[\s-]/g, '').toUpperCase());
    return [period(), period() - 1].some((when) => code.length === LENGTH && timingSafeEqual(code, Buffer.from(codeOf(email, when))));
  };

  return {
    /** Nobody in particular asks for an address with an account: that always gets its code, and nobody can use it up. */
    send(email: string, asker: string | null, most = MOST_OF_ONE): void {
      if (mailedIn !== period() || mailed.size >= MOST_ASKERS) mailed = new Map();
      mailedIn = period();
      const code = codeOf(email, mailedIn);
      const sent = mailed.get(asker) ?? new Set();
      mailed.set(asker, sent);
      if (sent.has(code) || (asker !== null && sent.size >= most)) return;
      sent.add(code);
      console.log(`[backend] one-time code for ${shortened(email)}, in place of an e-mail: ${code}`);
    },
    isRight,
    /** Good for ten minutes and up to twenty, once. */
    redeem(email: string, typed: string): boolean {
      const isRedeemed = isRight(email, typed);
      if (isRedeemed) used.set(email, (used.get(email) ?? 0) + 1);
      return isRedeemed;
    },
  };
}

/** Enough for drivers to know their own. Whatever else an address may hold has no business on a screen. */
function shortened(email: string): string {
  const [name = '', domain = ''] = email.split('@');
  return `${name.slice(0, 2)}…${name.slice(-1)}@${domain.slice(0, 40)}`.replace(/[^\p{L}\p{N}.@…_+-]/gu, '?');
}

export type OneTimeCodes = ReturnType<typeof oneTimeCodes>;
