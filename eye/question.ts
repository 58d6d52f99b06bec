import { app } from './app.ts';
import { endAnswer, listenForAnswer } from './microphone.ts';
import { show } from './shown.ts';
import { speak } from './voice.ts';
import { withoutWakeWords } from '../lib/speech/wake-words.ts';

const OPEN_MS = 20_000;
const DEED = String.raw`(?:do|save|report|find|check|start|take me|get me)(?: (?:it|that|one|so|there))?`;
/** Stops what is about to happen; a thank you doesn't. */
const CALL_OFF = String.raw`no|nope|nah|never mind|nevermind|forget it|(?:cancel|stop)(?: (?:it|that))?|(?:don't|do not)(?: ${DEED})?`;
/** One or more of the phrases, and nothing else. */
const only = (phrases: string) => new RegExp(String.raw`^(?:(?:${phrases})\b\s*)+$`);
const YES = only(
  `yes|yeah|yep|yup|sure|okay|ok|right|correct|exactly|definitely|absolutely|of course|go ahead|go for it|why not|let's|sounds good|(?:that )?would be (?:great|good|nice)|i (?:do|am|would)|thanks|thank you|${DEED}`,
);
const NO = only(
  `${CALL_OFF}|not now|not right now|not really|no need|maybe later|skip(?: (?:it|that))?|dismiss|wrong|thanks|thank you|it's fine|(?:that's|it's|i'm|i am|we're|we are) (?:fine|good|okay|ok|alright|not (?!(?:fine|okay|ok|alright|well|safe|feeling)\\b).*)`,
);

interface Answers {
  yes: () => void;
  no?: () => void;
}

let open: (Answers & { until: number }) | null = null;

/**
 * Asks something that one word answers. The Eye listens by itself then; a later yes or no counts too, for some seconds.
 * Gives what takes the question back, for when it was answered in another way.
 */
export function askDriver(question: string, answers: Answers, say = speak): () => void {
  // A question that another line pushed aside was never heard, and nobody's yes means it.
  const asked = { ...answers, until: app()._eyeMuted ? Date.now() + OPEN_MS : 0 };
  const isOpen = () => open === asked;
  const keepOpen = () => void (asked.until = Date.now() + OPEN_MS);
  open = asked;
  show(question, OPEN_MS);
  say(question, {
    onBegin: keepOpen,
    onSaid() {
      if (!isOpen()) return;
      keepOpen();
      listenForAnswer(isOpen);
    },
  });
  return () => {
    if (!isOpen()) return;
    open = null;
    endAnswer();
  };
}

const plain = (said: string) => withoutWakeWords(said).replaceAll('’', "'").replace(/[^\w\s']/g, '').trim();
const CALLED_OFF = only(CALL_OFF);
export const isCalledOff = (said: string): boolean => CALLED_OFF.test(plain(said));

/** Takes a plain yes or no to the last question; false for anything else. */
export function answerQuestion(said: string): boolean {
  if (!open || Date.now() > open.until) return false;
  const isNo = NO.test(plain(said));
  if (!isNo && !YES.test(plain(said))) return false;
  const { yes, no } = open;
  open = null;
  if (isNo) no?.();
  else yes();
  return true;
}
