import { kt2 } from '../browser/kt2.ts';
import { type Answers, askDriver, dropQuestion } from './question.ts';
import { show, showBelow, showThinking } from './shown.ts';
import { showOnTile, speak, type Words, wordsNow } from './voice.ts';

const PATIENCE_MS = 8000;
export const NO_REPLY = 'I hear you, but I could not get a response right now.';

type Voice = 'router' | 'core';

interface Request {
  /** Who is heard; the others are only shown. */
  speaker: Voice | 'nobody' | null;
  /** What they said. */
  answer: string;
  /** Something was done, or nothing is wanted: whoever answers now would only disturb. */
  isOver: boolean;
  /** The answer was a question, which wants no other behind it. */
  isAsking: boolean;
  thinking: Set<Voice>;
  hasThought: boolean;
  failure: string;
  hasAskedToWait: boolean;
  afterwards: Array<() => void>;
}

/** One voice's share in a request. Two may answer the same words, and the driver hears one of them. */
export interface Share {
  answer(words: Words, manner?: Pick<Answers, 'isVital'>): void;
  ask(question: string, yes: () => void, manner?: Omit<Answers, 'yes'>): void;
  /** What was asked for is done, or being done. */
  finish(): void;
  /** A reply is on its way. */
  think(): void;
  askToWait(line: string): void;
  fail(line: string): void;
  /** The service can't answer this, which counts only when nobody else can. */
  decline(line: string): void;
  /** Once the driver has their answer, unless that was something done or another question. */
  afterwards(work: () => void): void;
}

let handled: Request | null = null;
/** A failure to answer an earlier one would sound like the answer to this. */
let latest: Request | null = null;

function begin(): Request {
  latest = {
    speaker: null,
    answer: '',
    isOver: false,
    isAsking: false,
    thinking: new Set(),
    hasThought: false,
    failure: '',
    hasAskedToWait: false,
    afterwards: [],
  };
  return latest;
}

/** Whoever joins during the work shares one request. */
export function asOneRequest<T>(work: () => T): T {
  const outer = handled;
  handled ??= begin();
  try {
    return work();
  } finally {
    handled = outer;
  }
}

export function joinRequest(voice: Voice): Share {
  const request = handled ?? begin();
  const isHeard = () => request.speaker === null || request.speaker === voice;

  const settle = (speaker: Request['speaker']) => {
    request.thinking.delete(voice);
    request.speaker = speaker;
    const works = request.afterwards.splice(0);
    if (!request.isOver && !request.isAsking) for (const work of works) work();
  };

  /** Before the answer is said, if it is. */
  const stopThinking = () => void (request.hasThought && request.speaker === null && request === latest && showOnTile('idle'));

  const giveUp = (line: string) => {
    stopThinking();
    if (request === latest) {
      show(line);
      speak(line, { isAside: true });
    }
    settle('nobody');
  };
  /** True when no other reply is to be waited for. */
  const isLastToFail = (line: string) => {
    request.thinking.delete(voice);
    request.failure ||= line;
    return request.speaker === null && request.thinking.size === 0;
  };

  return {
    answer(words, manner) {
      const line = wordsNow(words);
      if (isHeard()) {
        request.answer = line;
        stopThinking();
        show(line);
        speak(words, { ...manner, onBegin: () => words !== line && show(wordsNow(words)) });
        settle(voice);
      } else if (!request.isOver && !request.isAsking && line !== request.answer) showBelow(line);
    },
    ask(question, yes, manner) {
      if (!isHeard()) return;
      request.isAsking = true;
      // They have gone on to this.
      dropQuestion();
      stopThinking();
      askDriver(question, { ...manner, yes });
      settle(voice);
    },
    finish() {
      request.isOver = true;
      stopThinking();
      settle(voice);
    },
    think() {
      if (request.speaker) return;
      if (!request.thinking.size) {
        showThinking();
        showOnTile('processing');
        request.hasThought = true;
        setTimeout(() => {
          if (request.speaker === null) giveUp(request.failure || NO_REPLY);
        }, PATIENCE_MS);
      }
      request.thinking.add(voice);
    },
    askToWait(line) {
      if (request.speaker) return;
      request.hasAskedToWait = true;
      if (!kt2()._eyeMuted) speak(line);
    },
    fail(line) {
      // Whoever was asked to wait hears of it when the patience ends.
      if (isLastToFail(line) && !request.hasAskedToWait) giveUp(request.failure);
    },
    decline(line) {
      if (isLastToFail(line)) giveUp(line);
    },
    afterwards(work) {
      if (request.speaker === null) request.afterwards.push(work);
      else if (!request.isOver && !request.isAsking) work();
    },
  };
}
