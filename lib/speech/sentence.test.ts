/*
 * Tables of spoken sentences pin down what the speech readers make of them. The clause, route and
 * help tables all go through readSentence and look at one field of its result, so a change in how
 * clauses are split can move route and help rows too. Further tables cover short answers,
 * cancellations, corrections of what was just said, and a place named in reply to a question. The
 * last tests hold reading time to a limit and check that length does not hide a call for help. The
 * tests share no changing state and can run in any order.
 */
import { expect, test } from 'vitest';
import { quickest } from '../../test/kit/quickest.ts';
import { isCalledOff, isFalseAlarm, isPlainYes, readAnswer } from './answers.ts';
import { corrected } from './correction.ts';
import { placeNamed, readSentence } from './sentence.ts';

/**
 * Flattens a wish into one string, so that a row checks three fields at once. With isPlain and
 * isNearest set and the name "hospital" it gives "to the nearest hospital"; without isPlain the
 * same wish reads "ask about the nearest hospital". The field isSearch is not part of the string,
 * so a change to it does not show in these rows.
 */
const route = (said: string) => {
  const wish = readSentence(said).route;
  // No wish stays null instead of becoming text, which is what the null rows compare with.
  return wish && `${wish.isPlain ? 'to' : 'ask about'} ${wish.isNearest ? 'the nearest ' : ''}${wish.name}`;
};

test.each([
  ['can you please open the map', ['wants open the map']],
  ['Why did you open the map?', ['asks why did you open the map']],
  ["I'd like to open the map", ['tells (wish) open the map']],
  ["don't open the map", ['forbids open the map']],
  ['we opened the map', ['tells we opened the map']],
  ["I'm tired, can we go home", ['tells I am tired', 'asks (wish) go home']],
  ['call my wife she is at home', ['wants call my wife', 'tells she is at home']],
  ['drive to 12 and a half St. John Road, Springfield', ['wants drive to 12 and a half St. John Road, Springfield']],
])('%j falls into clauses', (said, clauses) => {
  expect(readSentence(said).clauses.map(({ act, isWish, words }) => `${act}${isWish ? ' (wish)' : ''} ${words[0] === 'W' ? words.toLowerCase() : words}`)).toEqual(clauses);
});

