import { isFixed } from './places/home-and-work.ts';

/** What the backend doesn't know yet of what a driver has changed. */
export type Kind = 'name' | 'profile' | 'settings' | 'one-page settings' | 'places' | 'profile place' | 'vote' | 'report' | 'heard message';

export interface Change {
  kind: Kind;
  /** Which of its kind, such as a field. A later change of the same takes this one's place. */
  of: string;
  /** When the driver made it, by their phone's clock. */
  at: number;
  /** The same, where `at` has been moved since. */
  madeAt?: number;
  /** What no other record of the phone has. */
  told?: unknown;
}

/** Home is the same one, whichever record tells of it: only the driver's last word about it is worth sending. */
const subjectOf = ({ kind, of }: Change) => `${kind === 'profile place' && isFixed(of) ? 'places' : kind} ${of}`;
const isSame = (one: Change, other: Change) => subjectOf(one) === subjectOf(other);
const madeAt = ({ at, madeAt = at }: Change) => madeAt;

/** Lays later changes over earlier ones. */
export const withLater = (earlier: Change[], later: Change[]): Change[] => [
  ...earlier.filter((change) => !later.some((other) => isSame(other, change))),
  ...later,
];

/** Those that have arrived go. The driver may have changed the same again meanwhile. */
export const withoutArrived = (all: Change[], arrived: Change[]): Change[] =>
  all.filter((change) => !arrived.some((other) => isSame(other, change) && madeAt(other) === madeAt(change)));

/**
 * What was changed again while it was on its way counts as later than what was sent: who receives it takes the way for part
 * of the time before, and so would take the correction for the older word.
 */
export const afterSent = (all: Change[], sent: Change[], tookMs: number): Change[] =>
  all.map((change) => {
    const before = sent.find((other) => isSame(other, change) && madeAt(other) < madeAt(change));
    const at = before ? laterThan(before.at, tookMs) : 0;
    return at > change.at ? { ...change, at, madeAt: madeAt(change) } : change;
  });

/** For more of a change that has been answered after so long. Two clocks round as they like. */
export const laterThan = (at: number, tookMs: number): number => at + tookMs + 2;
