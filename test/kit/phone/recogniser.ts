/*
 * Gives the page a speech recogniser whose words and errors come from the test, through `say` and
 * `mishear`. Both go to the one recogniser that holds `microphone`, and throw when there is none.
 * From its start a silence timer runs, which ends the listening with 'no-speech' unless words come
 * first.
 */
import { after, forget } from './clock.ts';
import { Source } from './events.ts';
import type { PhoneState } from './state.ts';

const SILENCE_MS = 8000;

type Result = Array<{ transcript: string; confidence: number }> & { isFinal: boolean };

let state: PhoneState;
/** A web view has one, for whoever asked last. */
const microphone: { listener: Recogniser | null } = { listener: null };

/** Hears what the test says: one final result for each start, unless the page asked for more. */
class Recogniser extends Source {
  lang = '';
  continuous = false;
  interimResults = false;
  maxAlternatives = 1;
  private results: Result[] = [];
  private silence = 0;

  start(): void {
    if (microphone.listener === this) throw new DOMException('recognition has already started', 'InvalidStateError');
    // The earlier listener is told of the error 'aborted' and gives up the microphone; its 'end'
    // follows 1 ms later.
    microphone.listener?.abort();
    microphone.listener = this;
    this.results = [];
    this.waitForWords();
    after(1, () => {
      if (microphone.listener !== this) return;
      if (state.refused.includes('microphone')) this.fail('not-allowed');
      else this.tell('start');
    });
  }

  stop(): void {
    if (microphone.listener !== this) return;
    microphone.listener = null;
    forget(this.silence);
    after(1, () => this.tell('end'));
  }

  abort(): void {
    this.fail('aborted');
  }

  fail(error: string): void {
    // Only the holder can fail, so aborting a recogniser that has already stopped does nothing.
    if (microphone.listener !== this) return;
    this.tell('error', { error, message: '' });
    this.stop();
  }

  hear(transcript: string): void {
    // Interim and final result share one index, so the final one replaces the interim. In
    // continuous mode the first words get index 0 and the next ones index 1.
    const resultIndex = this.results.length;
    const give = (isFinal: boolean) => {
      this.results[resultIndex] = Object.assign([{ transcript, confidence: 0.92 }], { isFinal });
      this.tell('result', { resultIndex, results: [...this.results] });
    };
    if (this.interimResults) give(false);
    give(true);
    if (this.continuous) this.waitForWords();
    else this.stop();
  }

  private waitForWords(): void {
    forget(this.silence);
    this.silence = after(SILENCE_MS, () => this.fail('no-speech'));
  }
}

export function installRecogniser(phone: PhoneState): void {
  state = phone;
  Object.assign(window, { SpeechRecognition: Recogniser, webkitSpeechRecognition: Recogniser });
}

function listener(): Recogniser {
  if (!microphone.listener) throw new Error('The page is not listening.');
  return microphone.listener;
}

export const say = (words: string) => listener().hear(words);
/** Ends the recognition as an engine does when it hears nothing or loses its network. */
export const mishear = (error: string) => listener().fail(error);
