/*
 * Sends core copies over HTTP to a backend that runs on a database file in a folder of its own,
 * then reads that file to see what was stored. Every test gets a fresh backend and folder, so none
 * sees another's copy.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Backend, startBackend } from '../server.ts';

const operator = { Authorization: `Basic ${btoa('me:a key')}`, 'Sec-Fetch-Site': 'same-origin' };

let folder: string;
let database: string;
let backend: Backend;
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'core-'));
  database = join(folder, 'backend.sqlite');
  vi.stubEnv('OPERATOR_KEY', 'a key');
  backend = await startBackend({ database });
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await backend.close();
  rmSync(folder, { recursive: true });
});

/**
 * Forms go through here without a content type of their own: fetch adds it, with the boundary that
 * the backend needs to take the form apart.
 */
const ask = (path: string, init: RequestInit) => fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, { method: 'POST', ...init });
const send = (body: object, headers: Record<string, string> = operator) =>
  ask('/recover-core', { headers: { 'Content-Type': 'application/json', ...headers }, body: JSON.stringify(body) });
/**
 * Reads past the backend, through a second connection; undefined while no copy has been stored.
 */
const kept = () => {
  const file = new Database(database, { readonly: true });
  const row = file.prepare<[], { bytes: Buffer }>('SELECT bytes FROM uploaded_core').get();
  file.close();
  return row?.bytes.toString();
};

// A missing or wrong key gives 401; the right key sent from another site gives 403.
test.each([
  [401, {}],
  [401, { Authorization: `Basic ${btoa('me:another')}` }],
  [403, { ...operator, 'Sec-Fetch-Site': 'cross-site' }],
  [403, { Authorization: operator.Authorization, Origin: 'https://elsewhere.example' }],
])('answers %i to %o and keeps nothing', async (status, headers) => {
  expect((await send({ data: 'x' }, headers as Record<string, string>)).status).toBe(status);
  expect(kept()).toBeUndefined();
});

test('a copy in pieces replaces the last one only when it is whole, with what was cut put together again', async () => {
  const form = new FormData();
  form.append('corefile', new Blob(['the first']), 'core.js');
  expect(await (await ask('/upload-core', { headers: operator, body: form })).text()).toContain('Saved: 9 bytes');

  // The sign takes two UTF-16 units, at 2 and 3, so the cut after 3 leaves half of it in each
  // piece. Whole, the text has 1 + 1 + 4 + 1 + 1 = 8 bytes.
  const text = 'a 🧠 b';
  const pieces = [text.slice(0, 3), text.slice(3)];
  await send({ data: pieces[0], chunk: 0, total: 2, append: false });
  // One piece is held, so only number 1 may follow. The refusal keeps that piece, which is why the
  // right one is still accepted afterwards.
  expect((await send({ data: pieces[1], chunk: 2, total: 2, append: true })).status).toBe(409);
  expect(kept()).toBe('the first');
  expect(await (await send({ data: pieces[1], chunk: 1, total: 2, append: true })).json()).toEqual({ ok: true, bytes: 8 });
  expect(kept()).toBe(text);
});
