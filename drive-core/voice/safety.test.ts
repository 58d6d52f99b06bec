import { expect, test } from 'vitest';
import { isSafetyPhrase } from './safety.ts';

test.each([
  ['Help me!', true],
  ['Hey, Korvel, please help me now.', true],
  ['pull over, Korvel Eye', true],
  ['I am being followed', true],
  ['Help me, I am being followed.', true],
  ["I'm being followed", true],
  ['Silent safety mode', true],
  ['Can you turn on danger mode?', true],
  ["Don't turn on danger mode", false],
  ['Mom, help me', true],
  ["Help me, I think I'm having a heart attack", false],
  ["Help me, he's choking me, I can't breathe", true],
  ['Oh my God, help me', true],
  ['Someone is following me', true],
  ['Somebody has a knife', true],
  ["Mom, he's hitting me", false],
  ['They are following us to the restaurant', false],
  ["She won't leave me alone", false],
  ['Can you pull over, please?', false],
  ['My wife is not breathing', false],
  ['Where can I pull over?', false],
  ['Could you pull over for a moment?', false],
  ['I thought I was being followed', false],
  ['Help me find coffee', false],
  ['Korvel', false],
])('"%s" silences the page for good: %s', (heard, silences) => {
  expect(isSafetyPhrase(heard)).toBe(silences);
});
