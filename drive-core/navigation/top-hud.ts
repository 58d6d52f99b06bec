/*
 * Fills the top panel with one maneuver: show strips distances and status phrases from the text,
 * picks icon and label, sets off the street name and writes the distance. Road details come from
 * the current waypoint, and are read from the text only if it has none. The distance runs through
 * the shared stability object, so a call with a waypoint and a position may change the smoothed
 * value that the next call starts from.
 */
import { byId } from '../../browser/dom.ts';
import { distanceBetween, hasPosition } from '../../lib/geo.ts';
import { deedIn } from '../../lib/guidance/maneuver-wording.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { type HighwayMeta, hudLabel, readHighway } from './highway.ts';
import { stability } from './stability.ts';
import { waypoints } from './waypoints.ts';
import { distanceText, isCompassDeparture } from './wording.ts';

const BADGES = ['kt-highway-badge', 'kt-exit-badge', 'kt-merge-badge'];
const SIDE_ICONS = { left: '↰', right: '↱' };

/**
 * An exit without a known side points right, a merge without one straight up. Both go before the
 * words, so an exit keeps its own arrow even if the text says otherwise.
 */
function dir(text: string, meta?: HighwayMeta | null): { icon: string; label: string } {
  const label = hudLabel(meta);
  // A street may be called Left Bank Road.
  const words = deedIn(text).toLowerCase();
  if (meta?.isExit) return { icon: SIDE_ICONS[meta.side ?? 'right'], label };
  if (meta?.isMerge) return { icon: meta.side ? SIDE_ICONS[meta.side] : '⇡', label };
  if (words.includes('left')) return { icon: '↰', label };
  if (words.includes('right')) return { icon: '↱', label };
  if (words.includes('arriv')) return { icon: '◆', label: 'Arrival' };
  return { icon: '↑', label: meta?.isHighway ? label : 'Continue' };
}

/** The text around the street that it names, which is the second piece. */
function aroundStreet(text: string): [before: string, street: string, after: string] {
  // "Turn left onto Main St" gives "Main St"; "Continue on Oak Ave for 2 miles" gives "Oak Ave",
  // with " for 2 miles" after it.
  const found = /\bonto\s+(.+)$/i.exec(text) ?? /\bon\s+(.+?)\s+for\b/i.exec(text);
  if (!found) return [text, '', ''];
  const start = found.index + found[0].indexOf(found[1]!);
  return [text.slice(0, start), found[1]!, text.slice(start + found[1]!.length)];
}

function marked(text: string): HTMLElement {
  const [before, street, after] = aroundStreet(text);
  const line = document.createElement('div');
  line.append(before);
  if (street) line.append(Object.assign(document.createElement('span'), { id: 'topManeuverStreet', textContent: street }), after);
  return line;
}

const DISTANCE = String.raw`in\s+\d+(\.\d+)?\s*(ft|feet|miles|mi)\b`;
/**
 * Applied in this order, as a leading distance is found only once the phrases before it are gone:
 * "Confirming road position. In 300 ft, turn left" becomes "turn left".
 */
const NOISE = [
  /^Confirming road position\. /,
  /^Visual confidence medium\. /,
  new RegExp(String.raw`^${DISTANCE},?\s*`, 'i'),
  new RegExp(String.raw`\s+${DISTANCE}$`, 'i'),
];

/** Shows one instruction; on the way the loop writes the same place in two rows. */
function show(text?: string, phase?: string): void {
  // Returns before the page is touched, so the instruction shown before stays.
  if (isCompassDeparture(text ?? '')) {
    note('TOPHUD', 'Suppressed compass depart leak', { text });
    return;
  }
  document.body.classList.add('navigating');
  const layer = byId('hud');
  layer?.classList.add('active');
  Object.assign(layer?.style ?? {}, { display: 'block', opacity: '1' });
  const [panel, row, badge, icon, next] = [
    'topManeuverHud',
    'topManeuverText',
    'topManeuverDistance',
    'topManeuverIcon',
    'topManeuverNext',
  ].map((id) => byId(id));
  if (!panel || !row) return;

  const clean = NOISE.reduce((line, noise) => line.replace(noise, ''), text || 'Calculating route...');
  const waypoint = waypoints.current();
  const meta = waypoint?.highway ?? readHighway(clean);
  const { icon: sign, label } = dir(clean, meta);
  if (icon) icon.textContent = sign;
  if (badge) {
    badge.textContent = label;
    badge.classList.remove(...BADGES);
    badge.classList.toggle('kt-highway-badge', meta.isHighway);
    badge.classList.toggle('kt-exit-badge', meta.isExit);
    badge.classList.toggle('kt-merge-badge', meta.isMerge && !meta.isExit);
  }
  // The spread copies the live node list first, since moving the nodes empties it; the div itself
  // is left behind.
  row.replaceChildren(...marked(clean).childNodes);
  row.style.display = 'block';
  const { gps } = drive;
  const metres = waypoint && hasPosition(gps) ? distanceBetween(gps.lat, gps.lng, waypoint.lat, waypoint.lng) : null;
  // Without a waypoint or a position the field is emptied, so no old distance stays beside a new
  // instruction.
  if (next) next.textContent = metres === null ? '' : distanceText(stability.smoothDistance(metres));
  panel.dataset['phase'] = phase ?? '';
  note('HUD', 'Top maneuver HUD updated', { text: clean, phase });
}

function hide(): void {
  document.body.classList.remove('navigating');
  const next = byId('topManeuverNext');
  if (next) next.textContent = '';
  byId('topManeuverDistance')?.classList.remove(...BADGES);
  // Lane state lives in the shared drive and would outlast the display if it weren't cleared here.
  Object.assign(own('guidance').guidance, { laneMemory: null, laneModel: null });
}

export const topHud = { show, hide, dir, distanceText, highlightStreet: (text: string) => marked(text).innerHTML };

export function installTopHud(): void {
  window.KTTopHUD = topHud;
}
