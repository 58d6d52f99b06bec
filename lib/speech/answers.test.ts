/*
 * Holds the readers of short spoken answers to lists of phrases, grouped by the reading that each
 * must get. The same words may be read differently by each reader, as it depends on what was asked
 * and on what a mistake would cost. Phrases that differ by a word or two stand in different
 * groups, so whoever widens a pattern for one sees here what else it catches.
 */
import { expect, test } from 'vitest';
import { isCalledOff, isFalseAlarm, readHelpReply, readReply } from './answers.ts';

// Null means that the words answer nothing. "Let's stop" only urges, so it needs a yes before it,
// and "he did not" ends in a no that is told of somebody else. "No, she is bleeding" begins with a
// no, but the trouble in it keeps it from being a refusal.
test.each([
  ['yes', ['please', 'please hurry', 'oh god yes', 'yes hurry', 'uh huh', 'mm-hmm', 'I guess so', 'I think so', 'yes you can', 'yes and avoid tolls', 'yes, I would like that', 'that would be very kind', 'yes, that one', 'yes, go there', "let's go", 'good idea', "yes, let's stop", 'ok go', "yes if it's on the way", "if it's on the way", 'yes but not Starbucks', 'cool', 'okay cool', 'cool thanks', 'sounds great', 'fine']],
  ['no', ['absolutely not', 'hell no', 'yeah no', 'of course not', 'no way', "no, I already got some", "no I don't", "I don't want that", 'no, to work', 'thank you']],
  [null, ['Korvel', 'now', 'so', 'he did not', 'no one told me', 'yes and then he left', "I'm sorry", "oh I'm so sorry", 'no, she is bleeding', "I can't", "let's stop", 'but not me', 'check, please']],
] as const)('%s is said in many ways', (answer, said) => {
  // Keeps the phrases that were misread, so a failure lists all of a row's at once.
  expect(said.filter((words) => readReply(words) !== answer)).toEqual([]);
});

// Here a no must be nothing but a refusal. "No, just a scratch" is one, while "no, just a knife"
// has a grave word in it, and "no, no, no" may be a cry; both are unclear and get asked again.
// "Okay cool" accepts an offer in `readReply`, but praise is no yes to help. "Yes, no SOS" is a
// no, as taking back the SOS is looked at before the yes.
test.each([
  ['yes', ['yes, call someone', 'yes my leg is broken', 'help!', 'call 911', 'no, but he does', 'not me, my wife', 'hurry', 'no wait yes']],
  ['no', ["yes I'm fine", "no, I'm fine, take me home", 'yeah no', 'absolutely not', "no, we're okay", 'no, take me to work', 'no, just a flat tire', 'no, I need a tow truck', 'no, call a tow truck']],
  ['no', ["no it's fine", "no, everything's fine", "no, she's okay", "no, I'll be fine", "I'll be fine", "I'm all right", "no we're just talking", "no it's just my brother", "of course I'm okay", 'yes but no SOS', 'yes, no SOS', 'no, all good', 'yes but not an SOS']],
  ['no', ['No help needed', 'no, no help needed', 'no help', 'no, no help, thank you', 'help is not needed', 'somebody already called 911', 'no, the ambulance is here', 'help is on the way', 'the paramedics are already here', '911 has been called']],
  ['yes', ['No! SOS!', 'help needed', 'no, help!', 'no no help', 'somebody call 911 already', 'the ambulance is here, help me']],
  ['unclear', ['no help is coming', 'no ambulance is coming', "no he's not okay", 'no, my leg', 'no, it hurts', "no, it's really bad", 'oh no, oh no', 'no, she is bleeding', 'no, I need a doctor']],
  ['unclear', ['I said no', "I said don't", "don't cancel", 'I said stop it', "no, he's just a baby", "she's just a kid", "I'm sorry", "oh I'm so sorry", "yeah I'm sorry", 'yeah right']],
  ['unclear', ['no stop it, get off me', 'stop', 'no, no, no', 'no, open the window', 'no, he has a family', 'no, just a knife', "it's okay, baby", "I don't know", 'what do I do', 'it hurts', 'okay cool']],
  ['no', ['no, just a scratch', "no, it's a movie", "no, we're only playing", "no, he's fine now", 'no, I can fix it', 'no, my dad is coming', "no thanks, we're almost home"]],
] as const)('who is asked about help says %s in many ways', (answer, said) => {
  expect(said.filter((words) => readHelpReply(words) !== answer)).toEqual([]);
});

test.each([
  [true, ['oh no, cancel', 'uh cancel', 'hey, stop that', 'wait stop', 'can you cancel that', 'I want to cancel', 'end it', 'false alarm, sorry', "no it's fine, false alarm"]],
  [true, ['oops, cancel', 'can you cancel the SOS', 'stop the emergency call', "don't call 911", "don't call them", 'just kidding', 'we are all fine', "nobody's hurt", 'that was the radio', "we don't need any help", 'canceled', "don't call", "no don't call", 'no SOS please', 'no, no ambulance', 'no help needed', 'the police are not needed']],
  [true, ['yes cancel', 'cancel it I was talking to my kids', 'I think that was a false alarm', "sorry, I didn't mean that", "no don't, cancel it", "we're okay, we don't need help"]],
  [false, ["don't cancel", "don't stop the SOS", "please don't cancel it", "no no don't you dare cancel that", "it's not a false alarm", "no, he's hurting me", "cancel my appointment, I can't breathe"]],
  // Of somebody who is hurt, and to them
  [true, ['call off the SOS', 'turn the alarm off', 'stop sending the SOS', 'call off the ambulance', "I don't need help any more"]],
  [true, ["it's nothing, I only dropped my phone", "I don't need help I was talking to my son", 'I take it back', 'nothing happened']],
  [false, ["don't call the police", "I'm fine but he is trapped", "I'm okay but hurry", "we're fine, my wife is bleeding"]],
  [false, ["it's okay, it's okay", 'everything is okay', "she's fine", 'it was an accident', "I didn't mean to"]],
  // Cries at somebody else
  [false, ['I said stop it', "I don't want you", 'I said no', 'I just said no', 'will you stop', 'can you please stop it', 'stop now', 'I need to stop', "I'm okay, it's my husband", "I'm fine it's him", "I'm okay, my son isn't"]],
  [false, ["don't stop", "don't, please don't", 'oh my god no', 'no no no please', 'please stop it']],
  [false, ['help needed', 'no, ambulance!', 'No! Help needed!', 'no help', 'no help is coming', 'okay', 'yes', 'thank you', 'please', 'wait', 'sorry', 'hurry', 'an accident', 'cancel my meeting', "I'm not okay", 'help me']],
])('an SOS is taken back (%s)', (isBack, said) => {
  expect(said.filter((words) => isFalseAlarm(words) !== isBack)).toEqual([]);
});

// Unlike `isFalseAlarm`, `isCalledOff` doesn't look for cries, so "no" and "stop" in one breath
// still count. "Wait" and "sorry" are only said around an answer.
test('a way is called off behind a sigh, and by no sigh alone', () => {
  expect(['actually never mind', 'oh no wait stop', 'wait', 'sorry'].map(isCalledOff)).toEqual([true, true, false, false]);
});
