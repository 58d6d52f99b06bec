import { expect, test } from 'vitest';
import { answersTo } from './overheard.ts';

const SECOND = 1000;

test.each<[name: string, said: string[], isAnswer: boolean]>([
  ['a driver who answers at once may put it as they like', ['go ahead'], true],
  ['while others talk a plain yes counts', ['it rained all day', 'yes please'], true],
  ['and so does one that names what is offered', ['it rained all day', 'sure, take me there'], true],
  ['what is agreed to among others does not', ['it rained all day', 'of course'], false],
  ['nor a thank you', ['here are your glasses', 'thank you'], false],
  ['whoever was asked something answers that', ['do you want some gum', 'yes please'], false],
  ['or was asked for something', ['can you pass me the water', 'sure'], false],
  ['a question that no yes answers leaves it to the Eye', ['what road is this', 'yes'], true],
  ['and so does a remark', ['nice weather today', 'yes'], true],
  ['one yes answers one question', ['do you want some gum', 'yes', 'yes'], true],
])('%s', (_name, said, isAnswer) => {
  const hears = answersTo({});
  expect(said.map((words, i) => hears(words, i * 2 * SECOND)).at(-1)).toBe(isAnswer);
});

test('who may need help is heard whatever was said before', () => {
  const hears = answersTo({ isVital: true });
  expect([hears('I had better stop', 0), hears('I think so', SECOND)]).toEqual([false, true]);
});

test('a question of others is over after some seconds, and what is final takes a plain yes', () => {
  const hears = answersTo({ isFinal: true });
  expect([hears('go ahead', 0), hears('are you cold', SECOND), hears('yes', 9 * SECOND)]).toEqual([false, false, true]);
});
