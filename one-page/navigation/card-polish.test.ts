/*
 * Checks the wording, the arrow and the choice of road name for the card.
 */
import { expect, test } from 'vitest';
import { cardArrow, polished, roadOf } from './card-polish.ts';

// The road "A $& B" contains a pattern that String.replace would expand, and must come out
// unchanged.
test.each([
  ['NEXT MANEUVER Use lane 2. Continue on the road', 'Main Street', 'NEXT MANEUVER Continue on Main Street', '↑'],
  ['Now, Continue on the road .', '', 'Now, continue on the road.', '↑'],
  ['Turn left onto Elm Street', 'Main Street', 'Turn left onto Elm Street', '←'],
  ['Turn onto the road', 'A $& B', 'turn onto A $& B', '↑'],
])('%j on %j', (text, road, expected, arrow) => {
  expect(polished(text, road)).toBe(expected);
  expect(cardArrow(expected)).toBe(arrow);
});

test('a road without a real name is passed over', () => {
  // Names are compared without regard to case and returned trimmed.
  expect(roadOf({ name: 'Unnamed Road' }, { name: ' Elm Street ' }, 'Oak Road')).toBe('Elm Street');
  expect(roadOf({}, undefined, 'the road')).toBe('');
});
