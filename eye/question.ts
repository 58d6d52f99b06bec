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
  `no|nope|nah|not now|not right now|not really|no need|never mind|nevermind|forget it|maybe later|skip|dismiss|cancel|stop|wrong|thanks|thank you|it's fine|(?:that's|it's|i'm|i am|we're|we are) (?:fine|good|okay|ok|alright|not .*)|(?:don't|do not)(?: ${DEED})?`,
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

/** Takes a plain yes or no to the last question; false for anything else. */
export function answerQuestion(said: string): boolean {
  if (!open || Date.now() > open.until) return false;
  const words = withoutWakeWords(said).replaceAll('’', "'").replace(/[^\w\s']/g, '').trim();
  const isNo = NO.test(words);
  if (!isNo && !YES.test(words)) return false;
  const { yes, no } = open;
  open = null;
  if (isNo) no?.();
  else yes();
  return true;
}
