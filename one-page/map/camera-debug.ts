/*
 * Draws a panel of sliders for camera values and eases the map to them on request. Device storage
 * holds the values: a slider writes there, and the panel and the published getter read back from
 * it. A timer puts the button back if it has gone and redraws an open panel, so that its readout
 * follows the map.
 */
import './camera-tuning.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { deviceStore } from '../../browser/storage.ts';

/** For whoever tries out the camera. No part of the app moves by these values. */
const VALUES = [
  { name: 'route_pitch', start: 60, label: 'Route Pitch', min: 0, max: 85, step: 1 },
  { name: 'route_zoom', start: 18.8, label: 'Route Zoom', min: 10, max: 22, step: 0.1 },
  { name: 'moving_pitch', start: 55, label: 'Moving Pitch', min: 0, max: 85, step: 1 },
  { name: 'moving_zoom', start: 18.2, label: 'Moving Zoom', min: 10, max: 22, step: 0.1 },
  { name: 'lookahead', start: 180, label: 'Lookahead meters', min: 0, max: 500, step: 10 },
  { name: 'smooth_ms', start: 1200, label: 'Smooth ms', min: 200, max: 3000, step: 100 },
] as const;

type Tuning = Record<(typeof VALUES)[number]['name'], number>;

const keyOf = (name: string) => `kt_cam_${name}`;
const theMap = () => shellMap(['KT_V2_MAP', 'KT2.map', 'map']);

function readNumber(name: string, start: number): number {
  const text = deviceStore.readText(keyOf(name));
  const number = Number(text ?? Number.NaN);
  // Blank text needs its own test because Number turns it into 0. Missing, blank or unreadable
  // text gives the start value, while a stored "0" stays 0.
  return text?.trim() && Number.isFinite(number) ? number : start;
}

const read = () => Object.fromEntries(VALUES.map(({ name, start }) => [name, readNumber(name, start)])) as Tuning;

function set(name: string, value: number | string): void {
  deviceStore.writeText(keyOf(name), String(value));
  // Reading everything back publishes numbers, although a slider hands over text. The object is a
  // new one each time, so whoever kept the former still sees the old values.
  kt2().cameraPrefs = read();
}

function apply(): void {
  const { route_pitch, route_zoom, moving_pitch, moving_zoom, smooth_ms } = read();
  // A destination is enough to choose the route's pitch and zoom, even before the route is active.
  const isDriven = kt2().routeState?.active || kt2().destination;
  const view = isDriven ? { pitch: route_pitch, zoom: route_zoom } : { pitch: moving_pitch, zoom: moving_zoom };
  // Marked essential, the movement also runs for those who have asked their system for reduced
  // motion. Without a map nothing moves, but the panel is still redrawn.
  theMap()?.easeTo({ ...view, duration: smooth_ms, essential: true });
  refresh();
}

function reset(): void {
  // Removing the entries is enough, since read then falls back to the start values.
  for (const { name } of VALUES) deviceStore.remove(keyOf(name));
  refresh();
  apply();
}

/**
 * Kept here rather than in the element, so a panel that has to be built again comes back open or
 * closed as it was.
 */
let isShown = false;

function show(shown: boolean): void {
  isShown = shown;
  refresh();
}

function refresh(): void {
  let box = byId('ktCamDebugPanel');
  if (!box) {
    box = Object.assign(document.createElement('section'), { id: 'ktCamDebugPanel' });
    document.body.append(box);
  }
  box.hidden = !isShown;
  const map = theMap();
  const values = read();
  // Stays undefined while there is no map, which leaves the paragraph empty.
  const readout = map && `Current zoom ${map.getZoom().toFixed(2)} | pitch ${map.getPitch().toFixed(1)} | bearing ${map.getBearing().toFixed(1)}`;
  // The slider's position is bound as a property, because the attribute no longer moves it once
  // somebody has dragged it.
  const slider = ({ name, label, min, max, step }: (typeof VALUES)[number]) => html`
    <label>${label}: <span id="ktCamVal_${name}">${values[name]}</span>
      <input type="range" data-cam=${name} min=${min} max=${max} step=${step} .value=${String(values[name])}
        @input=${(event: Event) => {
          set(name, (event.target as HTMLInputElement).value);
          refresh();
        }} />
    </label>`;
  // Rendering into the same box updates it in place, so a slider survives the redraw that its own
  // input sets off.
  render(
    html`
      <h2>Camera Debug</h2>
      <button id="ktCamClose" @click=${() => show(false)}>Close</button>
      <p id="ktCamReadout">${readout}</p>
      ${VALUES.map(slider)}
      <button id="ktCamApply" @click=${apply}>Apply Now</button><button id="ktCamReset" @click=${reset}>Reset</button>
    `,
    box,
  );
}

function keepButton(): void {
  // This runs every second; without the check each round would add another button.
  if (byId('ktCamDebugBtn')) return;
  const button = Object.assign(document.createElement('button'), { id: 'ktCamDebugBtn', textContent: '🎥', title: 'Camera Debug' });
  button.addEventListener('click', () => show(!isShown));
  document.body.append(button);
}

export function installCameraDebug(): void {
  provide({
    cameraPrefs: read(),
    getCamPrefs: read,
    setCamPref: set,
    showCamDebug() {
      keepButton();
      show(true);
    },
  });
  setInterval(() => {
    keepButton();
    if (isShown) refresh();
  }, 1000);
  console.log('[CameraDebugVisible] loaded');
}
