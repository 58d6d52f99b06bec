import { listenForAnswer } from './microphone.ts';
import { show } from './shown.ts';
import { speak } from './voice.ts';
import { withoutWakeWords } from './wake-words.ts';

const OPEN_MS = 20_000;
const YES = /^(?:(?:yes|yeah|yep|yup|sure|okay|ok|right|absolutely|of course|go ahead|do it|do that|sounds good|thanks|thank you)\b\s*)+$/;
const NO = /^(?:(?:no|nope|nah|not now|not really|never mind|nevermind|forget it|maybe later|skip|dismiss|cancel|don't|do not|thanks|thank you|it's fine)\b\s*)+$/;

interface Answers {
  yes: () => void;
  no?: () => void;
}

let open: (Answers & { until: number }) | null = null;

/** Asks something that one word answers. The Eye listens by itself then; a later yes or no counts too, for some seconds. */
export function askDriver(question: string, answers: Answers, say = speak): void {
  const asked = { ...answers, until: Date.now() + OPEN_MS };
  open = asked;
  show(question, OPEN_MS);
  say(question, () => {
    if (open !== asked) return;
    asked.until = Date.now() + OPEN_MS;
    listenForAnswer();
  });
}

export const isQuestionOpen = () => open !== null && Date.now() < open.until;
/** Somebody has answered it in another way. */
export const forgetQuestion = () => void (open = null);

/** Takes a plain yes or no to the last question; false for anything else. */
export function answerQuestion(said: string): boolean {
  if (!open || !isQuestionOpen()) return false;
  const words = withoutWakeWords(said).replaceAll('’', "'").replace(/[^\w\s']/g, '').trim();
  const isNo = NO.test(words);
  if (!isNo && !YES.test(words)) return false;
  const { yes, no } = open;
  open = null;
  if (isNo) no?.();
  else yes();
  return true;
}
