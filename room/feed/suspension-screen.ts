/*
 * Replaces the page with a picture and a countdown, and loads the page again when the time is
 * over. FIELDS gives the usual positions, the slider ranges and the names of the CSS properties; a
 * layout kept on the device overrides the usual values. Dragging the countdown and moving a slider
 * end in the same step, which updates the one shared layout object, stores it and applies it. The
 * sliders can be opened only where the tools are switched on, by the page's address or by a stored
 * mark.
 */
import './suspension-screen.css';
import { html } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';
import { elementOf } from '../element.ts';
import { webAddress } from '../web-address.ts';
import { type Fields, firstText, recordOf } from '../fields.ts';

const LAYOUT_KEY = 'kr.korvelEye.layout.v1';
const TOOLS_KEY = 'kr.korvelEye.devTools';
const ID = 'korvelEyeOverlay';
const TICK_MS = 1000;
const TAPS_MS = 450;
const TAPS = 3;

/** What can be moved, in percent of the screen; the countdown's size is in pixels. */
const FIELDS = {
  imgWidth: { label: 'Image width', usual: 92, min: 60, max: 130, step: 1 },
  imgTop: { label: 'Image top', usual: 7, min: -30, max: 40, step: 0.5 },
  timerTop: { label: 'Timer top', usual: 67, min: 0, max: 100, step: 0.5 },
  timerLeft: { label: 'Timer left', usual: 50, min: 0, max: 100, step: 0.5 },
  timerSize: { label: 'Timer size', usual: 34, min: 18, max: 64, step: 1 },
};
type Field = keyof typeof FIELDS;
type Layout = Record<Field, number>;

/**
 * Goes by the names in FIELDS, so stored names that are not among them drop out, and a value that
 * is missing or no number becomes the usual one.
 */
function readLayout(): Layout {
  const stored = recordOf(deviceStore.readJson(LAYOUT_KEY));
  return Object.fromEntries(Object.entries(FIELDS).map(([name, { usual }]) => [name, Number(stored[name]) || usual])) as Layout;
}

const hasTuner = () => new URLSearchParams(location.search).get('keDev') === '1' || deviceStore.readText(TOOLS_KEY) === '1';

/** Takes the page away from a suspended viewer until the time is over. */
export function renderKorvelEye(notice: Fields): void {
  // Any reply can bring a notice, so this may be called while the screen already stands. The first
  // call wins, and no second countdown starts.
  if (byId(ID)) return;
  const layout = readLayout();
  const overlay = elementOf(html`
    <div id=${ID}>
      <img src=${webAddress(firstText(notice, ['assetUrl']))} alt="" />
      <output id="korvelEyeTimer"></output>
      <div id="korvelEyeTuner" hidden>
        <b>Korvel Eye Layout</b> <button data-ke-close="1">Close</button>
        ${Object.entries(FIELDS).map(
          ([name, { label, min, max, step }]) =>
            html`<label>${label} <input type="range" data-ke=${name} min=${min} max=${max} step=${step} /></label>`,
        )}
      </div>
    </div>
  `);
  const timer = overlay.querySelector('output')!;
  const tuner = overlay.querySelector<HTMLElement>('#korvelEyeTuner')!;

  const applyLayout = () => {
    // Fields without a unit of their own are in percent: imgTop 7 becomes "7vh", timerTop 67
    // becomes "67%".
    const unit = (name: Field) => `${layout[name]}${{ imgWidth: 'vw', imgTop: 'vh', timerSize: 'px' }[name as string] ?? '%'}`;
    for (const name of Object.keys(FIELDS) as Field[]) {
      overlay.style.setProperty(`--${name}`, unit(name));
      // Keeps the sliders in step with dragging. Setting a value from code fires no input event,
      // so this doesn't call change again.
      tuner.querySelector<HTMLInputElement>(`[data-ke="${name}"]`)!.value = String(layout[name]);
    }
  };
  // Changes the object in place, because dragging reads its starting point from the same one.
  // Ranges are not checked here: the sliders have their min and max, and dragging limits its own
  // values.
  const change = (fields: Partial<Layout>) => {
    Object.assign(layout, fields);
    deviceStore.writeJson(LAYOUT_KEY, layout);
    applyLayout();
  };
  tuner.addEventListener('input', ({ target }) => {
    const { dataset, value } = target as HTMLInputElement;
    change({ [dataset.ke!]: Number(value) });
  });
  tuner.querySelector('[data-ke-close]')!.addEventListener('click', () => void (tuner.hidden = true));
  makeDraggable(timer, layout, change);
  if (hasTuner()) openByGesture(overlay, tuner);

  // Everything else in the body goes. From here on the check at the top finds the overlay.
  document.body.replaceChildren(overlay);
  applyLayout();
  // Without a usable time the countdown shows 0:00, and the page is loaded again at the first
  // tick, about a second later.
  countDown(timer, Number(notice.remainingMs) || 0);
}