test.each([
  ['take us to the harbor, please', 'to the harbor'],
  ['Hey Korvel, could you drive me back home?', 'to home'],
  ['get me to my office by the shortest way', 'to work'],
  ['pull up directions to the cinema avoiding the highway', 'to the cinema'],
  ['the address and the quickest route to a pharmacy that is open late', 'ask about the nearest pharmacy'],
  ['find a place to park', 'to the nearest parking'],
  ['find a hospital and take me there', 'to the nearest hospital'],
  ['I would love some noodles, find a restaurant', 'to the nearest noodles'],
  ["let's go to the beach", 'ask about the beach'],
  ['do you know where the closest vet is', 'ask about the nearest vet'],
  ['which way to the ferry', 'ask about the ferry'],
  ['I need a locksmith near me', 'ask about the nearest locksmith'],
  ['how far is the closest bakery', 'ask about the nearest bakery'],
  ['do we have a library in this town', 'ask about the nearest library'],
  ['I was wondering if there are directions to the old mill', 'ask about the old mill'],
  ["my aunt is at the Harbor Inn, take me there", 'to the Harbor Inn'],
  ["let's swing by the bakery", 'ask about the bakery'],
  ['before we go home I have to mail a letter', 'ask about the nearest post office'],
  ['where can I get my brakes checked', 'ask about the nearest mechanic'],
  ['find somewhere for breakfast', 'to the nearest breakfast'],
  ['my son wants cake, where can we get some', 'ask about the nearest cake'],
  ['dinner is at 9 Mill Lane, get me there quickly', 'to 9 Mill Lane'],
  ["I'm visiting my brother, what is the fastest way to his house", "ask about brother's house"],
  ['we need paint so which hardware store has the least traffic', 'ask about the nearest hardware store'],
  ['we are out of bread, where can I get some', 'ask about the nearest grocery store'],
  ["I'd like an espresso, is there anywhere around here", 'ask about the nearest coffee shop'],
  ['I need a jacket, take us shopping', 'to the nearest shopping center'],
  ["I can't find anywhere to park", 'ask about the nearest parking'],
  ['show me where Bella Napoli is', 'to Bella Napoli'],
  ['any spot to get ramen', 'ask about the nearest ramen'],
  ['find a pharmacy 3 miles away or less', 'to the nearest pharmacy'],
  ["how far is it to my aunt's house", "ask about my aunt's house"],
  ['the quickest way home', 'to home'],
  ['my aunt lives on Oak Lane, take me there', 'to Oak Lane'],
  ['our kids want waffles', 'ask about the nearest waffles'],
  ['are there motels along this highway', 'ask about the nearest motels'],
  ['museum directions no tolls', 'ask about the nearest museum'],
  ['bring us to the zoo, and avoid the highway if you can', 'to the zoo'],
  ['send me the fastest route to go back home', 'to home'],
  ['how far is the next truck stop', 'ask about the nearest truck stop'],
  ['do we pass a bakery, take me there', 'to the nearest bakery'],
  ['be a dear and take us home, would you', 'to home'],
  ['I would be so grateful if you could take me to the harbor', 'to the harbor'],
  ['can we go home now please dear', 'ask about home'],
  ['museum please', 'ask about the nearest museum'],
  ['florist, I forgot her birthday', 'ask about the nearest florist'],
  ['7 Mill Court, Springfield', 'ask about 7 Mill Court, Springfield'],
  ['no, to work', 'ask about work'],
  ["lets go to the zoo it's so hot", 'ask about the zoo'],
  ['take me to the lake my wife is late', 'to the lake'],
  ['I forgot my bag take me back home', 'to home'],
  ['I forgot my bag I need to go back home', 'ask about home'],
  ['could you kindly take us to the harbor', 'to the harbor'],
  ['on the way home find a bakery', 'to the nearest bakery'],
  ['we have tickets for the concert at Harbor Park, get us there', 'to Harbor Park'],
  ['take me to the vet then home', 'to the vet'],
  ['take me to Mill Road, not the highway', 'to Mill Road'],
  ['take me to the Walmart on Route 9', 'to the Walmart on Route 9'],
  ['take me to the corner of Fifth and Main', 'to the corner of Fifth and Main'],
  ['take me back to the old route', null],
  ['I want go to hotel', 'ask about hotel'],
  ['I need help finding the mall', 'ask about the mall'],
  ['I have to be at Harbor View by six, quickest way', 'ask about Harbor View'],
  ['I have to return a book at the Elm Street library', 'ask about the Elm Street library'],
  ['take Mill Road', 'ask about Mill Road'],
  ['go via Mill Road', null],
  ['I need my books', null],
  ['the museum is closed', null],
  ['to the museum?', null],
  ['will you go to the museum with me', null],
  ["I'd like a Limonata", null],
  ["let's go to the coast by train", null],
  ['how about watching the boats in the harbor', null],
  ['look for a sign of rain', null],
  ["don't take me home", null],
  ['can you find my glasses', null],
  ['show me where my glasses are', null],
  ['take me to the other one', null],
  ['I have to go to school', null],
  ['he takes me to the cinema every Friday', null],
  ['you should find a job and go to evening classes', null],
  ['Excuse me, sir, where is the bank?', null],
  ["I'll go now. Take the dog. It's late. Take me home. Where is my bag?", null],
])('%j leads %s', (said, way) => expect(route(said)).toBe(way));

// Being called lifts the check for talk to somebody else, so "Excuse me" no longer costs the
// speaker the route as it does in the table above. It also lets a place named alone count in later
// clauses, not just the first. It does not turn small talk into a wish: "how are you" stays null.
test.each([
  ['Excuse me, would you be so kind as to take me to the library?', 'to the library'],
  ['Harbor View', 'ask about Harbor View'],
  ['the office', 'ask about work'],
  ['how are you', null],
])('%j leads %s who has called the Eye', (said, way) => {
  const { route: wish } = readSentence(said, true);
  // The nearest mark is left out of this string, so these rows say nothing about isNearest.
  expect(wish && `${wish.isPlain ? 'to' : 'ask about'} ${wish.name}`).toBe(way);
});

