/*
 * Checks that a command to go or search yields its bare place, and anything else null.
 */
import { expect, test } from 'vitest';
import { ktExtractDestinationCommand } from './destination-command.ts';

// Closing punctuation is dropped, but the dot within "5th St. Diner" stays; "findings" must not
// count as "find".
test.each([
  ['Take me to the nearest gas station?', 'the nearest gas station'],
  ['  FIND coffee. ', 'coffee'],
  ['search for pizza!!', 'pizza'],
  ['go to 5th St. Diner', '5th St. Diner'],
  ['go to!!', null],
  ['go to !!', null],
  ['findings', null],
  ['where is the nearest gas station', null],
  [undefined, null],
])('%s names %s', (text, place) => {
  expect(ktExtractDestinationCommand(text)).toBe(place);
});
