/*
 * Puts itself in front of the Eye's command handler and takes the sentences that tripRequest
 * recognises as talk about the road. A control is saved only once the driver agrees, a hazard
 * opens the hazard sheet, and a question is answered with a count of controls nearby. All three
 * need a position and say so when there is none. Every other sentence goes on to the earlier
 * handler.
 */
import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { seenNow } from '../../browser/records/seen-place.ts';
import { deviceStore } from '../../browser/storage.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
import { tripRequest } from './trip-words.ts';

const MARKS_KEY = 'kt_marked_controls';
const MOST_MARKS = 200;
const RADIUS_M = 700;
const ANSWER_WITHIN_MS = 15_000;
const SHEET_OPENS_MS = 200;

const labelOf = (type: string) => type.replaceAll('_', ' ');

/**
 * Looked up at each call, so the voice may be installed later than this module; until then a line
 * is dropped silently.
 */
const speak = (line: string) => kt2().eyeSpeak?.(line);

/** What the backend didn't take stays on the phone. */
function markLocally(control: object): boolean {
  // A stored value that isn't a list counts as an empty one. The newest marks are kept, so with
  // 200 stored the next one pushes out the oldest.
  const marks = deviceStore.readJson<object[]>(MARKS_KEY);
  return deviceStore.writeJson(MARKS_KEY, [...(Array.isArray(marks) ? marks : []), { ...control, at: Date.now() }].slice(-MOST_MARKS));
}

/** Asks in a way that lets the drive go on. */
type Ask = (asked: { question: string; yes: () => void; no: () => void }) => void;

function reportControl(type: string, ask: Ask): void {
  const fix = seenNow();
  if (!fix) return speak('I need GPS before I can place that on the map.');
  // It lies where the driver told of it, however late they agree.
  const control = {
    type,
    lat: fix.lat,
    lng: fix.lng,
    heading: kt2().activeHeading || fix.heading || null,
    source: 'korvel_eye_user_confirmed',
    confidence: 'user_confirmed',
    note: 'Confirmed during live drive',
  };
  ask({
    question: `Korvel Eye sees/reports a ${labelOf(type)} here. Add it to the map for confirmation data?`,
    yes: () => void saveControl(control),
    no: () => speak('Okay, I will not save it.'),
  });
}

async function saveControl(control: { type: string }): Promise<void> {
  const label = labelOf(control.type);
  // A failure is turned into a value here, so that the branches below can tell a lost connection,
  // an accepted report and any other outcome apart.
  const reply = await askAsDriver<{ ok?: boolean } | null>('road/control/report', {
    body: control,
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
  }).catch((error: Error) => error);
  // The error is recognised by its wording alone, so a change to those messages would send
  // connection failures to the last branch.
  if (reply instanceof Error && /connection|in time/.test(reply.message)) {
    speak(`Connection problem. I could not save the ${label} yet.`);
  } else if (reply && 'ok' in reply && reply.ok === true) {
    speak(`${label} added to Korvel Tambo map intelligence.`);
    void kt2().reloadTrafficControls?.();
  } else {
    speak(markLocally(control) ? `I could not save the ${label} yet, but I marked it locally.` : `I could not save the ${label} yet.`);
  }
}

function reportHazard(type: string): void {
  if (!seenNow()) return speak('I need GPS before I can create a hazard report.');
  speak(`Opening hazard report for ${labelOf(type)}. Please confirm before submitting.`);
  kt2().hazardOpen?.(type);
  // The buttons are looked for only after a pause, because the sheet has just been asked to open.
  // They are highlighted, not pressed: submitting is left to the driver.
  setTimeout(() => {
    for (const button of document.querySelectorAll<HTMLElement>('[data-hazard-type], [data-action="hazard-submit"]')) {
      // The data attributes come before the visible text, and a part is enough: "pothole" also
      // marks a button that reads "Report pothole".
      const key = (button.dataset['hazardType'] ?? button.dataset['type'] ?? button.textContent ?? '').toLowerCase();
      if (key.includes(type)) Object.assign(button.style, { outline: '3px solid #a855f7', background: 'rgba(168,85,247,0.45)' });
    }
  }, SHEET_OPENS_MS);
}

async function tellOfControls(): Promise<void> {
  const fix = driverPlace();
  if (!fix) return speak('I am waiting for GPS.');
  const path = `road/traffic-intel?lat=${fix.lat}&lng=${fix.lng}&radius=${RADIUS_M}`;
  try {
    const reply = await askAsDriver<{ counts?: { controls?: number } }>(path, { cache: 'no-store', timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
    // A reply without counts is told as 0; only a thrown error leads to the other line.
    speak(`I found ${reply.counts?.controls ?? 0} traffic controls nearby.`);
  } catch {
    speak('I could not check traffic intelligence right now.');
  }
}

/** Takes what drivers say of the road before the Eye's other commands. */
export function installTripMode(ask: Ask): void {
  const shared = kt2();
  // The earlier handler is caught once, here, so it must be in place before this runs. A handler
  // assigned afterwards would replace this one instead of being wrapped.
  const handle = shared.eyeCommand;
  shared.eyeCommand = (text) => {
    const request = tripRequest(text ?? '');
    if (request?.kind === 'control') reportControl(request.type, ask);
    else if (request?.kind === 'hazard') reportHazard(request.type);
    else if (request) void tellOfControls();
    else return handle?.(text) ?? false;
    // Tells the caller that the sentence was taken, even if the report then fails for want of GPS.
    return true;
  };
}