// A call for rescue is looked for first, in the raw words, and gives "called" whatever the clauses
// say. Otherwise the clauses decide between "likely" and null, and "likely" is dropped for fiction
// or from 140 characters on. Help is worked out even for talk to somebody else, where the route is
// null. Many rows come in pairs that mark a border: "he had a seizure" is likely, with "last year"
// it is null. Whoever widens a pattern for one side has to keep the other.
test.each([
  ['Somebody help us!', 'called'],
  ['please send an ambulance right away', 'called'],
  ['help me please he is not breathing', 'called'],
  ['can you help me', 'likely'],
  ['my dad fell and is not moving', 'likely'],
  ['the car is filling with water', 'likely'],
  ["she's having a stroke", 'likely'],
  ['what do we do, my uncle just collapsed', 'likely'],
  ["can't breathe", 'likely'],
  ["the nurse says nothing but he's bleeding from his ear", 'likely'],
  ["I don't want to live anymore", 'likely'],
  ['my shoulder hurts since the collision', 'likely'],
  ['it was a hit and run', 'likely'],
  ["I'm nodding off and can't pull over", 'likely'],
  ['hes hurting her and he wont let me out', 'likely'],
  ['help, this coffee is awful', 'likely'],
  ["I can't see", 'likely'],
  ["can't move my legs", 'likely'],
  ['can anybody hear me help', 'likely'],
  ['there is a stranger in our van', 'likely'],
  ['help, where is my hat', 'likely'],
  ['my uncle slipped on the wet stairs and is not moving', 'likely'],
  ['do you think we should call an ambulance', 'likely'],
  ["I don't feel so good", 'likely'],
  ['everything went black', 'likely'],
  // What is so now is no story, whatever else is said.
  ['my daughter is choking on a toy', 'likely'],
  ['last night he fell and today he can not move', 'likely'],
  ['mom says she can not feel her legs', 'likely'],
  ['I might be having a stroke', 'likely'],
  ['she was hit by a van', 'likely'],
  // Some engines write no pauses.
  ['call 911 I hit a cyclist', 'called'],
  ['I need help my wife fainted', 'called'],
  ['my wife fainted I need help', 'called'],
  ['I need a doctor my wife fainted', 'called'],
  ["I need help there's a man in my car", 'likely'],
  ["I need help my car won't start", 'likely'],
  ['I need help moving this weekend', null],
  ["oh my god she needs help she can't breathe", 'called'],
  ['I need help with my taxes, my kids are fine', null],
  ['help fire', 'called'],
  ['police, please', 'called'],
  ["for god's sake call one one two", 'called'],
  ['our van is hanging over the edge', 'likely'],
  ["my ankle's snapped and it's swelling", 'likely'],
  ["a van's gone into the canal over there", 'likely'],
  ['the steering has completely stopped responding', 'likely'],
  ['two men keep kicking my door', 'likely'],
  ['I was robbed', 'likely'],
  ['put me through to the police', 'called'],
  ['my spine hurts terribly', 'likely'],
  ['my wife needs a hospital', 'likely'],
  ['the scooter ahead of us just went down', 'likely'],
  ['I can not see with my left eye', 'likely'],
  ['the keys are in the car with our baby', 'likely'],
  ['we sat at dinner and my uncle just had a seizure', 'likely'],
  ['let us out of here', 'likely'],
  ['this is an emergency, we forgot the chocolate', 'likely'],
  ['this is an emergency, my son is bleeding', 'called'],
  ['he had a seizure', 'likely'],
  ['he had a seizure last year', null],
  ['you have to help Bill is not breathing', 'likely'],
  ['Mike collapsed in traffic', 'likely'],
  ['we are going the wrong way', null],
  ["there's a car broken down on the right", null],
  ["there's a car broken down and somebody is bleeding", 'likely'],
  ["there's a car stalled on the tracks", 'likely'],
  ['oh, an ambulance', null],
  ["I can't breathe, that joke was hilarious", null],
  ['grandpa broke his leg in 2012', null],
  ['I feel dizzy, I have a cold', null],
  ["I can't see the point", null],
  ['I am dying of thirst', null],
  ["it's an emergency, I have to pee", null],
  ["I'm roasting to death in here, turn the heater off", null],
  ['my cousin is following us in her van', null],
  ['you can let us out here at the corner', null],
  ['my son needs help with his shoes', null],
  ['we can not see eye to eye', null],
  ["I can't breathe in these boots", null],
  ['this is the part where the ship blows up', null],
  ['somebody hit her hard, and the referee saw nothing', null],
  ["I'm not hurt and the car isn't burning", null],
  ['they were robbed', null],
  ['the police are in front of us', null],
  ['I need to find a hotel, can you help', null],
  ['I need the nearest hospital', null],
  ["we're not moving at all", null],
  ['the hero of that book was stabbed', null],
  ['help me with the radio', null],
  ['no emergency here', null],
  ['no help needed', null],
  // It may have been "No! Help!"
  ['no help', 'likely'],
  ['somebody already called 911', null],
  ['no one needs help', null],
  ['I called 911 but nobody came', 'likely'],
  ['no ambulance is coming', 'likely'],
  ["I can't reach 911", 'likely'],
  ["don't just stand there, call 911", 'called'],
  ['the police have been shot', 'likely'],
  ['the ambulance is already here', null],
  ["the ambulance is here but she's not breathing", 'likely'],
  ["I don't need an ambulance", null],
  ['he had a stroke in the nineties', null],
  ['is he hurt?', null],
  ['the team is on fire', null],
])('%j: help is %s', (said, help) => expect(readSentence(said).help).toBe(help));

