import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { keepPage } from '../../browser/page/leave-page.ts';
import { keepOpenSos, type OpenSos } from '../../browser/records/open-sos.ts';
import { endNotice, notify } from '../actions/app.ts';
import './countdown.css';
import { concludeTry, endTries, tryFirst } from './tries.ts';

const COUNT_FROM = 5;
const SENDING_SHOWN_MS = 1500;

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

async function alertAfterCountdown(isTold?: Promise<unknown>): Promise<void> {
  // The new call takes the place of the one before. Where that is out, its place still follows unless the new one is, too.
  if (kt2().sosOut?.() !== 'sent') endTries();
  if (!(await countDown(isTold))) return;
  endTries();
  const call: OpenSos = { ts: Date.now(), isSent: false, triedAt: Date.now() };
  // The phone may end the page at any time.
  keepOpenSos(call);
  const tellSending = () => notify('🆘 Sending SOS alert…');
  tellSending();
  // Notices go by themselves, and without one it would look as if nothing happened.
  const telling = setInterval(tellSending, SENDING_SHOWN_MS);
  const reply = await tryFirst(call).finally(() => {
    clearInterval(telling);
    endNotice();
  });
  kt2().intersectionFlagIncident?.();
  if (reply) concludeTry(call, reply.outcome, reply.isPlaced);
  else notify('SOS cancelled.');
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
  provide({ sosTrigger });
}
