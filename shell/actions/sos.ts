import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { emergencyCall } from '../../browser/emergency-call.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { keepPage } from '../../browser/page/leave-page.ts';
import { askJson } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import type { LatLng } from '../../lib/geo.ts';
import { pause } from '../../lib/pause.ts';
import { notify, speakUrgently } from './app.ts';
import './sos.css';

const COUNT_FROM = 5;
const ANSWER_WITHIN_MS = 10_000;
/** What was sent into a silence stays without an answer, also when the backend is well again a moment later. */
const AGAIN_AFTER_MS = 5000;
const FAILED = 'kt-sos-failed';
const SENDING_SHOWN_MS = 1500;
/** A phone that was away for a while tells soon where it is now. */
const OLD_PLACE_MS = 10_000;
const NEW_PLACE_WITHIN_MS = 3000;
const REMEMBERED_MS = 120_000;

let isSending = false;
let isGivenUp = false;
let sentAt = -Infinity;

/** Read out as it opens, with the focus on its first control; Escape and the phone's Back do what its last button does. */
function addOverlay(id: string, content: unknown, onDismiss: () => void): HTMLElement {
  const overlay = Object.assign(document.createElement('dialog'), { id, className: 'kt-sos', role: 'alertdialog' });
  overlay.setAttribute('aria-labelledby', 'kt-sos-title');
  overlay.setAttribute('aria-describedby', 'kt-sos-words');
  overlay.addEventListener('cancel', onDismiss);
  render(content, overlay);
  document.body.append(overlay);
  overlay.showModal();
  return overlay;
}

/** Gives the driver some seconds to cancel, once they have been told; false when they did. */
function countDown(isTold?: Promise<unknown>): Promise<boolean> {
  return new Promise((resolve) => {
    let left = COUNT_FROM;
    let counting: ReturnType<typeof setInterval> | undefined;
    const end = () => {
      clearInterval(counting);
      overlay.remove();
    };
    const cancel = () => {
      end();
      notify('SOS cancelled.');
      // Whoever cancels by mistake calls again at once.
      resolve(false);
    };
    const overlay = addOverlay(
      'kt-sos-countdown',
      html`<h1 id="kt-sos-title">🆘 EMERGENCY ALERT</h1>
        <div id="kt-sos-count" aria-hidden="true">${left}</div>
        <p id="kt-sos-words">Sending in <span id="kt-sos-count2">${left}</span> seconds</p>
        <button id="kt-sos-cancel" data-back @click=${cancel}>CANCEL</button>`,
      cancel,
    );
    const count = () => {
      left -= 1;
      for (const id of ['kt-sos-count', 'kt-sos-count2']) {
        const shown = byId(id);
        if (shown) shown.textContent = String(left);
      }
      if (left > 0) return;
      end();
      resolve(true);
    };
    const begin = () => {
      if (overlay.isConnected) counting = setInterval(count, 1000);
    };
    if (isTold) void isTold.then(begin);
    else begin();
  });
}

interface Alert extends Partial<LatLng> {
  /** The same moment says that it is the same call. */
  ts: number;
}

/** For each attempt: since the one before, or since the driver called, the car may be a mile on. */
async function alertFromHere(ts: number): Promise<Alert> {
  const latest = Date.now() + NEW_PLACE_WITHIN_MS;
  while (Date.now() - (kt2().newestReading?.ts ?? 0) > OLD_PLACE_MS && Date.now() < latest) await pause(100);
  const { lat, lng } = driverPlace() ?? {};
  return { lat, lng, ts };
}

const send = (body: Alert, timeoutMs: number) =>
  askJson<{ ok?: boolean } | null>('/api/korvel-tambo/sos/alert', { body, timeoutMs, turn: 'urgent', mustSucceed: true });

async function sendAlert(ts: number): Promise<'sent' | 'refused' | 'unanswered'> {
  const attempt = async (timeoutMs: number) => (await send(await alertFromHere(ts), timeoutMs))?.ok === true;
  let again: ReturnType<typeof setTimeout> | undefined;
  try {
    const isSent = await new Promise<boolean>((resolve, reject) => {
      attempt(ANSWER_WITHIN_MS).then(resolve, reject);
      // Only a yes counts here: the first may have been taken after all.
      const sendAgain = () => attempt(ANSWER_WITHIN_MS - AGAIN_AFTER_MS).then((isTaken) => isTaken && resolve(true), () => {});
      again = setTimeout(() => void sendAgain(), AGAIN_AFTER_MS);
    });
    return isSent ? 'sent' : 'refused';
  } catch (error) {
    console.warn('[SOS] not sent', error);
    return 'unanswered';
  } finally {
    clearTimeout(again);
  }
}

/** Whoever asked for help and gets none must know it, and have the next best thing at hand. */
function tellFailure(): HTMLElement {
  const { address, number, spoken } = emergencyCall(driverPlace());
  const close = () => overlay.remove();
  const overlay = addOverlay(
    FAILED,
    html`<h1 id="kt-sos-title">SOS alert not sent</h1>
      <p id="kt-sos-words">Nobody has been told. Call for help yourself.</p>
      <a href=${address}>CALL ${number}</a>
      <button data-back @click=${close}>CLOSE</button>`,
    close,
  );
  speakUrgently(`The SOS alert was not sent. Nobody has been told. Please call ${spoken}.`);
  return overlay;
}

function tellSent(): void {
  sentAt = Date.now();
  notify('🆘 SOS alert sent. Emergency services notified.');
  speakUrgently('SOS alert sent. Emergency services notified.');
}

/** Where a phone finds a signal again, the call still gets through, as long as the driver sees that nobody knows of it. */
async function keepTrying(ts: number, failure: HTMLElement): Promise<void> {
  for (;;) {
    await pause(AGAIN_AFTER_MS);
    const alert = await alertFromHere(ts);
    if (!failure.isConnected) return;
    const reply = await send(alert, ANSWER_WITHIN_MS).catch(() => null);
    if (!reply?.ok) continue;
    failure.remove();
    tellSent();
    return;
  }
}

async function alertAfterCountdown(isTold?: Promise<unknown>): Promise<void> {
  byId(FAILED)?.remove();
  if (!(await countDown(isTold))) return;
  const calledAt = Date.now();
  const tellSending = () => notify('🆘 Sending SOS alert…');
  tellSending();
  // Notices go by themselves, and without one it would look as if nothing happened.
  const telling = setInterval(tellSending, SENDING_SHOWN_MS);
  isSending = true;
  isGivenUp = false;
  const outcome = await sendAlert(calledAt).finally(() => {
    isSending = false;
    clearInterval(telling);
  });
  kt2().intersectionFlagIncident?.();
  if (outcome === 'sent') {
    tellSent();
    return;
  }
  if (isGivenUp) return;
  const failure = tellFailure();
  if (outcome === 'unanswered') void keepTrying(calledAt, failure);
}

let running: Promise<void> | null = null;

/** A second call while one runs is the same cry for help. */
function sosTrigger(isTold?: Promise<unknown>): Promise<void> {
  if (running) return running;
  const letGo = keepPage();
  running = alertAfterCountdown(isTold).finally(() => {
    running = null;
    letGo();
  });
  return running;
}

export function installSos(): void {
  provide({
    sosTrigger,
    sosGiveUp: () => void (isGivenUp = true),
    sosOut: () => (isSending ? 'sending' : Date.now() - sentAt < REMEMBERED_MS ? 'sent' : null),
  });
}
