/*
 * Turns repeated sightings into a proposal that the driver confirms or dismisses by card or by
 * voice. Each published detection pass is noted, and a check picks a hazard worth proposing. The
 * one pending proposal on window.KTProactive links card, question and answer, and blocks further
 * checks while it stands. Confirming records the report first and then sends it, so that a failed
 * sending can be made up for later.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { newReportId } from '../../browser/records/known-reports.ts';
import { sentLater } from '../../browser/records/outbox.ts';
import { noteReport } from '../../browser/records/reports.ts';
import { notePlace } from '../../browser/records/seen-place.ts';
import { sendWaiting } from '../../browser/records/send-outbox.ts';
import { lastsMs } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD_TOLD } from '../../lib/known-hazard.ts';
import { askDriver } from '../question.ts';
import type { SceneSummaryItem } from '../scene.ts';
import { hazardSightings } from './hazard-sightings.ts';
import './hazard-proposal.css';

/** A hazard that the Eye has seen and the driver may report. */
export interface HazardProposal {
  type: string;
  description: string;
  visionItem?: SceneSummaryItem;
  lat: number | null;
  lng: number | null;
  ts: number;
}

const ID = 'ktHazardProposal';
const LEAST_MPH = 3;
const OPEN_MS = 20_000;

function say(line: string): void {
  if (!kt2()._eyeMuted) window.ktSpeak?.(line);
}

/**
 * Set when the question is asked, so that an answer on the card also withdraws the spoken
 * question.
 */
let takeBackQuestion = () => {};

function takeProposal(): HazardProposal | null {
  const proposal = window.KTProactive?.pendingHazard ?? null;
  // Emptying this is what lets the next check propose something again.
  if (window.KTProactive) window.KTProactive.pendingHazard = null;
  byId(ID)?.remove();
  takeBackQuestion();
  return proposal;
}

function withdrawProposal(): void {
  takeProposal();
  window.ktBubbleClear?.();
}

function ktDismissHazard(): void {
  withdrawProposal();
  say('Got it.');
}

function tell(line: string): void {
  window.ktBubble?.(line, 4000);
  say(line);
}

async function ktConfirmHazard(): Promise<void> {
  const proposal = window.KTProactive?.pendingHazard;
  if (!proposal) return;
  // Latitude and longitude may be getters that change with later readings; taking them out once
  // means the value checked is the value sent.
  const { type, description, lat, lng } = proposal;
  if (lat === null) {
    // The card stays, since the phone may know it in a moment.
    tell("Your phone couldn't tell where this was.");
    return;
  }
  // Taken before the sending is awaited, so a second tap or a spoken yes finds no proposal and
  // sends no second report.
  takeProposal();
  window.ktBubble?.('Submitting hazard report…');
  const id = newReportId();
  const body = { type, label: description, lat, lng, note: description, source: 'korvel_eye', confidence: 1, severity: 'low' };
  const words = { taken: 'Hazard reported.', failed: 'Report not accepted' };
  // The report must be on record before sendWaiting is asked for it by its id.
  noteReport({ id, path: 'community-hazards', body, words, lastsMs: lastsMs(type) });
  try {
    const answer = await sendWaiting('report', id);
    if (!answer) return;
    const { isRefused, reply } = answer;
    if (!isRefused) {
      // Not refused and yet not ok means that the hazard was known already, and the driver is told
      // so.
      tell(reply.ok ? words.taken : KNOWN_HAZARD_TOLD);
      return;
    }
    console.warn('[Hazard] not taken', reply.error, reply.detail);
    window.ktBubble?.(reply.detail || 'Report not accepted.', 4000);
    say("The report wasn't accepted.");
  } catch (error) {
    console.warn('[Hazard] not sent yet', error);
    tell(sentLater('Your report will be sent later.'));
  }
}

function ktShowHazardProposal(description: string): void {
  byId(ID)?.remove();
  const card = Object.assign(document.createElement('section'), { id: ID });
  render(
    html`<h2>KORVEL EYE DETECTED</h2>
      <p>${description}</p>
      <div>
        <button id="ktHazardConfirm" @click=${() => window.ktConfirmHazard?.()}>REPORT</button>
        <button id="ktHazardDismiss" @click=${() => window.ktDismissHazard?.()}>DISMISS</button>
      </div>`,
    card,
  );
  document.body.append(card);
  // The timer remembers this very proposal. If it was answered and another came within the 20
  // seconds, the comparison fails and the newer card stays.
  const shown = window.KTProactive?.pendingHazard;
  setTimeout(() => {
    // Nobody answered, and whoever hears "Got it" would take it for reported.
    if (shown && window.KTProactive?.pendingHazard === shown) withdrawProposal();
  }, OPEN_MS);
}

function ktProposeHazard(type: string, description: string, visionItem?: SceneSummaryItem): void {
  if (!window.KTProactive) return;
  const place = notePlace();
  window.KTProactive.pendingHazard = {
    type,
    description,
    visionItem,
    // With a weak signal, one of the next readings may tell it better.
    get lat() {
      return place().lat;
    },
    get lng() {
      return place().lng;
    },
    ts: Date.now(),
  };
  // The proposal has to be pending by now, because the card's timer takes hold of it when the card
  // is shown.
  window.ktShowHazardProposal?.(description);
  takeBackQuestion = askDriver(`I noticed ${description.toLowerCase()}. Should I report this?`, {
    yes: () => void window.ktConfirmHazard?.(),
    no: () => window.ktDismissHazard?.(),
    isUnasked: true,
  });
}

/** Proposes reports of what the camera keeps seeing; the driver answers with one word or one tap, or not at all. */
export function installHazardProposals(): void {
  const sightings = hazardSightings();
  // With canWait false only the interval between checks is skipped; awareness, a pending proposal
  // and the least speed still count.
  const check = (canWait: boolean) => {
    const pace = window.KTProactive;
    const { speedMph = 0 } = window.KTState ?? {};
    // An unknown speed counts as 0 and so falls below the 3 mph needed.
    if (!window.ktEyeAwarenessEnabled?.() || !pace?.enabled || pace.pendingHazard || speedMph < LEAST_MPH) return;
    if (canWait && Date.now() - pace.lastHazardCheck < pace.hazardCheckMs) return;
    // Noted even if nothing is found, so the interval runs from the last check and not from the
    // last proposal.
    pace.lastHazardCheck = Date.now();
    const found = sightings.pick(window.ktGetSceneSummary?.() ?? [], speedMph, Date.now());
    if (found) window.ktProposeHazard?.(found.hazard.type, found.hazard.description, found.item);
  };
  Object.assign(window, { ktProposeHazard, ktShowHazardProposal, ktConfirmHazard, ktDismissHazard, ktCheckForHazardWorthy: () => check(true) });
  window.addEventListener('kt:vision:detections', ({ detail }) => {
    const next = sightings.note(detail.detections);
    if (next === 'ask now') check(false);
    // The detector tells of a pass before it ends, and runs one at a time.
    if (next === 'look again') setTimeout(() => void window.KTVision?.detectOnce());
  });
}
