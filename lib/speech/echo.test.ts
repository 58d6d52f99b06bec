import { expect, test } from 'vitest';
import { afterEcho } from './echo.ts';

const LINES = ['To stop it, say cancel aloud.', 'Turn left.'];

test.each([
  ['cancel', 'cancel'],
  ['aloud cancel', 'cancel'],
  ['say cancel aloud', ''],
  ['turn left no no cancel it', 'no no cancel it'],
  ['aloud', ''],
])('behind the page\'s own words in "%s" somebody says "%s"', (heard, own) => expect(afterEcho(heard, LINES)).toBe(own));
