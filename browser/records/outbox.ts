import { afterSent, type Change, type Kind, withLater, withoutArrived } from '../../lib/outbox.ts';
import { deviceStore, writeMakingRoom } from '../storage.ts';
import { takeEarlierChanges } from '../sign-in/earlier-unsent.ts';

/**
 * What a driver has changed on this phone and the backend may not know yet. Every page sends it, whichever app it was
 * changed in (`send-outbox.ts`), and no answer of the backend undoes it here meanwhile.
 */
export const OUTBOX_KEY = 'kt_outbox';

/** From a phone that keeps nothing it still goes out, as long as the page is open. */
let unkept: Change[] = [];

function changes(): Change[] {
  const stored = deviceStore.readJson<unknown>(OUTBOX_KEY);
  const all = withLater(Array.isArray(stored) ? stored : [], unkept);
  const earlier = takeEarlierChanges();
  if (!earlier.length) return all;
  const together = withLater(earlier, all);
  keep(together);
  return together;
}

function keep(all: Change[]): void {
  if (!all.length) deviceStore.remove(OUTBOX_KEY);
  unkept = all.length && !writeMakingRoom(OUTBOX_KEY, all) ? all : [];
}

export const waiting = (kind?: Kind, of?: string): Change[] =>
  changes().filter((change) => (kind ?? change.kind) === change.kind && (of ?? change.of) === change.of);
export const isWaiting = (kind: Kind, of?: string): boolean => waiting(kind, of).length > 0;

/** What this page has noted, also once the backend knows it: an older answer may still be on its way. */
let lately: Change[] = [];

export function note(kind: Kind, of: string | string[], told?: unknown): void {
  const news = [of].flat().map((of) => ({ kind, of, at: Date.now(), told }));
  lately = withLater(lately, news);
  keep(withLater(changes(), news));
}

/** What an answer of the backend must leave as it is: it was asked before the driver changed it, or doesn't know of it yet. */
export const changedSince = (kind: Kind, askedAt: number): string[] =>
  withLater(waiting(kind), lately.filter((change) => change.kind === kind && change.at >= askedAt)).map(({ of }) => of);

/** Whether or not anybody has answered: it may have arrived. */
export function noteSent(sent: Change[], tookMs: number): void {
  const before = changes();
  const now = afterSent(before, sent, tookMs);
  if (now.some((change, i) => change !== before[i])) keep(now);
}

export function noteArrived(arrived: Change[]): void {
  const left = withoutArrived(changes(), arrived);
  // A full phone may refuse even less than it had.
  deviceStore.remove(OUTBOX_KEY);
  keep(left);
}

/** What a driver is told of something that nobody has heard of yet: `later` where it waits on the phone, and not with this page alone. */
export const sentLater = (later: string): string =>
  unkept.length ? "No connection, and this phone couldn't save it. Stay on this page until it's sent." : `No connection. ${later}`;

/** The phone is another driver's from now on. */
export function forgetChanges(): void {
  deviceStore.remove(OUTBOX_KEY);
  unkept = lately = [];
}

/** Says with a change how long it has waited: another phone may have made a later one, and the clocks of phones differ. */
export const waitedSince = (at: number) => ({ unsentFor: Math.max(0, Date.now() - at) });

/** The same for several, by what was changed. */
export const waitedEach = (changes: Change[]): { unsentFor: Record<string, number> } => ({
  unsentFor: Object.fromEntries(changes.map(({ of, at }) => [of, waitedSince(at).unsentFor])),
});
