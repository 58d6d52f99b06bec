/*
 * Feeds spoken pieces one by one into a dictated message and compares the text and the end state
 * after the last piece. Each call gets the text that the one before it returned, so a row shows
 * what a pause does to a message. The second test sorts whole sentences into those the phone may
 * have been meant by and those that are plain messages.
 */
import { expect, test } from 'vitest';
import { dictated, isDoubtful } from './dictation.ts';

test.each<[said: string[], text: string, isOver: boolean]>([
  [['I am almost there'], 'I am almost there', false],
  [['Go ahead without me', "I'll eat here", 'send it'], "Go ahead without me I'll eat here", true],
  [['See you at nine. Send it, please.'], 'See you at nine.', true],
  [["I'll send it tomorrow"], "I'll send it tomorrow", false],
  [['No'], 'No', false],
  [['um'], '', false],
  [['Uh, let me think.', 'I am nearly there'], 'I am nearly there', false],
  [['I am nearly there', 'um', 'send it'], 'I am nearly there', true],
  [['Okay'], 'Okay', false],
  [['We are nearly', 'no, never mind'], '', true],
  [["I'll be late. Never mind."], '', true],
  [['We are nearly', "No, wait, don't send that"], '', true],
  [["I'm on my way cancel"], '', true],
  [["I don't want to reply"], '', true],
  [['On my way', 'okay, send'], 'On my way', true],
  [['On my way, you can send it'], 'On my way', true],
  [["I'll print it and send it"], "I'll print it and send it", false],
  [['Sorry, I need to cancel'], 'Sorry, I need to cancel', false],
  [['I will be late', 'okay Korvel, no'], '', true],
  [['I will be late', 'alright Korvel, no'], '', true],
  [['We had to cancel dinner'], 'We had to cancel dinner', false],
])('%j', (said, text, isOver) => {
  // Only the text is handed on, not isOver, so an order to send or drop belongs in a row's last
  // piece: words behind it would be dictated as usual.
  expect(said.reduce((so, words) => dictated(so.text, words), { text: '', isOver: false })).toEqual({ text, isOver });
});

test('what the writer may have said to the phone is no message yet', () => {
  const doubtful = ['We had to cancel dinner', "No, don't", "I'll send it", "I'll be late wait, no", "I'll be late hold on", 'um, nothing', 'pardon?', 'uh I do not know', 'What did you say?', "Forget it, I'll do it later", 'mom where is my shoe under the seat'];
  expect(doubtful.filter((text) => !isDoubtful(text))).toEqual([]);
  expect(["I'll send it tomorrow", "Don't forget the milk", 'No', 'I have no idea', 'I am late, sorry', 'We stop at the store', 'My mom is here', 'I do not know', 'Hello'].filter(isDoubtful)).toEqual([]);
});
