/*
 * Holds the three ways of wording a maneuver against each other: first steps for which follower,
 * engine and banner agree, then those where they differ on purpose. Further tables cover
 * roundabouts, whose words may come from two steps, the last step with the destination's name put
 * in, and the sentence for setting out. Steps are built as plain objects like those of a route
 * service, so the reading of raw fields in `readStep` is tested along with the wording.
 */
import { expect, test } from 'vitest';
import { endingAt } from '../route/last-step.ts';
import { bannerInstruction, engineInstruction, followerInstruction } from './maneuver-wording.ts';
import { startWords } from './start-wording.ts';
import type { RouteStep } from '../route/route-step.ts';

/**
 * `maneuver` comes after the spread, so a `maneuver` within `fields` would be overwritten. Without
 * a modifier the key is still there, as `undefined`.
 */
const step = (type: string, modifier?: string, fields: RouteStep = {}): RouteStep => ({ ...fields, maneuver: { type, modifier } });
/**
 * The spaces around the name are deliberate input: the expected "Main St (US 1)" shows that they
 * are trimmed and that the ref goes into brackets.
 */
const main = { name: ' Main St ', ref: 'US 1' };

// Some types change on being read: 'new name' with 'right' becomes a turn, but with 'slight right'
// it stays "Continue on". Exit 12B on the right goes without its side, since numbered exits are
// expected there. Exit 7 tells its side because it lies on the left, or because `driving_side` is
// 'left'.
test.each<[RouteStep, string]>([
  [step('arrive', 'left', main), 'Arrive at Main St (US 1)'],
  [step('arrive'), 'Arrive at your destination'],
  [step('depart', '', main), 'Head straight on Main St (US 1)'],
  [step('depart', 'left', main), 'Head left on Main St (US 1)'],
  [step('new name', 'straight', { ref: 'US 1' }), 'Continue on US 1'],
  [step('new name', 'straight', { name: 'US 1', ref: 'US 1' }), 'Continue on US 1'],
  [step('new name'), 'Continue straight'],
  [step('new name', 'slight right', main), 'Continue on Main St (US 1)'],
  [step('new name', 'right', main), 'Turn right onto Main St (US 1)'],
  [step('notification'), 'Continue'],
  [step('off ramp', 'right', { ...main, exits: '12B', destinations: 'Route 9, Center' }), 'Take Exit 12B toward Route 9'],
  [step('on ramp', 'slight right'), 'Take the ramp on the right'],
  [step('off ramp', 'left', { exits: '7', destinations: 'Center' }), 'Take Exit 7 on the left toward Center'],
  [step('off ramp', 'right', { exits: '7', driving_side: 'left' }), 'Take Exit 7 on the right'],
  [step('off ramp', 'left', { destinations: 'A12: Arnhem' }), 'Take the exit on the left toward A12: Arnhem'],
  [step('fork', 'slight left', main), 'Keep left onto Main St (US 1)'],
  [step('fork'), 'Keep straight'],
  [step('merge', 'slight left', main), 'Merge onto Main St (US 1)'],
  [step('roundabout', 'right', main), 'Enter the roundabout'],
  [step('exit rotary', 'right', main), 'Exit the roundabout onto Main St (US 1)'],
  [step('continue', 'uturn', main), 'Make a U-turn onto Main St (US 1)'],
  [step('turn', 'Sharp Right'), 'Turn sharp right'],
  [step('turn', 'slight left', main), 'Bear left onto Main St (US 1)'],
  [step('roundabout turn', 'right', main), 'Turn right onto Main St (US 1)'],
  [step('turn', 'straight', main), 'Continue on Main St (US 1)'],
  [step('turn'), 'Continue'],
  [{ name: 'Elm St', maneuver: null }, 'Continue on Elm St'],
])('everyone says the same: %j', (given, expected) => {
  expect([followerInstruction(given), engineInstruction(given), bannerInstruction(given)]).toEqual([expected, expected, expected]);
});

/**
 * A step with the route service's own text, which the follower ignores and the other two may take.
 */
const says = (instruction: string, modifier = 'left', type = 'turn') => ({ name: 'Elm St', maneuver: { type, modifier, instruction } });

