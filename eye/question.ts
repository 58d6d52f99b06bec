import { app } from './app.ts';
import { endAnswer, listenForAnswer } from './microphone.ts';
import { show } from './shown.ts';
import { speak } from './voice.ts';
import { withoutWakeWords } from '../lib/speech/wake-words.ts';

const OPEN_MS = 20_000;
const DEED = String.raw`(?:do|save|report|find|check|start|take me|get me)(?: (?:it|that|one|so|there))?`;
/** One or more of the phrases, and nothing else. */
const only = (phrases: string) => new RegExp(String.raw`^(?:(?:${phrases})\b\s*)+$`);
const YES = only(
  `yes|yeah|yep|yup|sure|okay|ok|right|correct|exactly|definitely|absolutely|of course|go ahead|go for it|why not|let's|sounds good|(?:that )?would be (?:great|good|nice)|i (?:do|am|would)|thanks|thank you|${DEED}`,
);
const NO = only(
  `no|nope|nah|not now|not right now|not really|no need|never mind|nevermind|forget it|maybe later|(?:skip|cancel|stop)(?: (?:it|that))?|dismiss|wrong|thanks|thank you|it's fine|(?:that's|it's|i'm|i am|we're|we are) (?:fine|good|okay|ok|alright|not .*)|(?:don't|do not)(?: ${DEED})?`,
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
      listenForAnswer(isOpen, isAnswer);
    },
  });
  return () => {
    if (!isOpen()) return;
    open = null;
    endAnswer();
  };
}

const plain = (said: string) => withoutWakeWords(said).replaceAll('’', "'").replace(/[^\w\s']/g, '').trim();
/** A plain no, in any words. */
export const isRefusal = (said: string): boolean => NO.test(plain(said));

/** Besides a yes or no: "No, find coffee", "the pharmacy instead", and whatever calls the Eye by its name. */
const OTHERWISE = /\bkorvel\b|^(?:no|nope|actually)\W+(?:(?:take|get) me|find|go to|navigate|search|the (?:speed )?limit|it's)\b|\binstead\W*$/i;
const isAnswer = (said: string) => isRefusal(said) || YES.test(plain(said)) || OTHERWISE.test(said);

/** Takes a plain yes or no to the last question; false for anything else. */
export function answerQuestion(said: string): boolean {
  if (!open || Date.now() > open.until) return false;
  const isNo = isRefusal(said);
  if (!isNo && !YES.test(plain(said))) return false;
  const { yes, no } = open;
  open = null;
  if (isNo) no?.();
  else yes();
  return true;
}
