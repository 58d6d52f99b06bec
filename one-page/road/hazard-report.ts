import { kt2, provide } from '../../browser/kt2.ts';
import { loadMapLibrary } from '../../browser/map/map-library.ts';
import { canListen, listen, type Listener } from '../../browser/voice/recognition.ts';
import { getDeviceId } from '../../browser/records/device-id.ts';
import { newReportId } from '../../browser/records/known-reports.ts';
import { sentLater } from '../../browser/records/outbox.ts';
import { holdPictures, noteReport, releasePictures } from '../../browser/records/reports.ts';
import { notePlace, type ReportPlace } from '../../browser/records/seen-place.ts';
import { sendWaiting } from '../../browser/records/send-outbox.ts';
import { shellMap } from '../../browser/map/shell-map.ts';
import { saidLately } from '../../browser/voice/speech.ts';
import { distanceBetween } from '../../lib/geo.ts';
import { lastsMs } from '../../lib/hazards/kinds.ts';
import { KNOWN_HAZARD } from '../../lib/known-hazard.ts';
import { whoSpoke } from '../../lib/speech/echo.ts';
import { answersTo } from '../../lib/speech/overheard.ts';
import { readSentence } from '../../lib/speech/sentence.ts';
import { callsEye } from '../../lib/speech/wake-words.ts';
import { pause } from '../../lib/pause.ts';
import { hazardAnswer, isNothing, namesReport } from './hazard-answer.ts';
import { captureEvidence } from './hazard-evidence.ts';
import { classifyHazardText, hazardGetEntry } from './hazard-types.ts';
import { hideConfirmCard, hideHazardSheet, showConfirmCard, showHazardSheet, showNotListening } from './hazard-view.ts';

/*
 * Differs from the main map page's capture flow: one picture and no video, frozen before anything covers the map, and one
 * question; the report goes out after a yes.
 */

const DEDUP_RADIUS_M = 150;
const DEDUP_TTL_MS = 120_000;
const LISTEN_AFTER_QUESTION_MS = 900;
const LISTEN_AFTER_CARD_MS = 600;
const LISTEN_FOR_MS = 12_000;
/** Whoever hasn't answered by then has other things to do; the question lies over much of the page. */
const ASK_FOR_MS = 30_000;
/** How long the driver reads what went wrong before the choice of hazards is back. */
const COME_BACK_AFTER_MS = 3000;
const INSTALL_AGAIN_MS = 800;

const QUESTIONS = ['What are you seeing?', 'What is it?', 'What happened out there?', 'What should I report?', 'Tell me what you see.'];

/** Picture and place of one moment belong to one report. */
interface Sighting {
  picture: string | null;
  place: () => ReportPlace;
}

interface HazardReport extends Sighting {
  type: string;
  transcript: string;
  clientId: string;
}

const see = (): Sighting => ({ picture: captureEvidence(), place: notePlace() });

let seen: Sighting | null = null;
let listener: Listener | null = null;
/** Late answers to an earlier card or question are nobody's. */
let asked = 0;
/** What "cancel" does to the sheet or the card that is open. */
let putAway: (() => void) | null = null;
let recent: Array<{ type: string; lat: number; lng: number; ts: number }> = [];
let removeMarker = () => {};

const toast = (text: string) => kt2().hudShowToast?.(text);

function stopListening(): void {
  listener?.stop();
  listener = null;
}

/** The driver is done with it. */
function finish(): void {
  asked += 1;
  putAway = null;
  stopListening();
  kt2().eyeWaveform?.setStatus('listening');
}

/** "He's not breathing" names no hazard. */
function mayNeedHelp(words: string): boolean {
  const { help } = readSentence(words);
  return help === 'called' || (help !== null && classifyHazardText(words) === 'hazard');
}

/** Whoever calls the Eye for something else, or may need help, is done with the report. */
function isForEye(words: string): boolean {
  if (!mayNeedHelp(words) && (!callsEye(words) || isNothing(words) || hazardAnswer(words))) return false;
  finish();
  hideHazardSheet();
  kt2().eyeCommand?.(words);
  return true;
}

