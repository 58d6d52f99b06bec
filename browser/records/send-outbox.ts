import type { Change, Kind } from '../../lib/outbox.ts';
import { nextTask } from '../next-task.ts';
import { whenBack } from '../when-back.ts';
import { sendName } from './one-page-name.ts';
import { isWaiting, noteArrived, waiting, waitingKinds } from './outbox.ts';
import { isAnswerMissing, learnAnswer } from './signing-in.ts';

/** A phone in a dead spot may go on taking itself for connected. */
const TRY_AGAIN_MS = 30_000;

/** Each rejects when nobody took note of the changes. */
const SENDERS: Record<Kind, (changes: Change[]) => Promise<unknown>> = {
  name: sendName,
};

const underWay = new Map<Kind, Promise<void>>();

/** Sends what waits of one kind, also what comes to it meanwhile. Rejects when it still waits then. */
export async function sendWaiting(kind: Kind): Promise<void> {
  while (isWaiting(kind)) {
    const sending = underWay.get(kind) ?? send(kind).finally(() => underWay.delete(kind));
    underWay.set(kind, sending);
    await sending;
  }
}

async function send(kind: Kind): Promise<void> {
  // Until its sign-in is answered, nobody can tell whose the phone is.
  if (isAnswerMissing()) await learnAnswer();
  if (isAnswerMissing()) throw new Error('sign-in without an answer');
  const changes = waiting(kind);
  if (!changes.length) return;
  await SENDERS[kind](changes);
  noteArrived(changes);
}

/** The next try comes by itself. */
export const sendSoon = (kind: Kind): void =>
  void sendWaiting(kind).catch((error: unknown) => console.warn('[KT] not sent yet:', kind, error instanceof Error ? error.message : error));

/** Sends what waits from this page, whichever one it was changed on. */
export function startSending(): void {
  const sendAll = () => waitingKinds().forEach(sendSoon);
  void nextTask().then(sendAll);
  whenBack(sendAll);
  setInterval(sendAll, TRY_AGAIN_MS);
}
