/*
 * Checks that the end of a page's line is cut off the front of what was heard, and that other
 * words stay.
 */
import { expect, test } from 'vitest';
import { afterEcho, LISTENS } from './echo.ts';

const LINES = ['To stop it, say cancel aloud.', 'Turn left.'];

test.each([
  ['cancel', 'cancel'],
  ['aloud cancel', 'cancel'],
  ['say cancel aloud', ''],
  ['turn left no no cancel it', 'no no cancel it'],
  ['aloud', ''],
])('behind the page\'s own words in "%s" somebody says "%s"', (heard, own) => expect(afterEcho(heard, LINES)).toBe(own));

// What is left behind an echo comes back in lower case, joined from the compared words; without an
// echo the text returns untouched.
test.each([
  ['listening', ''],
  ["I'm listening yes", 'yes'],
  ["start an SOS I'm listening", ''],
  ["start an SOS I'm listening start an SOS", 'start an sos'],
  ['start an SOS', 'start an SOS'],
  ...['SOS', 'Help!', 'I need help', 'Yes, please.'].map((said): [string, string] => [said, said]),
])('behind a question that ends so "%s" means "%s"', (heard, own) => expect(afterEcho(heard, [LISTENS, `Should I start an SOS? ${LISTENS}`])).toBe(own));
