/*
 * Sends a large text through the upload page and the paste page, first without an operator key and
 * then with one. The log in `#status` tells how far the upload came, and the recorded requests
 * show what was sent.
 */
import { afterEach, expect, vi } from 'vitest';
import { test } from '../kit/test.ts';

const KEY = 'the operator';
afterEach(() => void vi.unstubAllEnvs());

test('a core in pieces arrives whole, and a lost piece ends the upload', async ({ app }) => {
  // Before there is a key, nobody may send anything.
  vi.stubEnv('OPERATOR_KEY', '');
  await app.open('/recover-chunked');
  const log = () => app.page.innerText('#status');
  await app.page.tap('#upload');
  expect(await log()).toBe('Select file first');

  // The emoji takes two UTF-16 units, at 49,999 and 50,000, so a cut after 50,000 units would
  // split it. The whole is 110,001 units long, and the joined pieces must equal it.
  const file = { name: 'core.js', mimeType: 'text/javascript', buffer: Buffer.from(`${'a'.repeat(49_999)}🧠${'b'.repeat(60_000)}`) };
  await app.page.setInputFiles('#fileInput', file);
  await app.page.tap('#upload');
  await app.until(async () => /STOPPED/.test(await log()));
  // A refused first piece ends the run, so no later piece shows up after it.
  expect(await log()).toMatch(/Chunk 1\/3: FAIL\nSTOPPED/);

  vi.stubEnv('OPERATOR_KEY', KEY);
  await app.page.setExtraHTTPHeaders({ Authorization: `Basic ${btoa(`me:${KEY}`)}` });
  const sent: string[] = [];
  app.page.on('request', (request) => request.method() === 'POST' && sent.push((request.postDataJSON() as { data: string }).data));
  await app.page.tap('#upload');
  await app.until(async () => /DONE/.test(await log()));
  expect(sent.join('')).toBe(file.buffer.toString());
  expect(await log()).toMatch(/Chunk 3\/3: OK\nDONE - verify on server$/);

  await app.open('/paste-core');
  await app.page.fill('#src', 'x'.repeat(99_999));
  await app.page.tap('#save');
  expect(await log()).toBe('Too short. Need full file.');
  // One character more than the refused text, which puts the limit at exactly 100,000.
  await app.page.fill('#src', 'x'.repeat(100_000));
  await app.page.tap('#save');
  await app.until(async () => (await log()) === '✓ SAVED: 100000 bytes');
});
