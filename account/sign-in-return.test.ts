/*
 * Checks that names and paths of the shell, and `/kt2` itself, are kept as the page to go to,
 * while each address in `outside` leads to the profile page.
 */
import { expect, test } from 'vitest';
import { returnPage } from './sign-in-return.ts';

const shell = '/korvel-tambo-shell/';

const outside = ['', '.', '//evil.example/korvel-tambo-shell/x', '\\\\evil.example', 'javascript:alert(1)', '../kt', '%2e%2e/kt', '..%2fkt', 'http://[', '/kt', '/kt2/x', '//kt2'];

test.each<[string | null, string]>([
  ['garage', `${shell}garage?t=`],
  [`${shell}wallet`, `${shell}wallet?t=`],
  ['settings?from=profile', `${shell}settings?from=profile&t=`],
  ['/kt2', '/kt2?t='],
  [null, `${shell}profile?t=`],
  ...outside.map((address): [string, string] => [address, `${shell}profile?t=`]),
])('signing in with %j leads to %s', (wanted, page) => {
  // The digits that end the address are cut off, since they differ from run to run.
  expect(returnPage(wanted, 'https://tambo.example').replace(/\d+$/, '')).toBe(page);
});
