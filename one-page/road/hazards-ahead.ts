import './nearby-hazards.css';
import { html, nothing, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { isKnownReport, rememberReport } from '../../browser/records/known-reports.ts';
import { readShellSettings } from '../../browser/records/shell-settings.ts';
import { deviceStore } from '../../browser/storage.ts';
import { distanceBetween, hasPosition, type LatLng } from '../../lib/geo.ts';
import { hazardLabel } from '../../lib/hazards/kinds.ts';
import { type Reported, type WayAhead, wayAhead } from '../../lib/route/way-ahead.ts';
import { MPH_PER_MPS } from '../../lib/units.ts';
import { formatFtMi } from '../map/hud-figures.ts';
import { hazardGetEntry } from './hazard-types.ts';

/* Differs from the main map page: another, older service, and a card on which the driver votes. */

const NEARBY_POLL_MS = 30_000;
const NEARBY_RADIUS_M = 2000;
const FIRST_AFTER_START_MS = 3000;
const SHOWN_MS = 15_000;
const WARNING_MS = 5000;
/** Farther off the road may still turn, and what is told is forgotten by the time the driver gets there. */
const FAR_M = 1000;
/** Half a minute later it would be too late to tell. */
const NEAR_S = 45;
/** Who stands at a light soon drives on. */
const LEAST_MPH = 25;

export interface NearbyHazardReport extends Reported {
  _id: string;
  type: string;
  distanceMeters?: number;
  streetName?: string;
  imageBase64?: string;
}

/** New reports on the driver's way, the nearest first. */
export function reportsAhead(reports: NearbyHazardReport[], isAhead: WayAhead, isKnown: (report: NearbyHazardReport) => boolean): NearbyHazardReport[] {
  const isOnWay = (report: NearbyHazardReport) => (!hasPosition(report) && isFar(report)) || isAhead(report, NEARBY_RADIUS_M);
  return reports.filter((report) => !isKnown(report) && isOnWay(report)).sort((a, b) => metresTo(a) - metresTo(b));
}

const metresTo = ({ distanceMeters = Number.POSITIVE_INFINITY }: NearbyHazardReport) => distanceMeters;
const isFar = (report: NearbyHazardReport) => metresTo(report) >= FAR_M;
const isNear = (report: NearbyHazardReport) => metresTo(report) < (NEAR_S * Math.max(LEAST_MPH, kt2().currentSpeedMph ?? 0)) / MPH_PER_MPS;

/** What the driver has closed or voted on during this drive, for when the phone ends the page on the way. */
const ANSWERED_KEY = 'kt_hazards_answered';
const answered = () => deviceStore.readJson<string[]>(ANSWERED_KEY) ?? [];

const shown = new Set<string>();
/** Shown while they were far away, and not answered: these come once more. */
const shownFar = new Set<string>();
const isKnown = (report: NearbyHazardReport) =>
  isKnownReport(report._id) || (shown.has(report._id) && !(shownFar.has(report._id) && isNear(report)));
/** One card at a time; the others wait, with where the driver was when they were so far away. */
const waiting: Array<{ report: NearbyHazardReport; from: LatLng }> = [];
let card: HTMLElement | null = null;
let isAsking = false;

async function pollNearbyReports(): Promise<void> {
  const { gpsPosition: fix, activeHeading, compassHeading, currentRoadName = '', routeGet } = kt2();
  if (!fix?.lat || !fix.lng || routeGet?.().active !== true || isAsking || readShellSettings()['announce_traffic'] === false) return;
  const heading = activeHeading || compassHeading || fix.heading || 0;
  const query = new URLSearchParams({
    lat: String(fix.lat),
    lng: String(fix.lng),
    radiusMeters: String(NEARBY_RADIUS_M),
    headingDeg: String(Math.round(heading)),
    roadName: currentRoadName,
  });
  isAsking = true;
  try {
    const reply = await askAsDriver<{ reports?: NearbyHazardReport[] } | null>(`reports/nearby?${query}`, { cache: 'no-store', timeoutMs: NEARBY_POLL_MS });
    const reports = Array.isArray(reply?.reports) ? reply.reports : [];
    const way = wayAhead({ lat: fix.lat, lng: fix.lng, heading }, routeGet().routeGeometry?.coordinates);
    for (const report of reportsAhead(reports, way, isKnown)) {
      shown.add(report._id);
      shownFar.delete(report._id);
      waiting.push({ report, from: { lat: fix.lat, lng: fix.lng } });
    }
    showNext();
  } catch (error) {
    console.warn('[HazardNearby] Poll failed:', error instanceof Error ? error.message : error);
  } finally {
    isAsking = false;
  }
}

/** How far a report still is; null once the driver has passed it. */
export function metresLeft(metres: number | undefined, from: LatLng, here: LatLng): number | null {
  if (!metres) return Number.NaN;
  const left = metres - distanceBetween(from.lat, from.lng, here.lat, here.lng);
  return left > 0 ? left : null;
}

function showNext(): void {
  const next = card ? undefined : waiting.shift();
  if (!next) return;
  const { report, from } = next;
  const metres = metresLeft(report.distanceMeters, from, kt2().gpsPosition ?? from);
  if (metres === null || kt2().routeGet?.().active !== true) {
    showNext();
    return;
  }
  const type = report.type || 'hazard';
  const label = hazardLabel(type);
  const box = Object.assign(document.createElement('section'), { id: `kt-hazard-alert-${report._id}`, className: 'kt-hazard-alert', role: 'alert' });
  card = box;
  const leave = () => {
    box.remove();
    if (card === box) card = null;
    showNext();
  };
  const closing = setTimeout(() => {
    if (isFar(report) && !isNear(report)) shownFar.add(report._id);
    leave();
  }, SHOWN_MS);
  const close = () => {
    clearTimeout(closing);
    deviceStore.writeJson(ANSWERED_KEY, [...answered(), report._id]);
    leave();
  };
  const vote = (choice: 'confirm' | 'dismiss', told: string) => {
    close();
    if (choice === 'dismiss') rememberReport(report._id);
    kt2().hudShowToast?.(`${label} ${told}`);
    askAsDriver(`reports/${encodeURIComponent(report._id)}/${choice}`, { method: 'POST', cache: 'no-store', mustSucceed: true }).catch(
      (error: unknown) => console.warn('[HazardNearby] Confirm failed:', error instanceof Error ? error.message : error),
    );
  };
  render(
    html`
      <header>
        <span aria-hidden="true">${hazardGetEntry(type).emoji}</span>
        <div><b>${label.toUpperCase()} AHEAD</b><br />${Number.isNaN(metres) ? 'Nearby' : formatFtMi(metres)} · ${report.streetName || 'on your route'}</div>
        <button id="kt-hz-close-${report._id}" aria-label="Close" @click=${close}>✕</button>
      </header>
      ${report.imageBase64 ? html`<img alt="" src="data:image/jpeg;base64,${report.imageBase64}" />` : nothing}
      <footer>
        <button id="kt-hz-confirm-${report._id}" @click=${() => vote('confirm', 'confirmed ahead')}>👍 STILL THERE</button>
        <button id="kt-hz-clear-${report._id}" @click=${() => vote('dismiss', 'marked cleared')}>✓ CLEARED</button>
      </footer>
    `,
    box,
  );
  byId('kt-hud-notes')?.prepend(box);
  // Behind a turn's own line, and not at all once it lies behind.
  const speak = window.ktSpeakOnce ?? kt2().voiceSpeak;
  speak?.(`${label} reported ahead.`);
  kt2().eyeWaveform?.setStatus('warning');
  setTimeout(() => kt2().eyeWaveform?.setStatus('idle'), WARNING_MS);
}

/** Warns on a route of what others have reported ahead. */
export function installHazardsAhead(): void {
  if (window.KT_HAZARD_NEARBY_LOADED) return;
  window.KT_HAZARD_NEARBY_LOADED = true;
  kt2().hazardNearbyPoll = pollNearbyReports;
  setInterval(() => void pollNearbyReports(), NEARBY_POLL_MS);
  kt2().on?.('route:started', () => {
    if (!kt2().routeGet?.().isResumed) deviceStore.remove(ANSWERED_KEY);
    shown.clear();
    for (const id of answered()) shown.add(id);
    shownFar.clear();
    waiting.length = 0;
    setTimeout(() => void pollNearbyReports(), FIRST_AFTER_START_MS);
  });
  console.log('[HazardNearby] Nearby hazard polling loaded — polls every 30s during navigation');
}
