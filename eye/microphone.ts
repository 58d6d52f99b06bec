import { byId } from '../browser/dom.ts';
import { kt2 } from '../browser/kt2.ts';
import { heardAs } from '../browser/voice/hearing.ts';
import { canListen, listen, type Listener, prepareToHear } from '../browser/voice/recognition.ts';
import { holdLines, saidLately } from '../browser/voice/speech.ts';
import { isFalseAlarm } from '../lib/speech/answers.ts';
import { afterEcho, besides, LISTENS, whoSpoke } from '../lib/speech/echo.ts';
import type { answersTo } from '../lib/speech/overheard.ts';
import { continued, isUnfinished } from '../lib/speech/unfinished.ts';
import { namesEye, withoutWakeWords } from '../lib/speech/wake-words.ts';
import { isSosStarting, show, unshow } from './shown.ts';
import { askInWriting } from './typed-question.ts';
import { hush, showOnTile, speak } from './voice.ts';

const NO_ENGINE_MS = 3000;
const HEARD_MS = 8000;
/** In a loud car some engines never find an end, and other lines wait for it. */
const LONGEST_REQUEST_MS = 15_000;
const LAST_WORDS_MS = 1500;
/** A question may close by itself. */
const WATCH_MS = 500;
const PAUSE_MS = 4000;
const LISTENING = 'Listening…';
const AGAIN = 'Say that again, please.';

/** A recording that runs is what these are about. */
const STOP_RECORDING =
  /^\W*(?:stop(?: now| it)?|(?:stop|end|finish|done)(?: the)? recording|(?:no\W+)*(?:cancel|delete)(?: (?:it|that|this|(?:the )?recording))?)\W*$/;

type IsAnswer = ReturnType<typeof answersTo>;

/** The phone has no ear, or the driver has kept it from us. */
let isDeaf = false;
export const isHeard = (): boolean => !isDeaf;

let session: { isWanted: boolean; end: () => void } | null = null;

/** The driver's tap: the Eye listens, or no longer does. */
export function ktListen(): void {
  if (!session) {
    window.KTEye?.giveWay?.();
    listenTo(true);
  } else if (session.isWanted) stopListening();
  // The Eye had begun by itself, and the driver only makes sure.
  else session.isWanted = true;
}

/** After a question of its own the Eye listens without a tap or its name while that is open, and makes nothing of silence. */
export function listenForAnswer(isOpen: () => boolean, isAnswer: IsAnswer): void {
  if (!session && canListen()) listenTo(false, isOpen, isAnswer);
}

/** The driver has answered by a tap, and what is said now is meant for somebody else. */
export function endAnswer(): void {
  if (session && !session.isWanted) stopListening();
}

function stopListening(): void {
  session?.end();
  unshow(LISTENING);
}

function listenTo(isWanted: boolean, isOpen = () => true, isAnswer: IsAnswer = () => false): void {
  if (!canListen()) {
    isDeaf = true;
    show('Voice not supported', NO_ENGINE_MS);
    askInWriting(takeTyped);
    return;
  }
  hush();
  prepareToHear();
  const letOthersSpeak = holdLines();
  const button = byId('ktMicOrb');
  let listener: Listener | undefined;
  const concluding = setTimeout(() => listener?.conclude(), LONGEST_REQUEST_MS);
  const ending = setTimeout(stopListening, LONGEST_REQUEST_MS + LAST_WORDS_MS);
  let finishing: ReturnType<typeof setTimeout> | undefined;
  const isWaited = () => mine.isWanted || isOpen();
  const watching = setInterval(() => isWaited() || stopListening(), WATCH_MS);
  let begun = '';
  const mine = {
    isWanted,
    end() {
      clearTimeout(concluding);
      clearTimeout(ending);
      clearTimeout(finishing);
      clearInterval(watching);
      session = null;
      letOthersSpeak();
      button?.classList.remove('listening');
      listener?.stop();
      showOnTile('idle');
    },
  };
  // An open microphone also hears the others in the car, and the radio.
  const isMeant = (words: string) =>
    mine.isWanted || namesEye(words) || isAnswer(words, Date.now()) || isUnfinished(words) || Boolean(kt2().isEyeCommand?.(words));
  const takeHeard = (words: string) => heardAs(mine.isWanted || namesEye(words) ? 'called' : 'overheard', () => take(words));
  const takeOver = (words: string) => {
    mine.end();
    takeHeard(words);
  };
  session = mine;
  button?.classList.add('listening');
  if (isWanted) show(LISTENING, 0);
  try {
    listener = listen({
      onWords(all) {
        const words = afterEcho(all, [LISTENS, ...saidLately.filter((line) => line.endsWith(LISTENS))]);
        const heard = continued(begun, words);
        if (!words || !isWaited() || !isMeant(heard)) return;
        // An SOS that counts down waits for nobody's second half.
        if (isUnfinished(heard) && !isSosStarting()) {
          begun = heard;
          clearTimeout(finishing);
          finishing = setTimeout(() => listener?.conclude(), PAUSE_MS);
          return;
        }
        takeOver(heard);
      },
      onDrowned(words) {
        if (isSosStarting()) {
          // No line may keep the driver's "cancel" from being heard, and least of all the one that asks for it.
          const own = besides(afterEcho(words, saidLately), saidLately.filter((line) => !/\bcancel\b/i.test(line)));
          if (isFalseAlarm(own)) takeOver(own);
          return;
        }
        const speaker = whoSpoke(words, saidLately);
        if (speaker === 'page' || !isWaited() || (speaker === 'driver' && !isMeant(words))) return;
        if (speaker === 'driver') return takeOver(continued(begun, words));
        mine.end();
        show(AGAIN);
        speak(AGAIN, { isAside: true, onSaid: () => session ?? ((mine.isWanted || isOpen()) && listenTo(mine.isWanted, isOpen, isAnswer)) });
      },
      onEnd(error) {
        mine.end();
        isDeaf = error === 'not-allowed' || error === 'service-not-allowed' || error === 'audio-capture';
        if (begun) takeHeard(begun);
        else if (mine.isWanted) explain(error);
      },
    });
    showOnTile('listening');
  } catch (error) {
    console.warn('[Korvel] recognition failed to start', error);
    mine.end();
    explain('failed');
  }
}

function explain(error = 'no-speech'): void {
  if (error === 'no-speech' || error === 'aborted') unshow(LISTENING);
  else if (error === 'network') show("I can't hear you without a connection.", NO_ENGINE_MS);
  else {
    show('The microphone is not available.', NO_ENGINE_MS);
    askInWriting(takeTyped);
  }
}

function take(words: string): void {
  kt2().lastMicTranscriptV53 = words;
  show(`“${words}”`, HEARD_MS);
  const wish = withoutWakeWords(words);
  if (STOP_RECORDING.test(wish) && isTakenByRecording(wish)) return;
  try {
    if (kt2().eyeCommand?.(words)) return;
  } catch (error) {
    console.warn('[Korvel] command failed', error);
  }
  window.ktAskKorvelEye?.(words);
}

/** Whoever types has tapped before, and nobody else is meant. */
const takeTyped = (words: string): void => heardAs('called', () => take(words));

const isTakenByRecording = (text: string) =>
  !document.dispatchEvent(new CustomEvent('kt:voice-command', { cancelable: true, detail: { text, isFromEye: true } }));

export function installMicrophone(): void {
  Object.assign(window, { ktListen });
  byId('ktMicOrb')?.classList.toggle('kt-deaf', !canListen());
}
