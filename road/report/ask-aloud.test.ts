/*
 * Runs listenOpen against a fake speech engine and a fake clock. Tests feed words in doubt or
 * settled, let the silence or the time limit pass, and compare what reached the answer callback
 * and, after it, the take callback.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listenOpen } from './ask-aloud.ts';

type Words = [text: string, isFinal: boolean];

let engine: Engine;

/** Settles on its last words only when it is stopped, as many do. */
class Engine extends EventTarget {
  lastWords = '';
  start(): void {}
  hear(...words: Words[]): void {
    // Shaped like the browser's results: a list of alternatives that also carries isFinal.
    const results = words.map(([transcript, isFinal]) => Object.assign([{ transcript }], { isFinal }));
    this.dispatchEvent(Object.assign(new Event('result'), { resultIndex: 0, results }));
  }
  stop(): void {
    if (this.lastWords) this.hear([this.lastWords, true]);
    this.dispatchEvent(new Event('end'));
  }
}

beforeEach(() => {
  vi.useFakeTimers();
  engine = new Engine();
  // A plain function, since an arrow can't be called with new. The object it returns replaces the
  // new instance, so the code under test listens to the very engine that the test drives.
  vi.stubGlobal('window', { SpeechRecognition: vi.fn(function () { return engine; }), ktSpeakOnce() {}, ktBubble() {} });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[what: string, heard: Words[][], lastWords: string, answer: string]>([
  ['silence', [], '', ''],
  ['an end phrase among words in doubt', [[['a ladder', false], [' in the lane that’s it', false]]], '', 'a ladder in the lane'],
  ['words in doubt until the engine is stopped', [[['there is a moo', false]]], 'there is a moose', 'there is a moose'],
  ['words in doubt that the engine drops', [[['a tree', true]], [['hm', false]]], '', 'a tree'],
  ['an engine that repeats itself', [[['a', true]], [['a tree', true]], [['a tree fell', true]]], '', 'a tree fell'],
])('%s', (_, heard, lastWords, answer) => {
  const answers: string[] = [];
  listenOpen('What did you see?', (words) => void answers.push(words));
  // Listening starts 850 ms after the question; words fed before that would reach nobody.
  vi.advanceTimersByTime(900);
  engine.lastWords = lastWords;
  for (const words of heard) engine.hear(...words);
  vi.advanceTimersByTime(2400);
  expect(answers).toEqual([answer]);
});

test('who answers late, in pieces or while the engine gives up is still heard, until silence after enough or for 14 seconds', () => {
  const taken: string[] = [];
  let isOpen = true;
  const afterwards = { take: (words: string) => void taken.push(words), isEnough: () => /deer/.test(taken.at(-1) ?? ''), isOpen: () => isOpen };
  const ask = () => {
    // Emptied in place, because isEnough and take above hold on to this same array.
    taken.length = 0;
    listenOpen('What did you see?', (words) => {
      taken.push(`card: ${words}`);
      return afterwards;
    });
    vi.advanceTimersByTime(900 + 2400);
  };
  ask();
  expect(taken).toEqual(['card: ']);
  engine.dispatchEvent(Object.assign(new Event('error'), { error: 'no-speech' }));
  vi.advanceTimersByTime(3000);
  engine.hear(['well', true]);
  vi.advanceTimersByTime(3000);
  engine.hear(['a deer', false]);
  // The second entry lacks "well", since take gets only what goes beyond the words already
  // settled.
  expect(taken.slice(1)).toEqual(['well', 'a deer']);
  // "a deer" was enough, so this silence ends the listening and "turn it up" is ignored.
  vi.advanceTimersByTime(3500);
  engine.hear(['turn it up', true]);
  expect(taken).toHaveLength(3);

  ask();
  // The limit runs from 850 to 14,850 ms, and this brings the clock to 15,300, so the deer comes
  // too late.
  vi.advanceTimersByTime(12_000);
  engine.hear(['a deer', true]);
  expect(taken).toHaveLength(1);

  ask();
  isOpen = false;
  // One round of the 200 ms watch is enough to notice that the card has closed.
  vi.advanceTimersByTime(200);
  engine.hear(['a deer', true]);
  expect(taken).toHaveLength(1);
});
