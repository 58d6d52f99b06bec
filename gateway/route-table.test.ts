/*
 * Holds the gateway's routes to a table of requests and expected answers, over one gateway with
 * made-up files and a backend that echoes what it is asked. answerOf turns a reply into a short
 * text that shows whether a file, the backend, a redirect or an error answered. Two tables cover
 * the routes, split by whether the answer carries CORS headers, and both check Cache-Control as
 * well. The tests after them look at single headers, ranges, compression and missing pages, and
 * start a gateway of their own where files or the backend have to be absent.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { type Reply, startTestGateway } from './test-gateway.ts';

/**
 * 24 hexadecimal digits in both cases, the form of id that the profile and channel routes accept.
 * A short one like "abc" gets 404 below.
 */
const ID = '0123456789abcdefABCDEF01';
/**
 * What the second table expects wherever a row names no Cache-Control of its own.
 */
const NO_STORE = 'no-store, no-cache, must-revalidate, proxy-revalidate';

/**
 * Created under public/, each with its own path as content. A row that expects a file needs it
 * here, or the gateway answers 404.
 */
const PUBLIC_FILES = [
  'manifest.webmanifest',
  'index.html',
  'feed.html',
  'kt2.html',
  'sw.js',
  'korvel-tambo-map.html',
  'korvel-tambo-v2.html',
  'korvel-tambo-v10.html',
  'korvel-room-ui-v1.1-preview.html',
  'korvel-tambo-ar-matrix.html',
  'korvel-tambo-nav-working.html',
  'korvel-tambo-shell/map-v10.html',
  'korvel-tambo-shell/search-v2.html',
  'korvel-tambo-production/index.html',
  'korvel-tambo-production/app.js',
  'korvel-tambo-v13/index.html',
  'korvel-tambo-v13/sw.js',
  'korvel-tambo-v13/app.js',
  'korvel-tambo-v13/pwa/manifest.json',
  'css/look.css',
  'js/app.js',
  'js/built/app.js',
  'images/icon.png',
  'assets/loop.mp4',
];

let gateway: Awaited<ReturnType<typeof startTestGateway>>;

beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  // These lie beside public/, not in it. Their answers keep the "candidate/" in front, which tells
  // them from public files.
  const candidates = ['candidate/korvel-tambo-ar-drive-next.html', 'candidate/styles/next.css'];
  // The build name comes back in the rows for /version and /app-build.js.
  gateway = await startTestGateway([...PUBLIC_FILES.map((file) => `public/${file}`), ...candidates], { APP_BUILD: 'b7' });
});

afterAll(() => gateway.close());