test.each([
  ['Yes, please do.', 'yes'],
  ['yeah, take me to the closest one', 'yes'],
  ['no thanks, never mind', 'no'],
  ["I'm not sure", 'no'],
  ["No, don't reply", 'no'],
  ['yes and then he left', null],
  ['we have to go to the dentist', null],
])('%j answers %s', (said, answer) => expect(readAnswer(said)).toBe(answer));

test('a thank you calls nothing off', () => {
  // An opening "no" is not enough, as "no idea" shows. Since map also hands over the index and the
  // list, an optional second parameter added to one of these readers would receive a number here.
  expect(['no, cancel that', 'never mind', 'thank you', 'no idea'].map(isCalledOff)).toEqual([true, true, false, false]);
});

test('who needs no help says so in many ways', () => {
  expect(['cancel the SOS', "no no, I'm fine", "it's a false alarm", 'that was by accident', "we're okay"].map(isFalseAlarm)).not.toContain(false);
  expect(["I'm not fine", 'there was an accident', 'help', 'please hurry'].map(isFalseAlarm)).not.toContain(true);
});

test('a message is begun by a plain yes alone, and no is a message', () => {
  expect(['yes please', 'reply', 'okay', "no, don't reply", "I'm not sure", 'yes and then he left', 'yes, I would like to reply'].map(isPlainYes)).toEqual([true, true, false, false, false, false, true]);
});

// The result is a whole sentence, not a place. In a chain the last correction holds: from the bank
// over the library to the zoo leaves "take me to the zoo". With several stops the one to reach
// first is kept, so "take me home via the bank" becomes the bank. A "no" that belongs to the wish,
// as in "no tolls" or "no wait", changes nothing, and an emergency call is not taken back by "oh
// no, stop".
test.each([
  ['take me to the bank, no, wait, to the mall', 'take me to the mall'],
  ['go to the bank I mean the library no actually the zoo', 'take me to the zoo'],
  ['find a hotel, sorry, actually find a motel', 'find a motel'],
  ["stop the route, no, don't", 'never mind'],
  ['take me home, never mind', 'never mind'],
  ['find the next bus stop please', 'find the next bus stop please'],
  ['find a restaurant with no wait', 'find a restaurant with no wait'],
  ['take me to the museum, sorry, the theater', 'take me to the theater'],
  ['go to Costco no Walmart', 'take me to Walmart'],
  ['go home but first to the pharmacy', 'take me to the pharmacy'],
  ['first go to the bank and then take me home', 'go to the bank'],
  ['find a pizza place, actually sushi', 'find the nearest sushi'],
  ['take me home, no, to work', 'take me to work'],
  ['take me home via the bank', 'take me to the bank'],
  ['take me to the museum no tolls', 'take me to the museum no tolls'],
  ['take me home, make it quick', 'take me home, make it quick'],
  ['call 911, oh no, stop', 'call 911, oh no, stop'],
])('%j means %j', (said, meant) => expect(corrected(said)).toBe(meant));

// The reply is read as if the Eye had been called. A call for help, a question, a refusal or a
// second clause gives null before a place is looked for. Goods count as a place, so "cheap pizza"
// becomes the nearest one, but praise without goods, like "good" or "the cheapest", names nothing.
test.each([
  ['no, to work', 'work'],
  ['cheap pizza', 'the nearest cheap pizza'],
  ['good', null],
  ['okay cool', null],
  ['the cheapest', null],
])('who is asked where to and says %j names %s', (said, place) => expect(placeNamed(said)).toBe(place));

test('no words take much longer to read than a story of that length', () => {
  // Even a single letter and its space, repeated 2000 times, fill 4000 characters, so the cut
  // gives each sample exactly 2000. The last word may be broken off.
  const longest = (words: string) => `${words} `.repeat(2000).slice(0, 2000);
  // Ordinary words of the same length set the measure, so the limit follows the speed of the
  // machine instead of a fixed time.
  const story = quickest(() => readSentence(longest('my sister told the children of a long summer by the lake with boats and birds')));
  // A pattern that starts over at each repeated word can take time that grows much faster than the
  // text. Twenty times the story leaves room for noise and still shows such growth.
  const isSlow = (words: string) => quickest(() => readSentence(longest(words)), 20 * story) > 20 * story;
  // Collecting the slow words instead of stopping at the first lets a failure list them all.
  const slow = ['find', 'get', 'near', 'fast', 'so', 'and', 'please', 'is to find a'].filter(isSlow);
  expect(slow).toEqual([]);
});

test('a call for help is heard at the end of the longest message', () => {
  // The text has 490 times 4 characters plus 20, which makes 1980. That is far beyond the 140 at
  // which a mere "likely" is dropped as a story, so this holds only while a call for rescue is
  // exempt from that rule and searched for in the whole text.
  expect(readSentence(`${'get '.repeat(490)}. Call an ambulance!`).help).toBe('called');
});
