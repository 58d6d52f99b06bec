import { app } from './app.ts';
import { endAnswer, listenForAnswer } from './microphone.ts';
import { show } from './shown.ts';
import { speak } from './voice.ts';
import { readAnswer } from '../lib/speech/answers.ts';

const OPEN_MS = 20_000;

interface Answers {
  yes: () => void;
  no?: () => void;
  /** What a yes does can't be taken back. */
  isFinal?: boolean;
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
      listenForAnswer(isOpen, answers.isFinal);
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
  const answer = readAnswer(said);
  if (!answer) return false;
  const { yes, no } = open;
  open = null;
  if (answer === 'no') no?.();
  else yes();
  return true;
}