/** Files hold their own names and the backend says what it was asked, so the body tells who answered. */
function answerOf({ status, headers, body }: Reply): string {
  // "public/feed.html" is shortened to "feed.html", while an echo such as "backend GET /feed"
  // stays as it is.
  if (status === 200) return body.replace(/^public\//, '');
  // A redirect shows its target, other statuses just their number. A time of 13 digits at the end
  // becomes "now", since it differs with each run; a short "t=5" is kept and compared.
  return headers.location ? `${status} ${headers.location.replace(/\bt=\d{13}$/, 't=now')}` : String(status);
}

/** One request or more for each step, in the table's order. */
describe('answers without CORS headers', () => {
  // An undefined Cache-Control means that the header has to be absent, as on redirects and errors
  // here. "%zz" can't be decoded and gives 400, not 404. OPTIONS is refused with 405 for files but
  // passed on to the backend under /api/korvel-eye. The same page can have different caching by
  // the address used: "/korvel-tambo-v13/app" and "/korvel-tambo-v13/" both give index.html.
  test.each([
    // request, answer, Cache-Control
    ['GET /manifest.webmanifest', 'manifest.webmanifest', NO_STORE],
    ['GET /manifest.json', 'manifest.webmanifest', NO_STORE],
    ['GET /feed.html?t=5', '302 /feed?t=5', undefined],
    ['GET /api/kt-road-objects?region=nowhere', '404', undefined],
    ['GET /kt2', 'kt2.html', 'no-store, no-cache, must-revalidate'],
    ['GET /kt', 'korvel-tambo-shell/map-v10.html', 'no-store'],
    ['GET /KT/?deviceId=a', 'korvel-tambo-shell/map-v10.html', 'no-store'],
    ['GET /korvel-tambo-canonical-live.html', 'korvel-tambo-shell/map-v10.html', 'no-store'],
    ['GET /korvel-tambo-map.html', 'korvel-tambo-map.html', NO_STORE],
    ['GET /css/look.css', 'css/look.css', 'public, max-age=0'],
    ['GET /css/missing.css', '404', undefined],
    ['GET /css/%zz', '400', undefined],
    ['OPTIONS /css/look.css', '405', undefined],
    ['GET /assets/loop.mp4', 'assets/loop.mp4', 'public, max-age=0'],
    ['GET /images/icon.png', 'images/icon.png', 'public, max-age=604800'],
    ['GET /js/app.js', 'js/app.js', 'public, max-age=0'],
    ['GET /js/built/app.js', 'js/built/app.js', 'public, max-age=31536000, immutable'],
    ['POST /js/app.js', '405', undefined],
    ['GET /korvel-tambo-production', 'korvel-tambo-production/index.html', 'no-store'],
    ['GET /korvel-tambo-production/app.js', 'korvel-tambo-production/app.js', 'public, max-age=0'],
    ['GET /korvel-tambo-v13/app', 'korvel-tambo-v13/index.html', 'no-store'],
    ['GET /korvel-tambo-v13/', 'korvel-tambo-v13/index.html', 'private, no-store, no-cache, must-revalidate, max-age=0'],
    ['GET /korvel-tambo-v13/pwa/manifest.json', 'korvel-tambo-v13/pwa/manifest.json', 'no-cache'],
    ['GET /korvel-tambo-v13/sw-worker', 'korvel-tambo-v13/sw.js', NO_STORE],
    ['GET /korvel-tambo-v13/sw.js', 'korvel-tambo-v13/sw.js', 'no-store, no-cache, must-revalidate, max-age=0'],
    ['GET /korvel-tambo-v13/app.js', 'korvel-tambo-v13/app.js', 'public, max-age=0'],
    ['GET /korvel-tambo-v2', 'korvel-tambo-v2.html', NO_STORE],
    ['GET /api/korvel-eye/chat?a=1', 'backend GET /api/korvel-eye/chat?a=1', NO_STORE],
    ['OPTIONS /api/korvel-eye/chat', 'backend OPTIONS /api/korvel-eye/chat', NO_STORE],
  ])('%s → %s', async (request, answer, cacheControl) => {
    const reply = await gateway.ask(request);
    expect(answerOf(reply)).toBe(answer);
    expect(reply.headers['cache-control']).toBe(cacheControl);
    // What divides the two tables: a route moved past the step that adds CORS headers fails here,
    // even if its answer stays the same.
    expect(reply.headers['access-control-allow-origin']).toBeUndefined();
  });
});

describe('answers with CORS headers, not stored unless stated', () => {
  // Many rows come in pairs that mark where a route ends. "/wallet/x/" reaches the backend and
  // "/wallets" doesn't; "/sessions/s1/Accept" and "/sessions/s1/accept/" fail on a capital and a
  // slash. Others show how an address is rewritten: "%20a%2Fb%20" is decoded, trimmed and encoded
  // again as "a%2Fb", and its query is dropped. In the gateway feed, a space becomes "+", and the
  // tags a and b are joined into "a%2Cb". The co-pilot's command gives 500 because this gateway
  // has no key.
  test.each<[request: string, answer: string, cacheControl?: string]>([
    ['OPTIONS /api/korvel-tambo/route', '204'],
    ['GET /korvel-tambo-next/', 'korvel-tambo-ar-matrix.html'],
    ['GET /kt-reset-intro', expect.stringContaining('Reset Intro + Pilot Name')],
    ['POST /auth/login', 'backend POST /auth/login'],
    ['GET /push/status', 'backend GET /push/status'],
    ['POST /push/subscribe', 'backend POST /push/subscribe'],
    ['GET /notifications/settings', 'backend GET /notifications/settings'],
    ['POST /notifications/read', 'backend POST /notifications/read'],
    ['GET /api/vault/summary', 'backend GET /api/vault/summary'],
    ['PATCH /wallet/x/?a=1', 'backend PATCH /wallet/x/?a=1'],
    ['GET /wallets', '404'],
    ['DELETE /gifts/4', 'backend DELETE /gifts/4'],
    ['POST /sessions/request', 'backend POST /sessions/request'],
    ['POST /sessions/s1/audio/attach', 'backend POST /sessions/s1/audio/attach'],
    ['POST /sessions/s1/reschedule/decline', 'backend POST /sessions/s1/reschedule/decline'],
    ['POST /sessions/s1/Accept', '404'],
    ['POST /sessions/s1/accept/', '404'],
    ['GET /friendships/status', 'backend GET /friendships/status'],
    ['GET /inbox/winks', 'backend GET /inbox/winks'],
    ['POST /inbox/threads/open', 'backend POST /inbox/threads/open'],
    ['POST /inbox/threads/t1/messages', 'backend POST /inbox/threads/t1/messages'],
    ['POST /inbox/winks/w1/open-chat', 'backend POST /inbox/winks/w1/open-chat'],
    ['POST /mirzo-knock/send', 'backend POST /mirzo-knock/send'],
    ['GET /vault-dev/summary', 'backend GET /vault-dev/summary'],
    ['GET /', 'index.html'],
    ['GET /login', 'backend GET /login'],
    ['POST /login', '404'],
    ['GET /korvel-room', 'feed.html'],
    ['GET /radar', 'backend GET /radar'],
    ['GET /post-fresh.html?mode=social&returnTo=%2Ffeed', '302 /post/new?mode=social&returnTo=%2Ffeed'],
    ['GET /post/edit', 'backend GET /post/edit'],
    ['GET /post.html?a=1', '302 /feed'],
    ['GET /vault.build?t=5', '302 /vault?t=5'],
    ['GET /post-edit?mode=social', '302 /post/edit?mode=social'],
    ['GET /original-profile-preview-v2?userId=1', '302 /profile?userId=1'],
    ['GET /korvel-clips?clip=1', 'backend GET /korvel-clips?clip=1'],
    ['GET /profile?userId=1', 'backend GET /profile?userId=1'],
    ['GET /ama', 'backend GET /ama'],
    ['PATCH /profiles?a=1', 'backend PATCH /profiles?a=1'],
    ['GET /profilesx', '404'],
    ['GET /radar/public/near', 'backend GET /radar/public/near'],
    ['GET /feed/p1', 'backend GET /feed/p1'],
    ['GET /radar/me', 'backend GET /radar/me'],
    ['POST /api/korvel-tambo/route', 'backend POST /api/korvel-tambo/route'],
    ['GET /version', '{"ok":true,"version":"b7"}'],
    ['GET /app-build.js', 'window.__APP_BUILD__ = "b7";'],
    [`GET /profile-${ID}`, `302 /profile-preview-v2.html?userId=${ID}&mode=social&t=now`],
    [`GET /profile-${ID}/`, '404'],
    [`GET /Profile-${ID}`, '404'],
    [`GET /profile-owner/${ID}`, `302 /profile-owner-v3.html?userId=${ID}&mode=social&self=1&t=now`],
    [`GET /channel/${ID}?tab=posts`, `backend GET /profiles/channel/${ID}?tab=posts`],
    ['GET /channel/abc', '404'],
    ['GET /gateway-post/%20a%2Fb%20?x=1', 'backend GET /feed/a%2Fb'],
    ['POST /gateway-post/p1/comment', 'backend POST /feed/p1/comment'],
    ['POST /api/kt-eye-context-direct', 'backend POST /api/korvel-eye/context'],
    ['GET /original-surfaces/raw.html?a=1', '302 /feed'],
    ['POST /feed.html?t=5', '302 /feed?t=5'],
    ['GET /ama-ask.html', '302 /ama'],
    ['GET /Login.html', '404'],
    ['GET /korvel-room-ui-v1.1-preview', 'korvel-room-ui-v1.1-preview.html'],
    ['GET /kt-map', 'korvel-tambo-map.html', 'no-store'],
    ['GET /korvel-tambo-shell', '301 /korvel-tambo-shell/'],
    ['GET /korvel-tambo-shell/search-v2?q=a', 'korvel-tambo-shell/search-v2.html'],
    ['GET /korvel-tambo-shell/search-v2.html', 'korvel-tambo-shell/search-v2.html'],
    ['GET /sw.js', 'sw.js'],
    ['GET /gateway-feed', 'backend GET /feed'],
    ['GET /gateway-feed?mode=all%20new&tag=a&tag=b', 'backend GET /feed?mode=all+new&tag=a%2Cb'],
    ['POST /api/kt-debug/gps-direct', 'backend POST /api/kt-debug/gps-direct'],
    ['POST /api/kt/command', '500'],
    ['GET /korvel-tambo-ar-drive-next', 'candidate/korvel-tambo-ar-drive-next.html'],
    ['GET /korvel-tambo-staging', 'korvel-tambo-nav-working.html'],
    ['GET /styles/next.css', 'candidate/styles/next.css'],
    ['GET /korvel-tambo-v10', 'korvel-tambo-v10.html'],
    ['GET /api/version', '404'],
    ['GET /api/music/spotify/auth', '404'],
  ])('%s → %s', async (request, answer, cacheControl = NO_STORE) => {
    const reply = await gateway.ask(request);
    // Uses toEqual, where the first table has toBe, because one row expects a matcher for part of
    // the text, and toBe would compare the matcher itself.
    expect(answerOf(reply)).toEqual(answer);
    expect(reply.headers['cache-control']).toBe(cacheControl);
    expect(reply.headers['access-control-allow-origin']).toBe('*');
  });
});

// Undefined means that the header must be missing. For /kt, the ETag and the date depend on the
// file just written, so their presence is enough.
test.each([
  ['/manifest.json', { 'content-type': 'application/manifest+json; charset=utf-8', pragma: 'no-cache', expires: '0' }],
  ['/kt', { etag: expect.any(String), 'last-modified': expect.any(String), pragma: undefined }],
  ['/kt-map', { pragma: 'no-cache', expires: '0', 'surrogate-control': 'no-store' }],
  ['/korvel-tambo-v13/app.js', { 'content-type': 'application/javascript', etag: undefined, 'last-modified': undefined }],
  [
    '/korvel-tambo-v13/sw.js',
    {
      'content-type': 'application/javascript',
      'cloudflare-cdn-cache-control': 'no-store',
      'service-worker-allowed': '/korvel-tambo-v13/',
    },
  ],
  [
    '/korvel-tambo-v13/sw-worker',
    { 'content-type': 'application/javascript; charset=utf-8', 'service-worker-allowed': '/korvel-tambo-v13/' },
  ],
])('headers of %s', async (path, headers) => {
  const reply = await gateway.ask(`GET ${path}`);
  // Picks from the reply just the headers that the row names, so others, such as the date, can't
  // fail it.
  expect(Object.fromEntries(Object.keys(headers).map((name) => [name, reply.headers[name]]))).toEqual(headers);
});

test('files answer ranges, conditional requests and wrong methods', async () => {
  // Both ends of a range count. The file holds "public/assets/loop.mp4", where "public/" takes
  // bytes 0 to 6, so 7 to 12 are "assets".
  const part = await gateway.ask('GET /assets/loop.mp4', { Range: 'bytes=7-12' });
  expect(part).toMatchObject({ status: 206, body: 'assets', headers: { 'content-type': 'video/mp4' } });
  const { headers } = await gateway.ask('GET /js/app.js');
  // Sending the ETag back says that the caller has this version already, so the answer carries no
  // body.
  expect(await gateway.ask('GET /js/app.js', { 'If-None-Match': headers.etag })).toMatchObject({ status: 304, body: '' });
  // A 405 has to name the methods that would work.
  expect((await gateway.ask('OPTIONS /css/look.css')).headers.allow).toBe('GET, HEAD');
});

test('scripts travel compressed, but a part of one as it is', async () => {
  // Written after the gateway started, and found all the same. A thousand times 8 characters make
  // 8000 bytes, while the other files hold little more than a name.
  writeFileSync(join(gateway.folder, 'public/js/big.js'), 'drive();'.repeat(1000));
  const whole = await gateway.ask('GET /js/big.js', { 'Accept-Encoding': 'gzip' });
  expect(whole.headers).toMatchObject({ 'content-encoding': 'gzip', 'cache-control': 'public, max-age=0' });
  // The same header that got gzip before. A range counts the bytes of the file itself, so its
  // first 8 must arrive as the readable "drive();".
  const part = await gateway.ask('GET /js/big.js', { 'Accept-Encoding': 'gzip', Range: 'bytes=0-7' });
  expect(part).toMatchObject({ status: 206, body: 'drive();' });
});

test('a page that is missing is said to be so', async () => {
  // A gateway of its own, since the shared one has the files that must be missing here.
  const empty = await startTestGateway([]);
  const answers = await Promise.all(['/korvel-room', '/korvel-tambo-v2', '/kt'].map((path) => empty.ask(`GET ${path}`)));
  // Closed before the comparison, so that a failed one leaves no server running.
  await empty.close();
  // Each route has its own words for a missing file. They stay plain text because these requests
  // don't ask for HTML first.
  expect(answers.map(({ status, body }) => `${status} ${body}`)).toEqual([
    '404 sendPublic_failed:feed.html',
    '404 korvel_tambo_v2_sendfile_failed',
    '404 Not Found',
  ]);
});

test('people who open an address without a page get one that leads back, programs a plain answer', async () => {
  // The two pages exist, but nothing is expected to listen on port 1, so whatever goes to the
  // backend fails.
  const app = await startTestGateway(['public/not-found.html', 'public/no-answer.html'], { API_TARGET: 'http://127.0.0.1:1' });
  const browser = { accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8' };
  const answers = await Promise.all([
    ...['/nowhere', '/kt2', '/css/missing.css', '/korvel-tambo-v2', '/settings', '/feed'].map((path) => app.ask(`GET ${path}`, browser)),
    ...['/nowhere', '/settings'].map((path) => app.ask(`GET ${path}`, { accept: '*/*' })),
  ]);
  await app.close();
  const [missing, away] = ['404 public/not-found.html', '502 public/no-answer.html'];
  const plain = ['404 Not Found', '502 {"ok":false,"error":"bad_gateway"}'];
  // Four missing pages, two failures of the backend, then the two plain answers. Getting the page
  // must not turn the status into 200.
  expect(answers.map(({ status, body }) => `${status} ${body}`)).toEqual([missing, missing, missing, missing, away, away, ...plain]);
});
