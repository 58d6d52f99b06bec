/*
 * Lets the driver report a hazard with a picture and a place. Opening the sheet starts the picture
 * and remembers the time and the latest fix; choosing a kind closes the sheet and hands all of it
 * to `send` as one `Sighting`. `send` waits for the picture, settles the place, notes the report
 * and only then has it sent. Without a picture the report ends there; without a place a card stays
 * on the screen, whose button runs `send` again with the same sighting.
 */
import './hazard-sheet.css';
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { newReportId } from '../../browser/records/known-reports.ts';
import { sentLater } from '../../browser/records/outbox.ts';
import { noteReport } from '../../browser/records/reports.ts';
import { bestFix, placeOf, type ReportPlace, type TimedFix } from '../../browser/records/seen-place.ts';
import { sendWaiting } from '../../browser/records/send-outbox.ts';
import { HAZARD_REGISTRY, type HazardEntry, lastsMs } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD } from '../../lib/known-hazard.ts';
import { openSheet } from '../../ui/sheet.ts';
import { showToast } from '../../ui/toast.ts';
import { note } from '../state/diagnostics.ts';
import { stillOfRoad } from './road-still.ts';
import { keepUnsent } from './unsent-report.ts';

const ID = 'ktHazardSheet';
const refuse = (text: string) => showToast(text, { ms: 5000, isWarning: true });

/** The position as the phone last told it, with its age: a signal may be lost. */
function latestFix(): TimedFix | null {
  // The map engine must have published its GPS owner by now; the assertion doesn't check it.
  const { lat, lng, speed, heading, accuracy, lastFix: ts } = window.KTGPSManager!.getState();
  return lat === null || lng === null ? null : { lat, lng, speed, heading, accuracy, ts };
}

/**
 * Outlives a failed try: a repeat gets the same picture from the settled promise, but calls
 * `place` anew and so can use a newer fix.
 */
interface Sighting {
  hazard: HazardEntry;
  /** Sent again after a lost answer, it is still the same report. */
  clientId: string;
  still: Promise<string | null>;
  place: () => ReportPlace;
}

/** Picture and place belong to the moment at which the driver saw something, not to that of the choice. */
function openHazardModal(): void {
  // Begun before the sheet is drawn and not awaited, so the choice can be made while the camera is
  // still at work.
  const still = stillOfRoad();
  const seenAt = Date.now();
  // Kept between calls of `place`: each one weighs the winner so far against the newest fix, by
  // the time of the sighting.
  let best = latestFix();
  // With a weak signal, a later reading may tell the place better.
  const place = () => placeOf((best = bestFix([best, latestFix()], seenAt)));
  // Uses `sheet`, which is declared further down; that works because it runs on a click, after the
  // assignment.
  const choose = (hazard: HazardEntry) => {
    sheet.close();
    void send({ hazard, clientId: newReportId(), still, place });
  };
  // The dialog is made once and found by its id afterwards. Rendering into it again swaps the
  // click handlers, so they hold the picture and place of this opening.
  const sheet = (byId(ID) ??
    document.body.appendChild(
      Object.assign(document.createElement('dialog'), { id: ID, className: 'kt-sheet' }),
    )) as HTMLDialogElement;
  sheet.setAttribute('aria-labelledby', 'ktHazardTitle');
  render(
    html`<div>
      <header><h2 id="ktHazardTitle">What is ahead?</h2><button type="button" data-close aria-label="Close">✕</button></header>
      <div class="kt-hazard-types">
        ${HAZARD_REGISTRY.map(
          (hazard) =>
            html`<button type="button" @click=${() => choose(hazard)}><span aria-hidden="true">${hazard.emoji}</span>${hazard.label}</button>`,
        )}
      </div>
    </div>`,
    sheet,
  );
  openSheet(sheet);
}

async function send(sighting: Sighting): Promise<void> {
  const { hazard, clientId: id, still, place } = sighting;
  const { key, label } = hazard;
  const evidence = await still;
  if (!evidence) return refuse('A report needs a picture. Allow the camera for this page.');
  // Asked for after the wait for the picture, so a fix that came in meanwhile counts too.
  const { lat, lng, heading, speedMph } = place();
  if (lat === null || lng === null) {
    return keepUnsent(label, "Korvel can't tell where you are. Try again with a better signal.", () => void send(sighting));
  }
  // An unknown speed is reported as 0.
  const seen = { lat, lng, heading, speedMph: Math.round(speedMph ?? 0), evidence };
  const body = { type: key, hazardType: key, source: 'user', ...seen, deviceId: getDeviceId() };
  const words = { taken: `✓ ${label} reported`, failed: `${label} not reported` };
  // Has to come before the sending, which names the report by its id alone.
  noteReport({ id, path: 'community-hazards', body, words, lastsMs: lastsMs(key) });
  showToast('Sending your report…', { ms: 30_000 });
  try {
    const answer = await sendWaiting('report', id);
    // Tested ahead of `isRefused`, so that a known hazard gets its own words whether or not the
    // answer counts as a refusal.
    if (answer?.reply.error === KNOWN_HAZARD) return refuse('Somebody has already reported this.');
    if (answer?.isRefused) return refuse(answer.text);
    showToast(words.taken);
  } catch (error) {
    // A throw is treated as a delay, not as a refusal: the driver is told of a later sending.
    note('HAZARD', 'Report not sent yet', { error: error instanceof Error ? error.message : error });
    refuse(sentLater('Your report will be sent later.'));
  }
}

export function installHazardSheet(): void {
  window.KT_openHazardModal = openHazardModal;
  // The function is looked up at each click, so one put on `window` later is used. The button must
  // be on the page once it is ready.
  whenReady(() => byId('ktBtnHazard')!.addEventListener('click', () => window.KT_openHazardModal?.()));
}
