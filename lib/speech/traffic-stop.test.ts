/*
 * Runs spoken sentences through readSentence and checks what the traffic stop rules make of their
 * clauses. isBeingStopped has to tell a stop that happens now, to the speaker, from one that is
 * past, supposed, denied or somebody else's. needsMoreHelp then looks for trouble besides the
 * stop.
 */
import { expect, test } from 'vitest';
import { readSentence } from './sentence.ts';
import { isBeingStopped, needsMoreHelp } from './traffic-stop.ts';

test.each([
  ["I'm being pulled over", true],
  ['he is pulling me over', true],
  ['A cop just pulled me over.', true],
  ['there are police behind me', true],
  ["I think there's lights behind me", true],
  ['am I being pulled over', true],
  ["I'm getting pulled over right now", true],
  ['traffic stop', true],
  ['police are stopping me', true],
  ["oh my god I'm being pulled over", true],
  ['the police are pulling us over', true],
  ["there's a cop behind me with his lights on", true],
  ['The cop behind me just put his lights on.', true],
  ['I see flashing lights in my mirror', true],
  ["I'm being pulled over on Route 9", true],
  ['a cop is pulling me over on I-95', true],
  ["we're getting pulled over on the highway", true],
  ['there are police behind me near the old mill', true],
  ["I'm being pulled over by the movie theater", true],
  ['I just got pulled over past the last exit', true],
  ['the police want to pull me over', true],
  ["I've got cherries behind me", true],
  ['an officer pulled up behind me', true],
  ['the cop behind me wants me to stop', true],
  ['Please record this traffic stop', true],
  ['why is this guy pulling me over', true],
  ['My wife and I are getting pulled over', true],
  ['he pulled me over and wants my license', true],
  ['an officer pulled a kid out of the water', false],
  ['police are stopping trucks up ahead', false],
  ["I'm not being pulled over", false],
  ['the cop behind me is gone', false],
  ['in that movie a trooper pulled me over', false],
  ["what should I do if I'm being pulled over", false],
  ['he pulled me over on our first date', false],
  ['I got pulled over on my way to work', false],
  ['a cop pulled me over by the airport and gave me a ticket', false],
  ['getting pulled over on the highway is no fun', false],
  ['my sister is being pulled over on Route 9', false],
  ["there's a car behind me with its lights on", false],
  ['he pulled me over last year', false],
  ['my brother is always getting pulled over', false],
  ["if he pulls me over I'm late", false],
  ['is that a cop behind me', false],
  ['I was pulled over by this guy once', false],
  ['he was pulling me over when you called', false],
  ['where can I pull over', false],
])('%s', (said, isStopped) => {
  expect(isBeingStopped(readSentence(said))).toBe(isStopped);
});

// Each clause is judged alone: "my chest hurts" shows no stop and counts as trouble, while a
// clause that tells of the stop itself is passed over, so the last sentence gives false.
test('who needs more than a recording is told from who is only being stopped', () => {
  const said = ["I'm being pulled over and my chest hurts", "help, I'm being pulled over", 'he is pulling me over'];
  expect(said.map((words) => needsMoreHelp(readSentence(words)))).toEqual([true, true, false]);
});
