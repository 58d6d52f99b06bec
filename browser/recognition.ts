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

interface Listening {
  interim?: boolean;
  /** New words; interim ones come again until they are final. */
  onWords: (words: string, isFinal: boolean) => void;
  /** The engine stopped by itself, or failed. */
  onEnd: () => void;
}

/**
 * Listens until stopped. The phone hears its own loudspeaker, so what it makes out while the page speaks, and shortly
 * after, is nobody's answer. Throws when the engine can't start.
 */
export function listen({ interim = false, onWords, onEnd }: Listening): () => void {
  const recognition = new (window.SpeechRecognition ?? window.webkitSpeechRecognition)!();
  Object.assign(recognition, { lang: 'en-US', continuous: true, interimResults: interim, maxAlternatives: 1 });
  let quietSince = isSpeaking() ? Number.POSITIVE_INFINITY : 0;
  let isStopped = false;

  const watch = setInterval(() => {
    if (isSpeaking()) quietSince = Number.POSITIVE_INFINITY;
    else if (quietSince === Number.POSITIVE_INFINITY) quietSince = Date.now();
  }, WATCH_MS);
  const end = () => {
    if (isStopped) return;
    stop();
    onEnd();
  };
  const stop = () => {
    isStopped = true;
    clearInterval(watch);
    recognition.stop();
  };

  recognition.addEventListener('result', (event) => {
    const isEcho = isSpeaking() || (quietSince > 0 && Date.now() - quietSince < ECHO_MS);
    if (isStopped || isEcho) return;
    const { results, resultIndex } = event as RecognitionEvent;
    for (const result of Array.from(results).slice(resultIndex)) onWords(result[0]?.transcript ?? '', result.isFinal);
  });
  recognition.addEventListener('end', end);
  recognition.addEventListener('error', end);
  try {
    recognition.start();
  } catch (error) {
    stop();
    throw error;
  }
  return stop;
}
