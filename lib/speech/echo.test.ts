import { expect, test } from 'vitest';
import { afterEcho } from './echo.ts';

const LINES = ['Say cancel if nobody needs help.', 'Turn left.'];

test.each([
  ['cancel', 'cancel'],
  ['needs help cancel', 'cancel'],
  ['say cancel if nobody needs help', ''],
  ['turn left no no cancel it', 'no no cancel it'],
  ['help', ''],
])('behind the page\'s own words in "%s" somebody says "%s"', (heard, own) => expect(afterEcho(heard, LINES)).toBe(own));
