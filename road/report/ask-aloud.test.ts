import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listenOpen } from './ask-aloud.ts';

type Words = [text: string, isFinal: boolean];

let engine: Engine;

/** Settles on its last words only when it is stopped, as many do. */
class Engine extends EventTarget {
  lastWords = '';
  start(): void {}
  hear(...words: Words[]): void {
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
  listenOpen('What did you see?', (words) => answers.push(words));
  vi.advanceTimersByTime(900);
  engine.lastWords = lastWords;
  for (const words of heard) engine.hear(...words);
  vi.advanceTimersByTime(2400);
  expect(answers).toEqual([answer]);
});
