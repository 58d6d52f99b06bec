import type { Change, Kind } from '../../lib/outbox.ts';
import { nextTask } from '../page/next-task.ts';
import { whilePageLasts } from '../page/page-life.ts';
import { whenBack } from '../page/when-back.ts';
import { sendSettings } from './driver-settings.ts';
import { type PlaceAnswer, sendProfilePlace } from './fixed-places.ts';
import { sendHeard } from './heard-messages.ts';
import { sendVote, type VoteReply } from './hazard-votes.ts';
import { sendName } from './one-page-name.ts';
import { shareWithAccount } from './one-page-places.ts';
import { isWaiting, noteArrived, noteSent, waiting } from './outbox.ts';
import { sendProfile } from './profile-changes.ts';
import { type ReportAnswer, sendReport } from './reports.ts';
import { sendShellSettings } from './shell-settings.ts';
import { isAnswerMissing, learnAnswer } from '../sign-in/signing-in.ts';

/** A phone in a dead spot may go on taking itself for connected. */
const TRY_AGAIN_MS = 30_000;
/** A video that doesn't get through would take all of a weak connection, again and again. */
const LONGEST_PAUSE_MS = 10 * 60_000;

/** Each rejects when nobody took note. */
interface Senders {
  name: (changes: Change[]) => Promise<void>;
  profile: (changes: Change[]) => Promise<void>;
  settings: (changes: Change[]) => Promise<void>;
  'one-page settings': (changes: Change[]) => Promise<void>;
  places: () => Promise<void>;
  'profile place': (changes: [Change]) => Promise<PlaceAnswer | null>;
  vote: (changes: [Change]) => Promise<VoteReply | null>;
  report: (changes: [Change]) => Promise<ReportAnswer | null>;
  'heard message': (changes: Change[]) => Promise<void>;
}
type Answer<K extends Kind> = Awaited<ReturnType<Senders[K]>> | undefined;

const SENDERS: Senders = {
  name: sendName,
  profile: sendProfile,
  settings: sendSettings,
  'one-page settings': sendShellSettings,
  places: () => shareWithAccount(),
  'profile place': sendProfilePlace,
  vote: sendVote,
  report: sendReport,
  'heard message': sendHeard,
};
/** They go each by itself: a video on its way keeps nothing else waiting. */
const ONE_BY_ONE: readonly Kind[] = ['profile place', 'vote', 'report'];

const underWay = new Map<string, Promise<unknown>>();
const parcelOf = ({ kind, of }: Pick<Change, 'kind' | 'of'>) => (ONE_BY_ONE.includes(kind) ? `${kind} ${of}` : kind);

/** Sends what waits of a kind, also what comes to it meanwhile, and gives the last answer. Rejects when it still waits then. */
export async function sendWaiting<K extends Kind>(kind: K, of = ''): Promise<Answer<K>> {
  const parcel = parcelOf({ kind, of });
  const isLeft = () => isWaiting(kind, ONE_BY_ONE.includes(kind) ? of : undefined);
  let answer: unknown;
  while (isLeft()) {
    const sending = underWay.get(parcel) ?? send(kind, parcel).finally(() => underWay.delete(parcel));
    underWay.set(parcel, sending);
    answer = await sending;
  }
  return answer as Answer<K>;
}

async function send(kind: Kind, parcel: string): Promise<unknown> {
  // Until its sign-in is answered, nobody can tell whose the phone is.
  if (isAnswerMissing()) await learnAnswer();
  if (isAnswerMissing()) throw new Error('sign-in without an answer');
  const changes = waiting(kind).filter((change) => parcelOf(change) === parcel);
  if (!changes.length) return;
  const sentAt = Date.now();
  const noteTime = () => noteSent(changes, Date.now() - sentAt);
  const sending = new AbortController();
  // The next page never hears of the answer.
  window.addEventListener('pagehide', noteTime, { signal: sending.signal });
  try {
    const answer = await (SENDERS[kind] as (changes: Change[]) => Promise<unknown>)(changes);
    noteArrived(changes);
    return answer;
  } finally {
    sending.abort();
    noteTime();
  }
}

const warn = (kind: Kind) => (error: unknown) => console.warn('[KT] not sent yet:', kind, error instanceof Error ? error.message : error);

/** The next try comes by itself. */
export const sendSoon = (kind: Kind, of?: string): void => void sendWaiting(kind, of).catch(warn(kind));

/** Sends what waits from this page, whichever one it was changed on. `tell` hears of reports, which their driver still wonders about. */
export function startSending(tell: (answer: ReportAnswer) => void): void {
  const pauses = new Map<string, { ms: number; until: number }>();
  const sendAndTell = async (id: string) => {
    try {
      const answer = await sendWaiting('report', id);
      if (answer) tell(answer);
    } catch (error) {
      warn('report')(error);
      const ms = Math.min(2 * (pauses.get(id)?.ms ?? TRY_AGAIN_MS / 2), LONGEST_PAUSE_MS);
      pauses.set(id, { ms, until: Date.now() + ms });
    }
  };
  const sendAll = () => {
    for (const change of waiting()) {
      // Who has begun it hears of it.
      if (underWay.has(parcelOf(change))) continue;
      if (change.kind !== 'report') sendWaiting(change.kind, change.of).catch(warn(change.kind));
      else if ((pauses.get(change.of)?.until ?? 0) <= Date.now()) void sendAndTell(change.of);
    }
  };
  void nextTask().then(sendAll);
  whenBack(() => {
    pauses.clear();
    sendAll();
  });
  const timer = setInterval(sendAll, TRY_AGAIN_MS);
  // The page that takes this one's place sends it itself.
  whilePageLasts().addEventListener('abort', () => clearInterval(timer));
}
