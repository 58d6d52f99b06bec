import { expect, test } from 'vitest';
import { dictated } from './dictation.ts';

test.each<[said: string[], text: string, isOver: boolean]>([
  [['I am almost there'], 'I am almost there', false],
  [['Go ahead without me', "I'll eat here", 'send it'], "Go ahead without me I'll eat here", true],
  [['See you at nine. Send it, please.'], 'See you at nine.', true],
  [["I'll send it tomorrow"], "I'll send it tomorrow", false],
  [['No'], 'No', false],
  [['We are nearly', 'no, never mind'], '', true],
  [["I'll be late. Never mind."], '', true],
])('%j', (said, text, isOver) => {
  expect(said.reduce((so, words) => dictated(so.text, words), { text: '', isOver: false })).toEqual({ text, isOver });
});