/** Takes one answer; an empty one when nothing was heard. False when the phone can't hear. */
function hearOnce(onAnswer: (words: string) => void, isAnswer: (words: string) => boolean = () => true): boolean {
  if (!canListen() || kt2().trafficStopIsActive?.()) return false;
  stopListening();
  let giveUp: ReturnType<typeof setTimeout> | undefined;
  const answer = (words: string) => {
    clearTimeout(giveUp);
    stopListening();
    onAnswer(words);
  };
  try {
    const onWords = (words: string) => {
      if (words && !isForEye(words) && isAnswer(words)) answer(words);
    };
    const onDrowned = (words: string) => whoSpoke(words, saidLately) === 'driver' && onWords(words);
    listener = listen({ onWords, onDrowned, onEnd: () => answer('') });
    giveUp = setTimeout(() => answer(''), LISTEN_FOR_MS);
    return true;
  } catch (error) {
    console.warn('[Hazard] speech listen failed', error);
    return false;
  }
}

/** Whoever has named it already is only asked whether it is so. */
async function open(named?: string): Promise<void> {
  seen = see();
  const question = (asked += 1);
  stopListening();
  hideConfirmCard();
  showHazardSheet(
    (type) => void submit(type),
    finish,
  );
  kt2().eyeWaveform?.setStatus('hazard');
  putAway = () => {
    finish();
    hideHazardSheet();
    toast('Hazard report cancelled');
  };
  const line = QUESTIONS[Math.floor(Math.random() * QUESTIONS.length)]!;
  // Behind a turn's own line and the Eye's, unless it is answered by then.
  if (!named) window.ktSpeakOnce?.(line, { anew: () => (question === asked ? line : '') });
  setTimeout(() => {
    if (question !== asked) return;
    const hears = hearOnce((words) => {
      if (question !== asked) return;
      const answer = named && hazardAnswer(words);
      if (isNothing(words) || answer === 'dismiss') putAway?.();
      else if (answer) void confirm(named, '')(true);
      else if (words) void submitFromVoice(classifyHazardText(`${words} ${named ?? ''}`), words);
      else {
        showNotListening();
        toast('Tap a report type or try again.');
      }
    });
    if (hears) return;
    showNotListening();
    toast('Voice unavailable — tap a report type.');
  }, LISTEN_AFTER_QUESTION_MS);
}

/** Shows the driver what would be sent, and sends it after a yes, by tap or by voice. */
function confirm(type: string, transcript: string): ReturnType<typeof ask> {
  stopListening();
  hideHazardSheet();
  const answer = ask({ ...(seen ?? see()), type, transcript, clientId: newReportId() });
  seen = null;
  const card = asked;
  setTimeout(() => void answer(false), ASK_FOR_MS);
  setTimeout(() => {
    if (card !== asked) return;
    const isAnswer = answersTo({});
    hearOnce(
      (words) => words && void answer(hazardAnswer(words) === 'confirm'),
      (words) => isAnswer(words, Date.now()) || namesReport(words),
    );
  }, LISTEN_AFTER_CARD_MS);
  return answer;
}

/** Shows the card and gives what answers it. While nobody knows where it was, the card comes back with everything on it. */
function ask(report: HazardReport): (isConfirmed: boolean) => Promise<void> {
  const card = (asked += 1);
  void placeMarker(report.type, report.place());
  // On the phone before the driver has answered: who says yes may end the page at once.
  if (report.picture) holdPictures(report.clientId, { picture: report.picture });
  const answer = async (isConfirmed: boolean) => {
    if (card !== asked) return;
    finish();
    hideConfirmCard();
    if (isConfirmed) {
      const isDone = await send(report);
      kt2().intersectionFlagIncident?.();
      if (!isDone) {
        do {
          await pause(COME_BACK_AFTER_MS);
        } while (isBusy());
        ask(report);
        return;
      }
    } else {
      releasePictures(report.clientId);
      toast('Hazard report cancelled');
    }
    removeMarker();
  };
  putAway = () => void answer(false);
  // What the sheet told would lie over the card's buttons.
  toast('');
  showConfirmCard(report.type, report.picture, (isConfirmed) => void answer(isConfirmed));
  return answer;
}

