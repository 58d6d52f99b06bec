/** What the backend doesn't know yet of what a driver has changed. */
export type Kind = 'name' | 'profile' | 'settings' | 'one-page settings' | 'places' | 'profile place' | 'vote' | 'report' | 'heard message';

export interface Change {
  kind: Kind;
  /** Which of its kind, such as a field. A later change of the same takes this one's place. */
  of: string;
  /** When the driver made it, by their phone's clock. */
  at: number;
  /** What no other record of the phone has. */
  told?: unknown;
}

const isSame = (one: Change, other: Change) => one.kind === other.kind && one.of === other.of;

/** Lays later changes over earlier ones. */
export const withLater = (earlier: Change[], later: Change[]): Change[] => [
  ...earlier.filter((change) => !later.some((other) => isSame(other, change))),
  ...later,
];

/** Those that have arrived go. The driver may have changed the same again meanwhile. */
export const withoutArrived = (all: Change[], arrived: Change[]): Change[] =>
  all.filter((change) => !arrived.some((other) => isSame(other, change) && other.at === change.at));

/** Home is the same one, whichever record tells of it. */
const subjectOf = ({ kind, of }: Change) => `${kind === 'profile place' ? 'places' : kind} ${of}`;

/**
 * What was changed again while it was on its way counts as later than what was sent: who receives it takes the way for part
 * of the time before, and so would take the correction for the older word.
 */
export const afterSent = (all: Change[], sent: Change[], tookMs: number): Change[] =>
  all.map((change) => {
    const before = sent.find((other) => subjectOf(other) === subjectOf(change) && other.at !== change.at);
    return before ? { ...change, at: Math.max(change.at, laterThan(before.at, tookMs)) } : change;
  });

/** For more of a change that has been answered after so long. Two clocks round as they like. */
export const laterThan = (at: number, tookMs: number): number => at + tookMs + 2;
