/*
 * Pins down the Eye's pure functions for speech, threats and landmarks with spoken phrases and
 * coordinates as examples. No page, microphone or network is needed: time of day and chance are
 * passed in as numbers. Many of the examples are near misses, so a pattern that is widened for one
 * phrase fails here on its neighbour.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { continued, isUnfinished } from '../../lib/speech/unfinished.ts';
import { announcementFor, landmarkOf, sightsAmong } from './landmarks.ts';
import { chooseThreat, normalizeType } from './reflex-voice.ts';
import { tripRequest } from './trip-words.ts';
import { commandIn, intentOf } from './wake-intents.ts';
import { greeting, wokenCommand } from './wake-phrase.ts';

// The three results differ in meaning: null is speech without the name, an empty text is the name
// alone, and anything else is the command. The name inside a longer word doesn't count, and a name
// at the end leaves the sentence whole.
test.each([
  ['Korvel', ''],
  ['Hey Korvel Eye', ''],
  ['Korvel, open music', 'open music'],
  ['OK Korvel', ''],
  ['no, Korvel', 'no, Korvel'],
  ['I said open music, Korvel', 'I said open music, Korvel'],
  ['the korvelino is open', null],
  ['open music', null],
])('%j asks the Eye for %j', (said, command) => {
  expect(wokenCommand(said)).toBe(command);
});

test('only what lacks its end is waited for', () => {
  const begun = ['take me to the', 'call', 'please get me', 'call an'];
  const whole = ["don't call", "don't send", 'no, send', 'yes, call', 'take me home', 'cancel', 'call 911'];
  // One comparison checks both lists: a begun phrase that is missed and a whole one that slips in
  // would each change the result.
  expect([...begun, ...whole].filter(isUnfinished)).toEqual(begun);
});

test('a sentence that was broken off is finished, or given up for another', () => {
  // The first two complete the sentence; the last two are commands by themselves and replace it.
  expect(['emergency room', 'Stop and Shop', 'take me home', 'call 911'].map((words) => continued('take me to the', words))).toEqual([
    'take me to the emergency room',
    'take me to the Stop and Shop',
    'take me home',
    'call 911',
  ]);
});

test('the greeting knows the time of day', () => {
  // The hours sit on both sides of the limits: 12 begins the afternoon and 17 the evening. The
  // last argument picks the wording, for which the listener passes a random number.
  expect([11, 12, 16, 17].map((hour) => greeting('Ann', hour, 0))).toEqual(['Good morning, Ann.', 'Good afternoon, Ann.', 'Good afternoon, Ann.', 'Good evening, Ann.']);
  expect(greeting('', 3, 0.99)).toBe("Welcome back. I'm listening.");
});

// Null leaves the sentence to others. A hazard wins over the control it stands at, "police" alone
// isn't enough of a report, and a sentence about somebody hurt is no road report even if it names
// a pothole.
test.each([
  ['there is a stop sign', { kind: 'control', type: 'stop' }],
  ["there's a traffic light", { kind: 'control', type: 'traffic_signals' }],
  ['you see a stop sign', { kind: 'control', type: 'stop' }],
  ['Korvel sees a pothole', { kind: 'hazard', type: 'pothole' }],
  ['report a mattress', { kind: 'hazard', type: 'object' }],
  ["there's a lane closed ahead", { kind: 'hazard', type: 'lane_closure' }],
  ["there's a fire truck ahead", { kind: 'hazard', type: 'emergency_vehicle' }],
  ['I see a railroad crossing', { kind: 'control', type: 'crossing' }],
  ['report a pothole', { kind: 'hazard', type: 'pothole' }],
  ['report an accident at the traffic light', { kind: 'hazard', type: 'accident' }],
  ['police at the crossing', { kind: 'hazard', type: 'police' }],
  ['are there traffic lights around me', { kind: 'road data' }],
  ['what restaurants are around me', null],
  ['do I turn left at the traffic lights', null],
  ['add a stop at a gas station', null],
  ['go to the market by the railroad', null],
  ['what is the speed limit', null],
  ['Do you see any construction', null],
  ['police', null],
  ['red light!', null],
  ['police ahead', { kind: 'hazard', type: 'police' }],
  ['report a pothole, he is not breathing', null],
  ["there's an accident and somebody is bleeding", null],
])('%j on a trip', (said, request) => {
  expect(tripRequest(said)).toEqual(request);
});

// The two functions work in a row: the name is taken off first, and what remains is sorted. The
// name alone leaves nothing to sort, hence null.
test.each([
  ['Hey Korvel Eye play music', 'play music', 'music'],
  ['take me to the airport', 'take me to the airport', 'navigation'],
  ['profile settings', 'profile settings', 'settings'],
  ['Korvel', '', null],
])('%j is sorted', (said, command, intent) => {
  expect(commandIn(said)).toBe(command);
  expect(intentOf(command)).toBe(intent);
});

test('the most urgent threat is called, in one word', () => {
  const person = { class: 'person', score: 0.5, distance: 10, closing: true };
  // The person wins over a deer of higher confidence. Detections may name their kind as type,
  // class or label, and their certainty as confidence or score.
  expect(chooseThreat([{ type: 'deer', confidence: 0.9 }, person])).toMatchObject({ type: 'person', score: 122.5 });
  // A single detection may come without a list around it; the score is compared loosely because it
  // is a fraction.
  expect(chooseThreat({ label: 'car', confidence: 0.1 })?.score).toBeCloseTo(14.4);
  expect(chooseThreat([])).toBeNull();
  // A label without a letter still gets a word that can be said.
  expect(['motorbike', 'bicycle', 'stop sign', 'traffic light', '!'].map(normalizeType)).toEqual(['motorcycle', 'bike', 'stop', 'traffic light', 'object']);
});

test('landmarks are pointed out on their side of the road', () => {
  // The driver heads east, so the bearings 90, 150 and 30 lie at 0, 60 and 300 degrees from the
  // nose: ahead, right and left.
  const here = { lat: 42, lng: -71, heading: 90 };
  const at = (bearing: number) => {
    // Places carry their centre as longitude first, the reverse of the order that pointAt takes.
    const { lat, lng } = pointAt(here.lat, here.lng, bearing, 100);
    return announcementFor(landmarkOf({ id: 'x', text: 'Old Mill', center: [lng, lat] })!, here);
  };
  expect([90, 150, 30].map(at)).toEqual(['Old Mill is coming up ahead.', 'Old Mill is on your right.', 'Old Mill is on your left.']);
});

test('only places of note are landmarks', () => {
  // The first two have fitting names but are dropped for their kind. City Parking and Parkside
  // Grill show that "park" must be a whole word, and Elm Common gets in by its category alone.
  const found = [
    ['Elm Park', 'address'],
    ['Lake', 'town'],
    ['City Parking', 'parking'],
    ['Parkside Grill', 'food'],
    ['Elm Common', 'parks'],
    ['Elm Museum', 'museum'],
  ].map(([text, kind]) => ({ text, center: [0, 0] as [number, number], _korvel: { kind } }));
  expect(sightsAmong(found).flatMap((feature) => landmarkOf(feature)?.name ?? [])).toEqual(['Elm Common', 'Elm Museum']);
});
