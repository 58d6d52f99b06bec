/*
 * Draws a small panel whose buttons move the map's camera and which shows the chosen values, ready
 * to copy. A press goes through `change`, which updates the shared `tune` object, redraws the
 * panel and eases the map there. A timer redraws as well, so that the readout follows a map moved
 * by something else, but it never moves the camera itself.
 */
import './camera-tuning.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import type { LngLat } from '../../lib/geo.ts';

const START_AFTER_MS = 1200;
const READ_EVERY_MS = 500;
const OLDEST_PLACE_MS = 8000;
const COPIED_MS = 2000;

/** Gone with the page. */
const tune = { pitch: 60, zoom: 18.8, forwardOffset: 240, headingUp: true, active: true };
let isOpen = true;
let isCopied = false;

const theMap = () => shellMap(['KT_V2_MAP', 'KT2.map']);
const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

function change(next: Partial<typeof tune>): void {
  // Changed in place, because `installCameraTune` hands out this very object; a replacement would
  // leave `cameraTune` with the old values.
  Object.assign(tune, next);
  draw();
  apply();
}

function apply(): void {
  const map = theMap();
  if (!map) return;
  const { displayPosition: shown, gpsPosition: gps, compassHeading } = kt2();
  // The displayed place counts only while it is younger than eight seconds; after that the GPS fix
  // is used, and with neither the map keeps its centre.
  const at = shown && Date.now() - shown.ts < OLDEST_PLACE_MS ? shown : gps;
  const center: LngLat = at ? [at.lng, at.lat] : map.getCenter().toArray();
  // A compass heading of 0 is kept, since `??` passes over only null and undefined.
  const bearing = tune.headingUp ? (compassHeading ?? gps?.heading ?? map.getBearing()) : 0;
  // Padding shifts the centre by half the difference: 240 above and 80 below put it 80 pixels
  // under the middle, with more road ahead in view.
  const padding = { top: tune.forwardOffset, bottom: 80, left: 0, right: 0 };
  map.easeTo({ center, zoom: tune.zoom, pitch: tune.pitch, bearing: bearing || 0, padding, duration: 400 });
}

const lockValues = () =>
  `pitch:${tune.pitch} zoom:${tune.zoom} offset:${tune.forwardOffset} bearing:${tune.headingUp ? 'heading-up' : 'north-up'}`;

async function copy(): Promise<void> {
  // A refused write becomes false here, so its rejection doesn't escape the click handler and the
  // panel claims no copy.
  const didCopy = await navigator.clipboard.writeText(lockValues()).then(() => true, () => false);
  if (!didCopy) return;
  isCopied = true;
  draw();
  setTimeout(() => {
    isCopied = false;
    draw();
  }, COPIED_MS);
}

function readout(): string {
  const map = theMap();
  if (!map) return 'Loading…';
  const { gpsPosition: gps, currentSpeedMph, navCam } = kt2();
  const { lat, lng } = map.getCenter();
  return [
    `Pitch ${map.getPitch().toFixed(1)}°`,
    `Zoom ${map.getZoom().toFixed(2)}`,
    `Bearing ${map.getBearing().toFixed(1)}°`,
    `Center ${lat.toFixed(5)}, ${lng.toFixed(5)}`,
    `GPS ${gps ? `${gps.lat.toFixed(5)}, ${gps.lng.toFixed(5)}` : '—'}`,
    `Speed ${currentSpeedMph ?? 0} mph`,
    `Mode ${navCam?.getMode?.() ?? '—'}`,
  ].join('\n');
}

function draw(): void {
  const box = byId('kt-cam-debug');
  if (!box) return;
  const row = (name: string, id: string, text: string | number, down: () => void, up: () => void) => html`
    <div class="row">${name}<span>
      <button class="kt-cd-btn" @click=${down}>−</button> <span id=${id}>${text}</span> <button class="kt-cd-btn" @click=${up}>+</button>
    </span></div>`;
  const { pitch, zoom, forwardOffset, headingUp } = tune;
  // Rounding to tenths keeps floating-point remainders out of the panel. The limit comes after it:
  // 21.8 plus 0.5 is 22.3 and ends at 22. Steps start from the values of this drawing, which is
  // why `change` redraws.
  const toZoom = (by: number) => () => change({ zoom: within(Math.round((zoom + by) * 10) / 10, 8, 22) });
  const toPitch = (by: number) => () => change({ pitch: within(pitch + by, 0, 85) });
  const toOffset = (by: number) => () => change({ forwardOffset: within(forwardOffset + by, 0, 500) });
  const fold = () => {
    isOpen = !isOpen;
    draw();
  };
  render(
    html`
      <header>📷 CAM TUNE <button id="kt-cd-collapse" @click=${fold}>${isOpen ? '▼' : '▲'}</button></header>
      <div id="kt-cd-body" ?hidden=${!isOpen}>
        <div id="kt-cd-readout">${readout()}</div>
        ${row('Pitch', 'kt-cd-pitch', `${pitch}°`, toPitch(-5), toPitch(5))}
        ${row('Zoom', 'kt-cd-zoom', zoom, toZoom(-0.5), toZoom(0.5))}
        ${row('Offset', 'kt-cd-offset', forwardOffset, toOffset(-20), toOffset(20))}
        <div class="row">
          Bearing
          <button id="kt-cd-heading-toggle" @click=${() => change({ headingUp: !headingUp })}>${headingUp ? 'HEADING-UP' : 'NORTH-UP'}</button>
        </div>
        <small>LOCK VALUES</small>
        <div id="kt-cd-lockvals" title="Tap to copy" @click=${copy}>${lockValues()}</div>
        <div id="kt-cd-copied">${isCopied ? '✓ Copied!' : ''}</div>
      </div>
    `,
    box,
  );
}

function start(): void {
  byId('kt-cam-debug')?.remove();
  document.body.append(Object.assign(document.createElement('section'), { id: 'kt-cam-debug' }));
  draw();
  setInterval(draw, READ_EVERY_MS);
}

/** A panel for trying out the camera step by step. */
export function installCameraTune(): void {
  kt2().cameraTune = tune;
  // Once the page is complete the load event has passed, and a listener would wait forever.
  const begin = () => setTimeout(start, START_AFTER_MS);
  if (document.readyState === 'complete') begin();
  else window.addEventListener('load', begin);
  console.log('[CamDebug] Camera tuning panel loaded');
}