function makeDraggable(timer: HTMLElement, layout: Layout, change: (fields: Partial<Layout>) => void): void {
  const within = (percent: number) => Math.min(100, Math.max(0, percent));
  timer.addEventListener('pointerdown', (start) => {
    // Moves keep reaching the countdown even when the pointer slips off it.
    timer.setPointerCapture(start.pointerId);
    // Copied at the start, since each move is measured from there. Reading the changing layout
    // instead would add the same distance again and again. On a screen 400 pixels wide, 40 pixels
    // to the right turn 50 into 60.
    const { timerLeft, timerTop } = layout;
    // Passed as the listeners' options, of which its signal is the part that counts: one abort
    // removes the move listener and both end listeners.
    const released = new AbortController();
    timer.addEventListener(
      'pointermove',
      ({ clientX, clientY }) =>
        change({
          timerLeft: within(timerLeft + ((clientX - start.clientX) / innerWidth) * 100),
          timerTop: within(timerTop + ((clientY - start.clientY) / innerHeight) * 100),
        }),
      released,
    );
    for (const end of ['pointerup', 'pointercancel']) timer.addEventListener(end, () => released.abort(), released);
  });
}

/** A double click, or three quick touches. */
function openByGesture(overlay: HTMLElement, tuner: HTMLElement): void {
  const toggle = () => void (tuner.hidden = !tuner.hidden);
  let taps = 0;
  overlay.addEventListener('dblclick', () => {
    // Two touches are a double click, too: the third must not take back what they did.
    taps = 0;
    toggle();
  });
  overlay.addEventListener('touchstart', () => {
    taps++;
    // Later touches don't cancel this timer, so all three must fall within 450 ms of the first.
    setTimeout(() => void (taps = 0), TAPS_MS);
    if (taps < TAPS) return;
    taps = 0;
    toggle();
  });
}

/** By the clock: a phone that sleeps misses ticks, not time. */
function countDown(timer: HTMLElement, remainingMs: number): void {
  // The notice gives a length of time, not a moment, so a device clock that is set wrong does no
  // harm unless it is changed meanwhile.
  const end = Date.now() + remainingMs;
  timer.textContent = formatTime(remainingMs);
  const ticking = setInterval(() => {
    // Of 5000 ms, a first tick that is 10 ms late leaves 3990. Rounded to 4000 it shows 0:04;
    // unrounded it would skip to 0:03.
    const left = end - Date.now();
    // Ticks come a little late, and the seconds are rounded down.
    timer.textContent = formatTime(Math.max(0, Math.round(left / TICK_MS) * TICK_MS));
    if (left > 0) return;
    clearInterval(ticking);
    location.reload();
  }, TICK_MS);
}

export function formatTime(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  const days = Math.floor(seconds / 86_400);
  // From a full day on, the hours are dropped: 36 hours read "1 day".
  if (days > 0) return `${days} day${days === 1 ? '' : 's'}`;
  const twoDigits = (count: number) => String(count).padStart(2, '0');
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds % 3600) / 60);
  // Minutes get a leading zero only behind hours: 1:05, but 1:02:05.
  return `${hours > 0 ? `${hours}:${twoDigits(minutes)}` : minutes}:${twoDigits(seconds % 60)}`;
}
