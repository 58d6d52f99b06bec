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
  ['Oh my God, help me', true],
  ['Someone is following me', true],
  ['He has a knife', true],
  ['My wife is not breathing', false],
  ['Where can I pull over?', false],
  ['Could you pull over for a moment?', false],
  ['I thought I was being followed', false],
  ['Help me find coffee', false],
  ['Korvel', false],
])('"%s" silences the page for good: %s', (heard, silences) => {
  expect(isSafetyPhrase(heard)).toBe(silences);
});
