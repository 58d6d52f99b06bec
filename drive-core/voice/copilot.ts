/*
 * Takes what the driver said through a fixed series of checks and stops at the first that deals
 * with it: safety phrase, bare wake phrase, awaited name, the local brain, and last the backend.
 * handleSpeech resolves to true when the words were dealt with and to false when they were empty
 * or no answer came. For the backend, requestFor gathers the state of the drive and tell passes
 * the reply on to bubble, voice and guidance.
 */
import { byId } from '../../browser/dom.ts';
import { askJson } from '../../browser/requests.ts';
import { corrected } from '../../lib/speech/correction.ts';
import { eyeState } from '../eye/eye-state.ts';
import { METRES_PER_MILE } from '../../lib/units.ts';
import { instructionAhead } from '../navigation/nav-tick.ts';
import { wayLeft } from '../navigation/way-left.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';
import { takeAwaitedName } from './pilot-name.ts';
import { enterSafetyMode, isSafetyPhrase } from './safety.ts';
import { attend, greeting, isWake, stripWake } from './wake-phrase.ts';

const ANSWERED_MS = 15_000;

/** The page as the services behind the Eye are told of it. */
export const appState = () => {
  const { arActive, navigating, safetyMode, eyeMuted } = drive;
  return { arActive, navigating, safetyMode, eyeMuted, mode: byId('mode')?.textContent || null };
};

/**
 * Any field may be missing, and a missing flag counts as no: without shouldSpeak the reply stays
 * silent.
 */
interface CopilotReply {
  ok?: boolean;
  copilot?: { reply?: string; shouldShowBubble?: boolean; shouldSpeak?: boolean; navigationAdvice?: { action?: string } | null };
}

/**
 * Seconds become minutes here, so 180 left are sent as 3. Without a route only hasRoute false goes
 * out, and doctor is null until a report has been made.
 */
const requestFor = (transcript: string) => {
  const { route, guidance, gps, vision } = drive;
  const { currentStreet, distanceText } = guidance;
  const { problems = [], actions = [] } = window.KTAppDoctor?.last ?? {};
  const { metres, seconds } = wayLeft();
  return {
    transcript,
    appState: appState(),
    vision: vision.last,
    route: route
      ? {
          hasRoute: true,
          dest: route.dest,
          summary: route.summary,
          remainingMiles: metres / METRES_PER_MILE,
          remainingMinutes: seconds / 60,
          currentStreet: currentStreet ?? null,
          distanceText: distanceText ?? null,
          nextInstruction: instructionAhead(),
        }
      : { hasRoute: false },
    gps,
    doctor: window.KTAppDoctor?.last ? { problems, actions } : null,
  };
};

/** Lets the co-pilot begin with the name that the driver has just told. */
function meet(firstWords: string): Promise<boolean> {
  eyeState.listen();
  document.body.classList.add('eye-armed');
  byId('eyePresence')?.classList.add('speaking');
  // The words start again from the top, so takeAwaitedName must give nothing for them this time,
  // or they would come round here once more.
  return copilot.handleSpeech(firstWords);
}

function tell({ reply: told = '', shouldShowBubble, shouldSpeak, navigationAdvice }: NonNullable<CopilotReply['copilot']>, askedAt: number): void {
  const reply = told.trim();
  // The driver has heard a question instead, and nothing talks into that.
  const isOfferOpen = Number(window.KTPassiveMemory?.lastOfferAt) >= askedAt;
  // An open offer holds back only the voice; the bubble still appears. For a question asked at
  // 1000, an offer at 1500 silences the reply and one at 900 does not.
  if (reply && shouldShowBubble) window.KorvelEye?.bubble(reply);
  if (reply && shouldSpeak && !isOfferOpen && drive.audioEnabled && !drive.eyeMuted) window.KorvelEye?.speak(reply, { isAsked: true });
  // Without advice the action stored earlier stays in guidance.
  if (!navigationAdvice?.action || navigationAdvice.action === 'none') return;
  own('guidance').guidance.copilotAction = navigationAdvice;
  note('COPILOT', 'Navigation advice stored', navigationAdvice);
}

/** Answers what the driver says: on the phone if it can, else with the backend's help. */
export const copilot = {
  async handleSpeech(transcript: string): Promise<boolean> {
    const heard = corrected(transcript.trim());
    if (!heard) return false;
    // Tested before the wake phrase is looked for, so a safety phrase works without it and never
    // waits for the backend.
    if (isSafetyPhrase(heard)) return enterSafetyMode(heard);
    const isWoken = isWake(heard);
    const text = isWoken ? stripWake(heard) : heard;
    if (isWoken) attend({ heard, cleaned: text });
    // Only the wake phrase was said, since empty speech has already returned above.
    if (!text) {
      window.KorvelEye?.bubble(greeting());
      if (drive.audioEnabled && !drive.eyeMuted) window.KorvelEye?.speak(greeting(), { isAsked: true });
      return true;
    }
    const firstWords = takeAwaitedName(text);
    if (firstWords) return meet(firstWords);
    // Taken before the local brain and the request, so that an offer made while the answer is
    // awaited counts as newer.
    const askedAt = Date.now();
    // An error in the local brain ends here too: it is noted and gives false, and the backend is
    // not asked.
    try {
      if (window.KTLocalBrain?.handle(text)) return true;
      note('COPILOT', 'Sending speech to Korvel Eye co-pilot', { text });
      const reply = await askJson<CopilotReply>('/api/korvel-eye/copilot', { body: requestFor(text), timeoutMs: ANSWERED_MS });
      note('COPILOT', 'Co-pilot response', reply);
      if (!reply.ok || !reply.copilot) return false;
      tell(reply.copilot, askedAt);
      return true;
    } catch (error) {
      note('COPILOT', 'Co-pilot failed', { error: String(error) });
      return false;
    }
  },
};

export function installCopilot(): void {
  window.KTCopilot = copilot;
}
