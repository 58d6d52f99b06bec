import { prepareToRead } from '../../lib/speech/sentence.ts';
import { isSpeaking } from './speech.ts';

interface RecognitionResult {
  isFinal: boolean;
  [alternative: number]: { transcript: string } | undefined;
}

interface RecognitionEvent extends Event {
  resultIndex: number;
  results: ArrayLike<RecognitionResult>;
}

interface Recognition extends EventTarget {
  lang: string;
  continuous: boolean;
  interimResults: boolean;
  maxAlternatives: number;
  start(): void;
  stop(): void;
}

type Recogniser = new () => Recognition;

declare global {
  interface Window {
    SpeechRecognition?: Recogniser;
    webkitSpeechRecognition?: Recogniser;
  }
}

const ECHO_MS = 700;
const WATCH_MS = 150;

export const canListen = () => Boolean(window.SpeechRecognition ?? window.webkitSpeechRecognition);

/** Between what the page has to do, while the driver draws breath. */
export const prepareToHear = (): void => void setTimeout(() => prepareToRead() && prepareToHear());

interface Listening {
  /** Only waits for its name, and leaves the recogniser to whoever asks for it. */
  isPassive?: boolean;
  interim?: boolean;
  /** New words, and those that may still change and come again. Both are empty when somebody begins to speak. */
  onWords: (words: string, unsure: string) => void;
  /** What was heard while the page spoke, be it the page itself. */
  onDrowned?: (words: string) => void;
  /** The engine stopped by itself, or failed. */
  onEnd: (error?: string) => void;
}

export interface Listener {
  /** Whatever comes after this is ignored. */
  stop(): void;
  /** Lets the engine make up its mind about what it has heard so far; then it ends. */
  conclude(): void;
}

const joined = (results: RecognitionResult[]) =>
  results.map((result) => (result[0]?.transcript ?? '').replaceAll('’', "'").trim()).join(' ').trim();

/** A web view has one recogniser, and whoever asks for it takes it from the others. */
let users = 0;
export const isListening = () => users > 0;
let timesListened = 0;
/** Grows with each that listens to the driver, so that others see whether somebody has meanwhile. */
export const listenings = () => timesListened;

/**
 * Listens until stopped. The phone hears its own loudspeaker, so what it makes out while the page speaks, and shortly
 * after, is nobody's answer. Throws when the engine can't start.
 */
export function listen({ isPassive = false, interim = false, onWords, onDrowned, onEnd }: Listening): Listener {
  const recognition = new (window.SpeechRecognition ?? window.webkitSpeechRecognition)!();
  Object.assign(recognition, { lang: 'en-US', continuous: true, interimResults: interim, maxAlternatives: 1 });
  let quietSince = isSpeaking() ? Number.POSITIVE_INFINITY : 0;
  let isStopped = false;
  if (!isPassive) {
    users += 1;
    timesListened += 1;
  }

  const watch = setInterval(() => {
    if (isSpeaking()) quietSince = Number.POSITIVE_INFINITY;
    else if (quietSince === Number.POSITIVE_INFINITY) quietSince = Date.now();
  }, WATCH_MS);
  const end = (error?: string) => {
    if (isStopped) return;
    stop();
    onEnd(error);
  };
  const stop = () => {
    if (!isStopped && !isPassive) users -= 1;
    isStopped = true;
    clearInterval(watch);
    recognition.stop();
  };

  const isDeaf = () => isStopped || isSpeaking() || (quietSince > 0 && Date.now() - quietSince < ECHO_MS);
  recognition.addEventListener('speechstart', () => !isDeaf() && onWords('', ''));
  recognition.addEventListener('result', (event) => {
    if (isStopped) return;
    const { results, resultIndex } = event as RecognitionEvent;
    const news = Array.from(results).slice(resultIndex);
    const words = joined(news.filter(({ isFinal }) => isFinal));
    if (isDeaf()) onDrowned?.(words);
    else onWords(words, joined(news.filter(({ isFinal }) => !isFinal)));
  });
  recognition.addEventListener('end', () => end());
  recognition.addEventListener('error', (event) => end((event as Event & { error?: string }).error ?? 'unknown'));
  try {
    recognition.start();
  } catch (error) {
    stop();
    throw error;
  }
  return { stop, conclude: () => recognition.stop() };
}
