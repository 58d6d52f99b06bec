import './notice.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { emergencyCall } from '../../browser/emergency-call.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { notify, speakUrgently } from '../actions/app.ts';

const NOTICE = 'kt-sos-failed';
const NOTICE_UNPLACED = 'kt-sos-unplaced';
const SIGN = 'kt-sos-sign';
const NOTICES = [NOTICE, NOTICE_UNPLACED];

/** Among the instruments of a map it covers none of them; elsewhere it stands above the bottom bar, and nothing shows above an open sheet. */
function place(element: HTMLElement): void {
  const sheet = [...document.querySelectorAll('dialog:modal')].at(-1);
  const holder = sheet ?? document.querySelector('.kt-screen.active #kt-hud-notes, .kt-heading') ?? document.body;
  if (element.parentElement !== holder) holder.prepend(element);
}

const shown = () => [...NOTICES, SIGN].flatMap((id) => byId(id) ?? []);
const placeAnew = () => shown().forEach(place);
window.addEventListener('kt-screen-change', placeAnew);
document.addEventListener('close', placeAnew, true);

function open(id: string, className: string, role: string, content: unknown): HTMLElement {
  const element = Object.assign(document.createElement('section'), { id, className, role });
  render(content, element);
  place(element);
  return element;
}

/** Tells the phone's Back that there is something to close. */
const mark = () => document.body.classList.toggle('kt-sos-told', NOTICES.some(byId));

export function closeNotices(): void {
  for (const element of shown()) element.remove();
  mark();
}

interface Told {
  id: string;
  title: string;
  words: string;
  onClose?: () => void;
}

/** The next best thing is at hand, and the drive goes on beside it. */
function tell({ id, title, words, onClose }: Told, say: (number: string) => string): void {
  closeNotices();
  const { address, number, spoken } = emergencyCall(driverPlace());
  const close = () => {
    closeNotices();
    onClose?.();
  };
  const notice = open(
    id,
    'kt-sos kt-sos-notice',
    'alertdialog',
    html`<h2 id="kt-sos-title">${title}</h2>
      <p id="kt-sos-words">${words}</p>
      <a href=${address}>CALL ${number}</a>
      <button data-back @click=${close}>CLOSE</button>`,
  );
  notice.setAttribute('aria-labelledby', 'kt-sos-title');
  notice.setAttribute('aria-describedby', 'kt-sos-words');
  notice.querySelector('a')!.focus({ preventScroll: true });
  mark();
  speakUrgently(say(spoken));
}

/** Whoever asked for help and gets none must know it. */
export const tellFailure = (onClose?: () => void): void =>
  tell(
    { id: NOTICE, title: 'SOS alert not sent', words: 'Nobody has been told. Call for help yourself.', onClose },
    (number) => `The SOS alert was not sent. Nobody has been told. Please call ${number}.`,
  );

export const tellUnplaced = (): void =>
  tell(
    { id: NOTICE_UNPLACED, title: 'SOS alert sent', words: 'Nobody knows exactly where you are. Call and say so.' },
    (number) => `SOS alert sent, but nobody knows exactly where you are. Please call ${number} and say so.`,
  );

/** For who has closed the notice, while the tries go on. */
export function showSign(onStop: () => void): void {
  closeNotices();
  open(SIGN, 'kt-sos-sign', 'status', html`<span>SOS not sent yet. Still trying.</span><button @click=${onStop}>STOP</button>`);
}

export function tellShortly(text: string): void {
  closeNotices();
  notify(`🆘 ${text}`);
  speakUrgently(text);
}