/** The driver may be reporting something else by now, or talking to the police. */
const isBusy = () => document.querySelector('[data-hazard-panel], #kt-hz-confirm') !== null || kt2().trafficStopIsActive?.();

const submitFromVoice = async (type: string, transcript = '') => void confirm(type, transcript);
const submit = async (type: string) => void confirm(type, '');

async function placeMarker(type: string, { lat, lng }: ReportPlace): Promise<void> {
  removeMarker();
  const map = shellMap(['KT_V2_MAP']);
  if (!map || !lat || !lng) return;
  const element = Object.assign(document.createElement('div'), { className: 'kt-hazard-pending', textContent: hazardGetEntry(type).emoji });
  let isWanted = true;
  removeMarker = () => void (isWanted = false);
  try {
    const { Marker } = await loadMapLibrary();
    if (!isWanted) return;
    const marker = new Marker({ element }).setLngLat([lng, lat]).addTo(map);
    removeMarker = () => marker.remove();
  } catch (error) {
    console.warn('[Hazard] Marker placement failed:', error);
  }
}

/** False when the driver may have more luck in a moment. Without a connection it goes out by itself later. */
async function send({ type, place, picture, transcript, clientId: id }: HazardReport): Promise<boolean> {
  const { lat, lng, heading, speedMph } = place();
  const ts = Date.now();
  recent = recent.filter((report) => ts - report.ts < DEDUP_TTL_MS);
  const isNear = (report: (typeof recent)[number]) =>
    report.type === type && lat && lng && distanceBetween(report.lat, report.lng, lat, lng) < DEDUP_RADIUS_M;
  if (recent.some(isNear)) {
    releasePictures(id);
    toast('Similar report already submitted nearby');
    return true;
  }
  if (!picture) {
    toast('Hazard report needs a photo — please try again.');
    return true;
  }
  if (!lat || !lng) {
    toast("Korvel can't tell where you are. Try again with a better signal.");
    return false;
  }
  const report = { type, lat, lng, ts };
  recent.push(report);
  const texts = { note: transcript, transcript, speech: transcript };
  const body = { type, hazardType: type, source: 'user', lat, lng, heading, speedMph, evidence: picture, deviceId: getDeviceId(), ...texts };
  const words = { taken: `✓ ${type.replaceAll('_', ' ')} reported`, failed: 'Hazard report failed' };
  noteReport({ id, path: 'community-hazards', body, words, lastsMs: lastsMs(type) });
  try {
    const answer = await sendWaiting('report', id);
    if (!answer) return true;
    const { isRefused, reply } = answer;
    if (reply.error === KNOWN_HAZARD) toast('Similar report already active nearby');
    else if (isRefused) {
      // The driver may report it anew.
      recent = recent.filter((other) => other !== report);
      toast(`Hazard report failed — ${reply.detail || reply.error || 'server error'}`);
    } else {
      provide({ lastHazardScreenshot: picture, lastHazardScreenshotAt: Date.now(), lastHazardType: type });
      toast(words.taken);
    }
  } catch (error) {
    console.warn('[Hazard] Submit failed:', error);
    toast(sentLater('Your report will be sent later.'));
  }
  return true;
}

/** The driver reports a hazard by voice, with one picture as evidence. */
export function installHazardReport(): void {
  const shared = kt2();
  shared._hazardControllerLoaded = true;
  shared.hazardOpen = open;
  shared.hazardSubmitFromVoice = submitFromVoice;
  shared.hazardPutAway = () => {
    const isOpen = putAway !== null;
    putAway?.();
    return isOpen;
  };
  // Other scripts may have set them meanwhile.
  window.addEventListener('load', () =>
    setTimeout(() => provide({ hazardOpen: open, hazardSubmit: submit, hazardShowSheet: open }), INSTALL_AGAIN_MS),
  );
  console.log('[Hazard] Flow controller loaded — screenshot on open, confirm before submit');
}
