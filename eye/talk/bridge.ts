import { kt2 } from '../../browser/kt2.ts';
import { sosOut } from '../../browser/records/open-sos.ts';
import { answerQuestion, dropQuestion } from '../question.ts';
import { asOneRequest, joinRequest } from '../request.ts';
import { isCalledOff, isFalseAlarm } from '../../lib/speech/answers.ts';
import { corrected } from '../../lib/speech/correction.ts';
import { dictated } from '../../lib/speech/dictation.ts';
import { callsOffSos, mayCallOffSos, wantsElse } from '../../lib/speech/sos-called-off.ts';
import { withoutWakeWords } from '../../lib/speech/wake-words.ts';
import { isSosFailed, isSosStarting } from '../shown.ts';
import { giveUpWay, hasJustSetOut } from './navigate-to.ts';
import { readRequest } from './read-request.ts';
import { cancelSos } from './spoken-sos.ts';

const CORE_FIRST =
  /\b(?:what can you do|capabilities|eye status|where are we|where am i(?! (?:supposed|turning))|current location|what road(?! (?:do|should|comes))|what do you see|scan ahead|scan the road|remember this|throw that away|forget this|save to memory)\b/;

/** "Never mind, I need gas", but "never mind the traffic" */
const BEGINS_ANEW =
  /^\W*(?:(?:no|oh|actually|wait|ok|okay)\W+)*(?:never ?mind|(?:cancel|forget) (?:that|it))\b\W+(?!(?:the|that|him|her|them|about|if|how|please|korvel)\b)(?=\w)/i;

/** Messages that are being read, or a way that has just begun, are nearer than an SOS that is still tried. */
const isElseMeant = () => Boolean(window.KTEye?.isReading?.() || (hasJustSetOut() && kt2().routeGet?.()?.active));

/** Decides who answers a request: the capability core, the command router that was there before, or both. */
export function installCommandBridge(): void {
  const shared = kt2();
  if (shared['eyeCommandCapabilityBridgeV52']) {
    console.log('[Korvel Eye V52] already loaded');
    return;
  }
  const router = typeof shared.eyeCommand === 'function' ? shared.eyeCommand.bind(shared) : null;

  const attempt = (step: () => boolean) => {
    try {
      return step();
    } catch (error) {
      console.warn('[Korvel Eye V52]', error);
      return false;
    }
  };
  const askCore = (text: string, source: string) =>
    attempt(() => {
      if (!shared.eyeDo) return false;
      shared.eyeDo(text, { source }).catch((error: unknown) => console.warn('[Korvel Eye V52]', error));
      return true;
    });

  const eyeCommand = (said: unknown): boolean => {
    let text = corrected(String(said ?? '').trim());
    if (!text) return false;
    const out = sosOut();
    const takeBack = () => {
      joinRequest('router').answer(cancelSos(), { isVital: true });
      return true;
    };
    const isJustRegretted = () => isFalseAlarm(text) && !wantsElse(text);
    if (out === 'sending' && isJustRegretted()) return takeBack();
    if (isSosStarting() ? isFalseAlarm(text) : (out || isSosFailed()) && callsOffSos(text)) {
      takeBack();
      if (!wantsElse(text)) return true;
    }
    // While an SOS is about to be sent, no word is about anything else.
    if (!isSosStarting() && ((isCalledOff(text) && shared.hazardPutAway?.()) || answerQuestion(text))) return true;
    if (isCalledOff(text) && giveUpWay()) {
      joinRequest('router').answer("Okay, I won't start that route.");
      return true;
    }
    // Whatever else was open is what they meant.
    if (!isElseMeant() && ((out === 'trying' && mayCallOffSos(text)) || (isSosFailed() && isJustRegretted()))) return takeBack();
    if (BEGINS_ANEW.test(text)) {
      dropQuestion();
      giveUpWay();
      text = text.replace(BEGINS_ANEW, '');
    }
    // An empty text that is over: they don't want it to be sent.
    if (window.KTEye?.hasJustSent?.() && dictated('', text).isOver) {
      joinRequest('router').answer('Your message has already been sent.');
      return true;
    }
    const { route, help } = readRequest(text);
    return asOneRequest(
      () =>
        (CORE_FIRST.test(withoutWakeWords(text)) &&
          // "A hotel near my current location"
          !route &&
          !help &&
          askCore(text, 'eyeCommand-core-first-v52')) ||
        attempt(() => router?.(text) === true) ||
        askCore(text, 'eyeCommand-fallback-v52'),
    );
  };

  shared.eyeCommand = shared.msgCenterHandleVoice = eyeCommand;
  shared['eyeCommandCapabilityBridgeV52'] = {
    version: 'v52',
    previousInstalled: router !== null,
    coreAvailable: typeof shared.eyeDo === 'function',
  };
}
