import './hazard-sheet.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/ready.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { newReportId, rememberOwnReport } from '../../browser/records/own-reports.ts';
import { bestFix, placeOf, type ReportPlace, type TimedFix } from '../../browser/records/seen-place.ts';
import { postReport } from '../../browser/uploads.ts';
import { HAZARD_REGISTRY, type HazardEntry } from '../../lib/hazard-registry.ts';
import { openSheet } from '../../ui/sheet.ts';
import { showToast } from '../../ui/toast.ts';
import { note } from '../state/diagnostics.ts';
import { stillOfRoad } from './road-still.ts';

const ID = 'ktHazardSheet';
const refuse = (text: string) => showToast(text, { ms: 5000, isWarning: true });

/** The position as the phone last told it, with its age: a signal may be lost. */
function latestFix(): TimedFix | null {
  const { lat, lng, speed, heading, accuracy, lastFix: ts } = window.KTGPSManager!.getState();
  return lat === null || lng === null ? null : { lat, lng, speed, heading, accuracy, ts };
}

/** Picture and place belong to the moment at which the driver saw something, not to that of the choice. */
function openHazardModal(): void {
  const still = stillOfRoad();
  const seenAt = Date.now();
  const first = latestFix();
  const choose = (hazard: HazardEntry) => {
    sheet.close();
    // With a weak signal, a later reading may tell the place better.
    void send(hazard, placeOf(bestFix([first, latestFix()], seenAt)), still);
  };
  const sheet = (byId(ID) ?? document.body.appendChild(Object.assign(document.createElement('dialog'), { id: ID, className: 'kt-sheet' }))) as HTMLDialogElement;
  sheet.setAttribute('aria-labelledby', 'ktHazardTitle');
  render(
    html`<div>
      <header><h2 id="ktHazardTitle">What is ahead?</h2><button type="button" data-close aria-label="Close">✕</button></header>
      <div class="kt-hazard-types">
        ${HAZARD_REGISTRY.map((hazard) => html`<button type="button" @click=${() => choose(hazard)}><span aria-hidden="true">${hazard.emoji}</span>${hazard.label}</button>`)}
      </div>
    </div>`,
    sheet,
  );
  openSheet(sheet);
}

async function send({ key, label }: HazardEntry, { lat, lng, heading, speedMph }: ReportPlace, still: Promise<string | null>): Promise<void> {
  const evidence = await still;
  if (!evidence) return refuse('A report needs a picture. Allow the camera for this page.');
  if (lat === null || lng === null) return refuse("Korvel can't tell where you are. Try again with a better signal.");
  showToast('Sending your report…', { ms: 30_000 });
  try {
    const report = { clientId: newReportId(), type: key, hazardType: key, source: 'user', lat, lng, heading, speedMph: Math.round(speedMph ?? 0), evidence, deviceId: getDeviceId() };
    const { hazardId } = await postReport('community-hazards', report);
    rememberOwnReport(hazardId);
    showToast(`✓ ${label} reported`);
  } catch (error) {
    const { message, cause } = error as Error;
    note('HAZARD', 'Report failed', { error: message });
    refuse(cause === 'duplicate_hazard_claim' ? 'Somebody has reported this already.' : `Your report wasn't sent: ${message}`);
  }
}

export function installHazardSheet(): void {
  window.KT_openHazardModal = openHazardModal;
  whenReady(() => byId('ktBtnHazard')!.addEventListener('click', () => window.KT_openHazardModal?.()));
}