// "ELM ST" is just the road's name in other capitals, so the engine words the step itself while
// the banner keeps the text. "Take the ramp toward Left Bank" is dropped by all three: cut before
// "toward", it no longer says "left", and the side of a ramp has to be told. In the row for the
// exit, the follower names the road without its ref.
test.each<[RouteStep, follower: string, engine: string, banner: string]>([
  [says(' Left at the mill. '), 'Turn left onto Elm St', 'Left at the mill', 'Left at the mill'],
  [says('ELM ST', 'straight'), 'Continue on Elm St', 'Continue on Elm St', 'ELM ST'],
  [says('Take the ramp toward Left Bank', 'slight left', 'on ramp'), 'Take the ramp on the left toward Elm St', ...twice('Take the ramp on the left toward Elm St')],
  [says('Merge onto Elm St', 'slight left', 'merge'), ...twice('Merge onto Elm St'), 'Merge onto Elm St'],
  [step('depart'), 'Depart', 'Start route', 'Start route'],
  [step('end of road', 'left', main), 'Turn left onto Main St (US 1)', ...twice('At the intersection, turn left onto Main St (US 1)')],
  [step('end of road', 'right'), 'Turn right', ...twice('At the intersection, turn right')],
  [step('end of road', '', main), 'Turn onto Main St (US 1)', ...twice('At the intersection, continue onto Main St (US 1)')],
  [step('off ramp', '', main), 'Take the exit toward Main St', ...twice('Take the exit toward Main St (US 1)')],
  [step('turn', 'straight'), 'Continue', ...twice('Continue straight')],
])('each says it its own way: %j', (given, follower, engine, banner) => {
  expect([followerInstruction(given), engineInstruction(given), bannerInstruction(given)]).toEqual([follower, engine, banner]);
});

/**
 * Spread into a row, it fills two neighbouring columns with the same words. The tuple type lets
 * the compiler check the row's length.
 */
function twice(words: string): [string, string] {
  return [words, words];
}

// The road comes from the next step only if that one leaves the roundabout. After exit 11 comes an
// ordinary turn, so Main St of the roundabout itself is named, not Ring Road. It is "11th" and not
// "11st" because 11 to 13 are exceptions in `ordinal`. Without an exit number the road is left out
// too.
test.each<[exit: number | undefined, next: RouteStep | undefined, string]>([
  [2, step('exit roundabout', 'right', { name: 'Ring Road' }), 'Enter the roundabout, take the 2nd exit onto Ring Road'],
  [1, step('exit roundabout', 'right', { destinations: 'Harbor, Airport' }), 'Enter the roundabout, take the 1st exit toward Harbor'],
  [3, undefined, 'Enter the roundabout, take the 3rd exit onto Main St'],
  [11, step('turn', 'left', { name: 'Ring Road' }), 'Enter the roundabout, take the 11th exit onto Main St'],
  [undefined, step('exit roundabout', 'right', { name: 'Ring Road' }), 'Enter the roundabout'],
])('a roundabout left by exit %s', (exit, next, expected) => {
  const roundabout = { name: 'Main St', maneuver: { type: 'roundabout', modifier: 'right', exit } };
  expect(followerInstruction(roundabout, next)).toBe(expected);
});

test('no step, no words', () => {
  // Joined, the two results are an empty string only if both are empty.
  expect(followerInstruction(null) + engineInstruction(undefined)).toBe('');
});

// Text that names the road gives way to the place, while "Your destination is on the right."
// stands, less its full stop. An empty name gives the general words, and without a destination the
// road's name remains.
test.each([
  [{ name: 'Harbor Cafe' }, 'Arrive at Depot Road', 'Arrive at Harbor Cafe'],
  [{ name: 'Loop Drive', address: 'Return to start' }, undefined, 'Arrive at your starting point'],
  [{ name: '' }, undefined, 'Arrive at your destination'],
  [{ name: 'Harbor Cafe' }, 'Your destination is on the right.', 'Your destination is on the right'],
  [null, undefined, 'Arrive at Depot Road'],
])('the last step on the way to %j, worded %j, names the place and not the road to it', (destination, own, words) => {
  const steps: RouteStep[] = [{ name: 'Depot Road' }, { name: 'Depot Road', maneuver: { type: 'arrive', instruction: own } }];
  const named = endingAt(steps, destination);
  // The first step has to come through unchanged, although it bears the same road name as the
  // last.
  expect([named[0], bannerInstruction(named[1])]).toEqual([steps[0], words]);
});

const named = (name: string, distance: number, type: string, modifier = '') => ({ name, distance, maneuver: { type, modifier, location: [0, 0] as [number, number] } });

// A new name doesn't end the stretch: 200 m and 100 m add up to 300 m, about 984 feet, told as
// 1000. The 9 m after the turn don't count.
test.each([
  ['the road, how long it is theirs, and the turn', [named('Elm Street', 200, 'depart', 'north'), named('Elm Road', 100, 'new name'), named('Oak Street', 9, 'turn', 'left')], 'Continue on Elm Street for 1000 feet, then turn left onto Oak Street'],
  ['nothing where the road has no name', [named('', 200, 'depart', 'north'), named('Oak Street', 9, 'turn', 'left')], ''],
  ['nothing without a way', [], ''],
])('who sets out hears of %s', (_, steps, words) => {
  expect(startWords(steps)).toBe(words);
});
