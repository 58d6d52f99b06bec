/*
 * Checks which stored addresses become a quoted `url("…")` and which become null, with quotes and
 * backslashes turned into hex escapes that end in a space.
 */
import { expect, test } from 'vitest';
import { pictureInStyle } from './picture-in-style.ts';

test.each([
  ['https://a.example/b.png', 'url("https://a.example/b.png")'],
  ['data:image/png;base64,AA==', 'url("data:image/png;base64,AA==")'],
  ['https://a/"); color: red; \\', 'url("https://a/\\22 ); color: red; \\5c ")'],
  ['javascript:alert(1)', null],
  ['data:text/html,x', null],
  [undefined, null],
])('%s becomes %s', (address, style) => {
  expect(pictureInStyle(address)).toBe(style);
});
