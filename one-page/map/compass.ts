import './compass.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { deviceStore } from '../../browser/storage.ts';

/* Differs from the main map page, whose compass is the phone's: this one is a button whose card turns with the map. */

const MODE = 'kt_compass_mode';
const SECOND_TAP_MS = 320;
const SINGLE_TAP_MS = 330;

type CompassMode = 'heading' | 'north';

let mode: CompassMode = deviceStore.readText(MODE) === 'north' ? 'north' : 'heading';
let recentering: ReturnType<typeof setTimeout> | undefined;
let lastTapAt = 0;

function recenter(): void {
  kt2().mapRecenter?.();
}

function toggleMode(): CompassMode {
  mode = mode === 'north' ? 'heading' : 'north';
  deviceStore.writeText(MODE, mode);
  // The camera turns the map with the next fix; a driver who stands would wait long for one.
  const { gpsPosition, navCam } = kt2();
  if (gpsPosition) navCam?.ingestGps?.(gpsPosition);
  return mode;
}

/** Once brings the map back to the driver, twice turns it north up or back. */
function onTap(): void {
  const now = Date.now();
  clearTimeout(recentering);
  if (now - lastTapAt < SECOND_TAP_MS) {
    lastTapAt = 0;
    kt2().hudShowToast?.(`Compass: ${toggleMode() === 'north' ? 'North' : 'Heading'} Up`);
    return;
  }
  lastTapAt = now;
  recentering = setTimeout(() => {
    lastTapAt = 0;
    recenter();
  }, SINGLE_TAP_MS);
}

const CARD = html`
  <svg id="kt-compass-svg" viewBox="0 0 38 38" aria-hidden="true">
    <circle cx="19" cy="19" r="18"></circle>
    <text class="north" x="19" y="9">N</text><text x="19" y="35">S</text><text x="32" y="22">E</text><text x="6" y="22">W</text>
    <path d="M19 10 22 19H16Z" fill="#ff3b4e"></path>
    <path d="M19 28 22 19H16Z" fill="#fff"></path>
    <circle class="dot" cx="19" cy="19" r="2"></circle>
  </svg>
`;

function addButton(): void {
  const button = document.createElement('button');
  button.id = 'kt-korvel-compass';
  button.ariaLabel = 'Korvel Compass';
  button.addEventListener('click', onTap);
  render(CARD, button);
  document.body.append(button);
}

/** The card's turn, never the long way round. */
let turned = 0;

function turnCard(): void {
  if (!byId('kt-korvel-compass')) addButton();
  const goal = -(shellMap(['KT_V2_MAP', 'KT2.map'])?.getBearing() ?? 0);
  const turn = ((((goal - turned) % 360) + 540) % 360) - 180;
  const card = byId('kt-compass-svg');
  if (card && Math.abs(turn) > 0.1) {
    turned += turn;
    card.style.transform = `rotate(${turned}deg)`;
  }
  requestAnimationFrame(turnCard);
}

export function installCompass(): void {
  const shared = kt2();
  shared.compassRecenter = recenter;
  shared.compassMode = () => mode;
  shared.compassToggleMode = toggleMode;
  whenReady(() => {
    turnCard();
    console.log('[Korvel Compass] loaded');
  });
}
