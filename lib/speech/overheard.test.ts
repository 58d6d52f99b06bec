/*
 * Checks when a yes among people talking in a car counts as an answer to the Eye, which words tell
 * of trouble, and how a reply to an offer of help is read. A listener from answersTo remembers
 * what it heard before, so each case makes a new one and plays its sentences in order. Times are
 * passed in with the words, so no test has to wait.
 */
import { expect, test } from 'vitest';
import { answersTo, mayNeedHelp, readOverheardReply } from './overheard.ts';

const SECOND = 1000;

// The flag is for the last sentence only. In the last row the first "yes" is used up by the
// question about gum, so the second one counts.
test.each<[name: string, said: string[], isAnswer: boolean]>([
  ['a driver who answers at once may put it as they like', ['go ahead'], true],
  ['while others talk a plain yes counts', ['it rained all day', 'yes please'], true],
  ['and so does one that names what is offered', ['it rained all day', 'sure, take me there'], true],
  ['what is agreed to among others does not', ['it rained all day', 'of course'], false],
  ['nor a thank you', ['here are your glasses', 'thank you'], false],
  ['whoever was asked something answers that', ['do you want some gum', 'yes please'], false],
  ['or was asked for something', ['can you pass me the water', 'sure'], false],
  ['a parent answers their child', ['are we there yet', 'yes'], false],
  ['however it asks', ['mommy I need to pee', 'yes'], false],
  ['or calls them by name', ['Emma are you cold', 'yes'], false],
  ['a question that no yes answers leaves it to the Eye', ['what road is this', 'yes'], true],
  ['and so does a remark', ['nice weather today', 'yes'], true],
  ['one yes answers one question', ['do you want some gum', 'yes', 'yes'], true],
])('%s', (_name, said, isAnswer) => {
  // Sentences come two seconds apart, soon enough for a question to others still to claim the next
  // yes.
  const hears = answersTo({});
  expect(said.map((words, i) => hears(words, i * 2 * SECOND)).at(-1)).toBe(isAnswer);
});

// Stricter than the table above: there a bare "yes" counts behind a remark, here "Yeah." behind
// "everybody buckled" does not. A "yes please", a second "yes" or one with no talk before it still
// does.
test.each([
  [['is grandma home', 'yes'], false],
  [['everybody buckled', 'Yeah.'], false],
  [['you hungry', 'yes please'], true],
  [['look at the cows', 'yes', 'yes'], true],
  [['yes'], true],
])('what goes to a friend takes no bare yes behind any talk: %j', (said, isAnswer) => {
  const hears = answersTo({ isSent: true });
  expect(said.map((words, i) => hears(words, i * 2 * SECOND)).at(-1)).toBe(isAnswer);
});

test('who may need help is heard whatever was said before', () => {
  const hears = answersTo({ isVital: true });
  expect([hears('I had better stop', 0), hears('I think so', SECOND)]).toEqual([false, true]);
});

test('a question of others is over after some seconds, and what is final takes a plain yes', () => {
  const hears = answersTo({ isFinal: true });
  // Even as the very first words "go ahead" is not enough here. The "yes" comes eight seconds
  // after "are you cold", when that question no longer claims it.
  expect([hears('go ahead', 0), hears('are you cold', SECOND), hears('yes', 9 * SECOND)]).toEqual([false, false, true]);
});

test.each([
  [true, ["he isn't breathing", 'my chest hurts', 'somebody help', 'we crashed', 'my dad collapsed', 'we were hit by a truck', 'I hit my head on the wheel', "I fell and I can't get up", "my wife's collapsed", 'the engine is on fire']],
  [false, ['I broke my arm in third grade', 'a plane crashed in Alaska', 'she hit me first', 'there was an accident on the highway', 'I burned my hand on the toaster']],
  [false, ['you should call the police if it happens again', "he's going to hit somebody one day", "I can't talk right now I'm driving", 'can you call the doctor']],
  [false, ["I can't find my daughter's shoes", 'I want a police car for my birthday', 'no help needed', 'somebody already called 911']],
])('of what is said to others, trouble is what is so now (%s)', (isTrouble, said) => {
  // What remains are the sentences judged wrongly, so a failure names them.
  expect(said.filter((words) => mayNeedHelp(words) !== isTrouble)).toEqual([]);
});

// A "no" with words that may tell of danger is unclear and not a refusal, as in "no, he's right
// behind me". Null is for talk that answers nothing: "yes, my leg is broken" accepts, "yes, he
// broke his leg last winter" does not.
test.each([
  ['yes', ['yes', 'Yes! Yes, please!', 'yeah, hurry', 'yes, start it', 'yes I do', 'yes, an ambulance', 'uh yes', 'yes of course', 'help!', 'call 911', 'yes, my leg is broken']],
  ['yes', ['please hurry', 'my wife does', 'yes, my mommy', 'yes, for grandma']],
  ['unclear', ['no, wake up', "no, he's right behind me"]],
  ['no', ['no', "no, we're fine", 'no help needed']],
  [null, ["Yes, I'm going to San Francisco", 'yes she did', 'yes mom', 'Yes, officer', 'please', 'okay', 'good', 'sure', 'of course', 'I hope so', 'I think so', 'oh no, oh no', 'yes, he broke his leg last winter']],
] as const)('an offer of help to who may only have talked takes %s for what it is', (answer, said) => {
  expect(said.filter((words) => readOverheardReply(words) !== answer)).toEqual([]);
});
