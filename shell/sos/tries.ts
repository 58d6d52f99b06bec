import { provide } from '../../browser/kt2.ts';
import { whilePageLasts } from '../../browser/page/page-life.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { closeSos, isStillMeant, keepOpenSos, onSosElsewhere, openSos, type OpenSos } from '../../browser/records/open-sos.ts';
import { pause } from '../../lib/pause.ts';
import { notify } from '../actions/app.ts';
import { AGAIN_AFTER_MS, alertFromHere, type FirstTry, type Outcome, send, sendAlert, tellsPlace } from './alert.ts';
import { closeNotices, showSign, tellFailure, tellShortly, tellUnplaced } from './notice.ts';

const REMEMBERED_MS = 120_000;

let followed: OpenSos | null = null;
let calledOff: OpenSos | null = null;
let sentAt = -Infinity;
let endFirstTry: (() => void) | null = null;

function whatIsOut(): 'sending' | 'trying' | 'sent' | null {
  if (endFirstTry) return 'sending';
  if (followed) return followed.isSent ? 'sent' : 'trying';
  return Date.now() - sentAt < REMEMBERED_MS ? 'sent' : null;
}

function forget(): void {
  followed = null;
  closeSos();
}

export function endTries(): void {
  calledOff = null;
  forget();
  closeNotices();
}

/** What is on its way may arrive all the same. */
function callOff(): string {
  const out = whatIsOut();
  const call = followed;
  endTries();
  calledOff = call;
  endFirstTry?.();
  return out === 'sent' ? "The SOS can't be called back. If nobody needs help, please call and say so." : 'SOS cancelled.';
}

const showTries = () => showSign(() => notify(callOff()));

function noteArrival(call: OpenSos): void {
  sentAt = Date.now();
  if (calledOff === call && !call.isSent) tellShortly('The SOS was sent after all. If nobody needs help, please call and say so.');
}

/** Null when the driver calls it off meanwhile. */
export async function tryFirst(call: OpenSos): Promise<FirstTry | null> {
  let isWanted = true;
  const sending = sendAlert(call.ts, () => isWanted);
  const ending = new Promise<null>((resolve) => {
    endFirstTry = () => {
      isWanted = false;
      calledOff = call;
      resolve(null);
    };
  });
  const reply = await Promise.race([sending, ending]);
  endFirstTry = null;
  if (!reply) void sending.then(({ outcome }) => outcome === 'sent' && noteArrival(call));
  return reply;
}

/** Tells the driver how a try went. Where a phone finds a signal again, or its place, the call goes out once more. */
export function concludeTry(call: OpenSos, outcome: Outcome, isPlaced: boolean): void {
  const isKnown = followed === call;
  const wasSent = call.isSent;
  if (outcome === 'sent') {
    sentAt = Date.now();
    call.isSent = true;
    // The next page may open at once.
    keepOpenSos(call);
  }
  if (outcome === 'unanswered' || (outcome === 'sent' && !isPlaced)) {
    if (!isKnown) void follow(call, AGAIN_AFTER_MS);
    if (outcome === 'sent') tellUnplaced();
    else if (!isKnown) tellFailure(showTries);
    return;
  }
  forget();
  if (outcome === 'sent') tellShortly(wasSent ? 'Your location has been sent.' : 'SOS alert sent. Emergency services notified.');
  else if (!wasSent) tellFailure();
}

async function follow(call: OpenSos, afterMs = 0): Promise<void> {
  followed = call;
  const isOver = () => followed !== call;
  // The page that takes this one's place goes on with it.
  whilePageLasts().addEventListener('abort', () => {
    if (!isOver()) followed = null;
  });
  await pause(afterMs);
  while (!isOver()) {
    await tryAgain(call, isOver);
    await pause(AGAIN_AFTER_MS);
  }
}

async function tryAgain(call: OpenSos, isOver: () => boolean): Promise<void> {
  // The phone may have slept for hours.
  if (!isStillMeant(call)) {
    forget();
    if (!call.isSent) tellFailure();
    return;
  }
  const alert = await alertFromHere(call.ts);
  if (isOver()) return;
  keepOpenSos(Object.assign(call, { triedAt: Date.now() }));
  const isPlaced = tellsPlace(alert);
  if (call.isSent && !isPlaced) return;
  const outcome = await send(alert);
  if (!isOver()) concludeTry(call, outcome, isPlaced);
  else if (outcome === 'sent') noteArrival(call);
}

/** A call for help outlives the page on which it was made: the way to a hospital may begin on another. */
export function resumeSos(): void {
  provide({ sosOut: whatIsOut, sosGiveUp: callOff });
  onSosElsewhere(() => {
    if (!followed || openSos()?.ts === followed.ts || !isStillMeant(followed)) return;
    followed = null;
    closeNotices();
  });
  const call = openSos();
  if (!call) return;
  whenReady(() => {
    void follow(call);
    if (!call.isSent) showTries();
  });
}
