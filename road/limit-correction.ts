/*
 * Lets the driver set the speed limit by hand, from presets or a typed number, and offers the
 * camera picture as a JPEG through window.ktCaptureFrame. Both ways of entry end in setLimit,
 * which updates the page's state, passes the value on for keeping and closes the panel. The
 * panel's id in the document is the only record of whether it is open.
 */
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { whenReady } from '../browser/page/ready.ts';
import { correctSpeedLimit } from '../browser/records/limit-corrections.ts';
import { frameAsJpeg } from '../browser/media/still.ts';
import './limit-correction.css';

const PRESETS = [15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 65, 70];
const STILL_QUALITY = 0.7;

function setLimit(mph: number): void {
  if (window.KTState) window.KTState.speedLimit = mph;
  const fix = kt2().gpsPosition;
  // The position is undefined before the first fix. Only an explicit false is reported as a
  // failure, and even then the new limit stays in KTState.
  const isKept = kt2().correctSpeedLimit?.(mph, fix?.lat, fix?.lng);
  byId('ktSpeedLimitInput')?.remove();
  window.ktShowBubble?.(isKept === false ? 'Speed limit could not be saved.' : `Speed limit set to ${mph} MPH.`, 3000);
}

function togglePanel(): void {
  const open = byId('ktSpeedLimitInput');
  if (open) {
    open.remove();
    return;
  }
  const panel = document.createElement('section');
  panel.id = 'ktSpeedLimitInput';
  const setTyped = () => {
    const mph = Number.parseInt(panel.querySelector('input')!.value, 10);
    // An empty field parses to NaN, which fails both comparisons, so the panel just stays open.
    // The range is checked here because the input's min and max don't stop a click on SET.
    if (mph >= 5 && mph <= 100) setLimit(mph);
  };
  render(
    html`<header>SET SPEED LIMIT<button id="ktSpeedCloseBtn" aria-label="Close" @click=${() => panel.remove()}>✕</button></header>
      <div id="ktSpeedPresets">${PRESETS.map((mph) => html`<button @click=${() => setLimit(mph)}>${mph}</button>`)}</div>
      <footer>
        <input id="ktSpeedLimitCustom" type="number" min="5" max="100" placeholder="Other" />
        <button id="ktSpeedSetBtn" @click=${setTyped}>SET</button>
      </footer>`,
    panel,
  );
  (byId('ktUI') ?? document.body).append(panel);
  setTimeout(() => panel.querySelector('input')?.focus(), 100);
}

/** A tap on a page's speed-limit box lets the driver correct the limit; the map page has a sign instead. */
export function installLimitCorrection(): void {
  markPage('KT_UI_HANDLERS_SPEED_DISABLED_SINGLE_OWNER_20260708');
  // Set before the page is ready, so that it is there by the first tap.
  kt2().correctSpeedLimit = correctSpeedLimit;
  whenReady(() => {
    markPage('KT_UI_HANDLERS_LEGACY_CAPTURE_HAZARD_DISABLED_SINGLE_SURFACE_V5');
    window.ktCaptureFrame = () => {
      const video = byId<HTMLVideoElement>('ktCamLayer');
      // Without a running camera stream there is no picture, and callers get null.
      return video?.srcObject ? frameAsJpeg(video, STILL_QUALITY) : null;
    };
    const box = byId('ktLimitBox');
    // Pages without the box end here, so whatever they need as well must be set up above.
    if (!box) return;
    box.style.cursor = 'pointer';
    box.addEventListener('click', togglePanel);
  });
}
