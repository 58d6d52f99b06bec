/*
 * Replaces the console's methods with ones that fill a list, lets logRequestsTo wrap them, and
 * checks which lines reach the list and which the file. The originals come back when the test
 * ends.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { logRequestsTo } from './request-log.ts';

test('the screen shows codes, the file all that phones ask; a disk that is full stops nobody', () => {
  const shown: unknown[] = [];
  const { log, warn, error } = console;
  const screen = () => Object.assign(console, Object.fromEntries(['log', 'warn', 'error'].map((how) => [how, (line: unknown) => shown.push(line)])));
  const folder = mkdtempSync(join(tmpdir(), 'log-'));
  onTestFinished(() => {
    Object.assign(console, { log, warn, error });
    rmSync(folder, { recursive: true });
  });

  screen();
  const file = join(folder, 'requests.log');
  logRequestsTo(file);
  const code = '[backend] one-time code for ad…a@example.com, in place of an e-mail: ABCDEFGH';
  console.log(code);
  console.log('[gateway][proxyReq] method=GET');
  console.log('[gps-debug] {}');
  console.error(new Error('a malformed request'));
  expect(shown).toEqual([code]);
  expect(readFileSync(file, 'utf8')).toMatch(/proxyReq[^]*gps-debug[^]*a malformed request/);

  // Fresh methods drop the first wrapping; otherwise the second would sit on top of it.
  screen();
  logRequestsTo(join(folder, 'no such folder', 'requests.log'));
  console.log('[gateway][proxyReq] method=GET');
  // The append fails for want of the folder; the error is swallowed, neither thrown nor shown.
  expect(shown).toEqual([code]);
});
