/*
 * Runs the platform's endpoints over real HTTP against a shared backend on this machine, started
 * before the first test and closed after the last. Tests pick people by their index in PEOPLE,
 * sign them in through `signIn` and find a post of theirs with `postBy`. The shared backend keeps
 * its records between tests, so a post deleted in one stays gone for the next, and the page test
 * counts on the folder having no pages until it writes some.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Backend, startBackend } from '../server.ts';
import { PEOPLE } from './people.ts';

let backend: Backend;
/**
 * Holds the pages and the restart test's database, so removing it at the end clears both.
 */
const pagesDir = mkdtempSync(join(tmpdir(), 'platform-'));
beforeAll(async () => {
  backend = await startBackend({ pagesDir });
});
afterAll(async () => {
  await backend.close();
  rmSync(pagesDir, { recursive: true });
});

/**
 * `headers` has to follow `...request`, or the caller's headers would replace the JSON type rather
 * than join it. Redirects aren't followed, so that tests can read their location.
 */
const ask = (path: string, { body, ...request }: Omit<RequestInit, 'body'> & { body?: object } = {}) =>
  fetch(`http://127.0.0.1:${backend.port}${path}`, {
    redirect: 'manual',
    ...request,
    headers: { 'Content-Type': 'application/json', ...request.headers },
    body: body && JSON.stringify(body),
  });
// oxlint-disable-next-line typescript/no-explicit-any
const read = async (reply: Promise<Response>): Promise<any> => (await reply).json();

async function signIn(person: number) {
  const reply = await ask('/auth/login', { method: 'POST', body: { userId: PEOPLE[person]!.id } });
  const { token } = (await reply.json()) as { token: string };
  // One token in both forms that a request can carry it. The cookie is cut at its first semicolon:
  // `kr_session=abc; Max-Age=9` becomes `kr_session=abc`, the part that a browser sends back.
  return { byToken: { Authorization: `Bearer ${token}` }, byCookie: { Cookie: reply.headers.get('set-cookie')!.split(';')[0]! } };
}
/**
 * The feed comes newest first, so this is the person's newest post still there. With none left it
 * throws.
 */
const postBy = async (person: number) =>
  (await read(ask('/feed'))).posts.find((post: { authorUserId: string }) => post.authorUserId === PEOPLE[person]!.id)._id as string;

test('only the author deletes a post, whatever user id a request claims', async () => {
  const [nora, otis] = [await signIn(0), await signIn(1)];
  const id = await postBy(0);
  const forged = { 'X-User-Id': PEOPLE[0]!.id };
  const status = async (headers: Record<string, string>) => (await ask(`/posts/${id}`, { method: 'DELETE', headers })).status;
  // The calls run one after the other: the header alone is nobody (401), Otis's token outweighs
  // the claim (403), Nora deletes her post (200), and her second try no longer finds it (404).
  expect([await status(forged), await status({ ...otis.byToken, ...forged }), await status(nora.byCookie), await status(nora.byCookie)]).toEqual([401, 403, 200, 404]);
  expect(await postBy(0)).not.toBe(id);
});

test('what somebody deletes of the invented posts is there again after a restart', async () => {
  const database = join(pagesDir, 'platform.sqlite');
  const one = await startBackend({ database });
  const posts = async ({ port }: Backend) => (await read(fetch(`http://127.0.0.1:${port}/feed`))).posts.length as number;
  const before = await posts(one);
  const at = `http://127.0.0.1:${one.port}`;
  const { token } = await read(fetch(`${at}/auth/login`, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ userId: PEOPLE[0]!.id }) }));
  // The post's id comes from the shared backend, the token from this one. That works because both
  // tell the same invented posts.
  await fetch(`${at}/posts/${await postBy(0)}`, { method: 'DELETE', headers: { Authorization: `Bearer ${token}` } });
  expect(await posts(one)).toBe(before - 1);
  await one.close();
  const other = await startBackend({ database });
  // Starting again writes the invented posts with `is_deleted = 0`, which undoes the deletion.
  expect(await posts(other)).toBe(before);
  await other.close();
});

test('each person reacts once, may take it back, and the author hears of it', async () => {
  const [lia, sam] = [await signIn(2), await signIn(3)];
  const id = await postBy(2);
  const react = (value: string, confirmRemove = false) => read(ask(`/posts/${id}/react`, { method: 'POST', headers: sam.byToken, body: { value, confirmRemove } }));
  // This count already includes Sam's reaction, so the refused repeat must show the same number,
  // and taking it back one less.
  const { positiveMirzoCount } = await react('positive');
  expect(await react('positive')).toMatchObject({ error: 'reaction_already_exists', positiveMirzoCount });
  expect(await react('negative')).toMatchObject({ error: 'reaction_cooldown_active' });
  expect(await react('positive', true)).toMatchObject({ ok: true, positiveMirzoCount: positiveMirzoCount - 1 });
  const { notifications } = await read(ask('/notifications/?limit=1', { headers: lia.byToken }));
  expect(notifications).toMatchObject([{ type: 'mirzo_received', title: expect.stringContaining(PEOPLE[3]!.displayName), read: false }]);
});

test('signing out ends the token and the session alike', async () => {
  const { byToken, byCookie } = await signIn(4);
  expect(await read(ask('/api/whoami', { headers: byCookie }))).toMatchObject({ ok: true, userId: PEOPLE[4]!.id });
  await ask('/auth/logout', { method: 'POST', headers: byCookie });
  // Cookie and bearer carry one token, stored as one row, so ending it by cookie leaves the bearer
  // unknown, too.
  expect(await read(ask('/api/whoami', { headers: byToken }))).toMatchObject({ ok: false });
});

test('a suspended person gets nothing but the notice', async () => {
  // Signing in starts this person's 60 seconds of suspension, within which the three requests have
  // to be answered.
  const { byCookie } = await signIn(5);
  const notice = { error: 'korvel_eye_suspended', assetUrl: expect.any(String), remainingMs: expect.any(Number) };
  for (const path of ['/feed', '/notifications/', '/api/threads']) expect(await read(ask(path, { headers: byCookie }))).toMatchObject(notice);
});

test('a page is sent only to who asks for one, also when it was built later', async () => {
  const page = { headers: { Accept: 'text/html,*/*' } };
  // No page has been written yet, so sending the file ends in 404.
  expect((await ask('/vault', page)).status).toBe(404);
  writeFileSync(join(pagesDir, 'feed.html'), 'the feed page');
  expect(await (await ask('/feed?mode=all', page)).text()).toBe('the feed page');
  expect(await read(ask('/feed'))).toMatchObject({ ok: true });
  mkdirSync(join(pagesDir, 'room'));
  writeFileSync(join(pagesDir, 'room/stand-in.html'), 'a page');
  expect(await (await ask('/notifications', page)).text()).toBe('a page');
  expect(await read(ask('/notifications'))).toMatchObject({ error: 'login_required' });
  expect((await ask('/posts', page)).headers.get('location')).toBe('/feed');
  expect((await ask('/profiles/channel/abc?mode=work', page)).headers.get('location')).toBe('/channel?userId=abc&mode=work');
});
