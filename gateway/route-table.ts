/*
 * Turns the settings and the backend connection into one ordered list of Express steps, which the
 * server registers in that order. The first group answers icons, scripts, styles and map pages
 * from disk before the noStore step is reached; requests that walk further pass noStore and,
 * behind the korvel-eye relay, cors. From there they go to the backend by proxy or relay, are
 * redirected, or get a page from disk. The public folder stands near the end, so the proxied
 * /radar wins over a radar.html in that folder. Moving a step therefore changes who answers and
 * which shared handlers have run before it.
 */
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import express, { type Request, type RequestHandler } from 'express';
import type { BackendConnection } from './to-backend/connection.ts';
import { buildId, buildIdScript } from './build-id.ts';
import { copilotCommand } from './copilot-command.ts';
import { copilotRelay } from './to-backend/copilot-relay.ts';
import { compressed, type Headers, packed, page, reportedPage, sendPublic } from './files.ts';
import { cors, NO_STORE, noStore, UNCACHED } from './headers.ts';
import { networkPart } from './networks.ts';
import { askFirst, noChangesFromElsewhere } from './other-sites.ts';
import { proxiesTo } from './to-backend/proxies.ts';
import {
  aliasChannel,
  CLEAN_ROUTES,
  oldPageToCleanRoute,
  redirectTo,
  redirectWithQuery,
  toOwnerProfile,
  toProfilePreview,
} from './redirects.ts';
import { refuseFoldingPostId, relaysTo } from './to-backend/relays.ts';
import { boundedBodies, jsonBody, plainBody } from './request-bodies.ts';
import { roadObjects } from './road-objects.ts';
import type { GatewaySettings } from './settings.ts';
import { UNLINKED_PAGES } from './unlinked-pages.ts';
import { setV13Type, V13_HEADERS } from './v13-build.ts';

/**
 * A pattern has to mark its own ends. The one for the feed takes /feed and /feed/12, but neither
 * /feedback nor /Feed, and [^/]+ stands for a single part, so /sessions/7/accept fits and
 * /sessions/7/8/accept doesn't. The profile pattern wants exactly 24 hex digits; with 23 the
 * request walks on to later steps. Express cuts the matched path off request.url for a `use` step
 * and leaves the url whole for the other three, so a handler moved from one kind to the other sees
 * a different url.
 */
type Path = string | RegExp;

/**
 * `get`, `post` and `all` take whole paths, `use` a path and everything below it.
 * As text, a path may be in any letter case and end with a slash; a pattern takes it just as it is written.
 */
export type Step = readonly [how: 'get' | 'post' | 'all' | 'use', paths: Path | Path[], ...handlers: RequestHandler[]];

/**
 * The folder of this module, with a slash at its end. The reset intro is read from here and not
 * from publicDir, so it is found wherever the settings put the built pages. fileURLToPath also
 * decodes escapes such as %20, which the bare pathname of the URL would keep.
 */
const gatewayDir = fileURLToPath(new URL('.', import.meta.url));

/** Only relays hold bodies, and these are small. */
const MOST_HELD_BYTES = 64_000_000;

/**
 * Tells boundedBodies whose body it is holding. Express works out request.ip by the 'trust proxy'
 * setting of the app, so behind a listed proxy this is the phone's address and not the proxy's. It
 * is undefined once the connection is gone, hence the empty text instead.
 */
const networkOf = (request: Request) => networkPart(request.ip ?? '');

/** A page's bare name, and the form with its file extension. */
const both = (path: string) => [path, `${path}.html`];

/** What the sister platform's pages ask outside its own paths. */
const PLATFORM_API = ['whoami', 'posts', 'radar/discover', 'threads', 'push', 'version'].map((path) => `/api/${path}`);

/** Every request walks these steps from the top; the first that answers ends it. */
export function routeTable(settings: GatewaySettings, backend: BackendConnection): Step[] {
  // Handlers are made once, with the table, so a later change of publicDir or of the two has…
  // settings has no effect on it. The JSON steps share the one boundedJson, which has to stand
  // before the parser to see a request ahead of its body; the korvel-eye step makes a second one
  // with the same limit. join puts '/css/built' below publicDir despite its leading slash, and
  // folder('') is publicDir itself. With fallthrough false, a file missing below /css or /js ends
  // there as an error, while one missing below /assets or /images walks on to the later steps.
  const { publicDir, candidateDir, appBuild } = settings;
  const file = (name: string, headers?: Headers) => page(publicDir, name, headers);
  const folder = (name: string, options = {}) => express.static(join(publicDir, name), options);
  const boundedJson = boundedBodies(MOST_HELD_BYTES, networkOf);
  const json = (limit: string): RequestHandler[] => [boundedJson, ...jsonBody(limit)];
  const proxy = proxiesTo(backend, publicDir);
  const relay = relaysTo(backend.target);

  return [
    ['use', '/', askFirst(publicDir)],
    // Answers with cache headers of their own, and without CORS headers.
    ['get', ['/manifest.webmanifest', '/manifest.json'], file('manifest.webmanifest', UNCACHED)],
    ...(['vault.build', 'profile-preview-v2', 'feed', 'channel', 'messages', 'message-center'] as const).map(
      (old): Step => ['get', `/${old}.html`, redirectWithQuery(CLEAN_ROUTES[old])],
    ),
    ['get', '/api/kt-road-objects', roadObjects(settings.regionDir, settings.defaultRegion)],
    ['get', '/kt2', file('kt2.html', { 'Cache-Control': 'no-store, no-cache, must-revalidate', Pragma: 'no-cache' })],
    [
      'get',
      ['/kt', '/korvel-tambo', ...both('/korvel-tambo-canonical-live')],
      file('korvel-tambo-shell/map-v10.html', { 'Cache-Control': 'no-store' }),
    ],
    ['get', '/korvel-tambo-map.html', file('korvel-tambo-map.html', UNCACHED)],
    ['use', ['/css', '/js', '/assets'], packed(publicDir)],
    ['use', ['/css', '/js'], compressed],
    // A file whose name tells its content never changes: a phone asks for it once, however weak its signal.
    ...['/css/built', '/js/built'].map((path): Step => ['use', path, folder(path, { fallthrough: false, immutable: true, maxAge: '1y' })]),
    ['use', '/css', folder('css', { fallthrough: false })],
    ['use', '/assets', folder('assets')],
    ['use', '/images', folder('images', { maxAge: '7d' })],
    ['use', '/js', folder('js', { fallthrough: false })],
    ['get', '/korvel-tambo-production', file('korvel-tambo-production/index.html', { 'Cache-Control': 'no-store' })],
    ['use', '/korvel-tambo-production', folder('korvel-tambo-production', { etag: false, lastModified: false })],
    ['get', '/korvel-tambo-v13/app', file('korvel-tambo-v13/index.html', V13_HEADERS.app)],
    ['get', ['/korvel-tambo-v13', '/korvel-tambo-v13/index.html'], file('korvel-tambo-v13/index.html', V13_HEADERS.index)],
    ['get', '/korvel-tambo-v13/pwa/manifest.json', file('korvel-tambo-v13/pwa/manifest.json', V13_HEADERS.manifest)],
    ['get', '/korvel-tambo-v13/sw-worker', file('korvel-tambo-v13/sw.js', V13_HEADERS.worker)],
    ['get', '/korvel-tambo-v13/sw.js', file('korvel-tambo-v13/sw.js', V13_HEADERS.workerFile)],
    ['use', '/korvel-tambo-v13', folder('korvel-tambo-v13', { etag: false, lastModified: false, setHeaders: setV13Type })],
    [
      'get',
      both('/korvel-tambo-v2'),
      reportedPage(publicDir, 'korvel-tambo-v2.html', NO_STORE, {
        log: '[gateway] korvel-tambo-v2 sendFile failed',
        answer: 'korvel_tambo_v2_sendfile_failed',
      }),
    ],

    ['use', '/', noStore],
    // Without a body, a page needs nobody's leave to ask another site.
    ['use', '/api/korvel-eye', noChangesFromElsewhere],
    ['use', '/api/korvel-eye', boundedBodies(MOST_HELD_BYTES, networkOf, () => true)],
    // Only the scene comes with a picture.
    ['use', '/api/korvel-eye/context', plainBody('8mb')],
    ['use', '/api/korvel-eye', plainBody('1mb'), copilotRelay(backend)],
    ['use', '/', cors],

    // The platform behind the backend, between pages of ours.
    ['get', '/korvel-tambo-next', file('korvel-tambo-ar-matrix.html')],
    ['get', '/kt-reset-intro', page(gatewayDir, 'reset-intro.html')],
    ['post', ['/auth/login', '/auth/register'], proxy('auth')],
    ['get', ['/push/vapid-public-key', '/push/status'], proxy('push')],
    ['post', ['/push/subscribe', '/push/unsubscribe'], proxy('push')],
    ['get', '/notifications/settings', proxy('notifications')],
    [
      'post',
      ['register-device', 'unregister-device', 'settings', 'read'].map((action) => `/notifications/${action}`),
      proxy('notifications'),
    ],
    ['get', '/api/vault/summary', proxy('vault')],
    ['use', '/wallet', proxy('wallet')],
    ['use', '/gifts', proxy('gifts')],
    ['post', ['/sessions/request', '/sessions/maintenance/expire'], proxy('sessions')],
    ['post', /^\/sessions\/[^/]+\/(accept|reject|cancel|start|complete|audio\/attach)$/, proxy('sessions')],
    ['post', /^\/sessions\/[^/]+\/reschedule\/(propose|accept|decline)$/, proxy('sessions')],
    ['get', '/friendships/status', proxy('friendships')],
    ['get', ['/inbox/summary', '/inbox/threads', '/inbox/notifications', '/inbox/winks'], proxy('inbox')],
    ['post', ['/inbox/threads/open', '/inbox/notifications/read', '/inbox/call/start'], proxy('inbox')],
    ['get', /^\/inbox\/threads\/[^/]+\/messages$/, proxy('inbox')],
    ['post', /^\/inbox\/threads\/[^/]+\/messages$/, proxy('inbox')],
    ['post', /^\/inbox\/winks\/[^/]+\/(accept|reject|open-chat)$/, proxy('inbox')],
    ['post', '/mirzo-knock/send', proxy('mirzoKnock')],
    ['get', '/vault-dev/summary', proxy('general')],
    ['get', ['/', '/index.html'], sendPublic(publicDir, 'index.html')],
    ['get', ['/login', '/vault', '/message-center', '/messages'], proxy('general')],
    ['get', '/korvel-room', sendPublic(publicDir, 'feed.html')],
    ['get', '/radar', proxy('general')],
    ['get', [...both('/post-fresh'), ...both('/post-new')], redirectWithQuery('/post/new')],
    ['get', ['/post', '/post/new', '/post/edit'], proxy('general')],
    ['get', '/post.html', redirectTo('/feed')],
    ['get', '/vault.build', redirectWithQuery('/vault')],
    ['get', '/post-edit', redirectWithQuery('/post/edit')],
    ['get', both('/original-profile-preview-v2'), redirectWithQuery('/profile')],
    ['get', ['/korvel-clips', '/mirzo-knock'], proxy('general')],
    ['get', ['/profile', '/profile/edit', '/channel', '/phone-line', '/subscriptions', '/plans', '/settings'], proxy('general')],
    ['get', ['/notifications', '/dashboard', '/console', '/discover', '/mode-select', '/signup', '/ama'], proxy('general')],
    ['all', /^\/profiles(\/|$)/, proxy('general')],
    ['all', /^\/radar\/public(\/|$)/, proxy('radarPublic')],
    ['all', /^\/feed(\/|$)/, proxy('feed')],
    ['use', ['/auth', '/posts', '/checkout', '/media', '/search', '/threads', '/presence', '/stripe'], proxy('general')],
    ['use', ['me', 'location', 'discover', 'search', 'mirzo'].map((part) => `/radar/${part}`), proxy('general')],
    ['use', '/api/korvel-tambo', proxy('general')],
    ...(settings.hasMusicService ? [['use', '/api/music/spotify', proxy('general')] satisfies Step] : []),
    ...(settings.hasPlatformApi ? [['use', PLATFORM_API, proxy('general')] satisfies Step] : []),
    ['get', '/version', buildId(appBuild)],
    ['get', '/app-build.js', buildIdScript(appBuild)],
    ['all', /^\/profile-([0-9a-fA-F]{24})$/, toProfilePreview],
    ['all', /^\/profile-owner\/([0-9a-fA-F]{24})$/, toOwnerProfile],
    ['all', /^\/channel\/[0-9a-fA-F]{24}$/, aliasChannel, proxy('general')],
    ['get', '/gateway-post/:postId', refuseFoldingPostId, relay('post')],
    ['post', '/gateway-post/:postId/comment', refuseFoldingPostId, ...json('2mb'), relay('comment')],
    ['use', '/uploads', proxy('general')],
    ['post', '/api/kt-eye-context-direct', ...json('8mb'), relay('eyeContext')],
    ['use', '/original-surfaces', redirectTo('/feed')],
    ['use', '/', oldPageToCleanRoute],

    // Everything else of ours.
    // Its version looks like a file extension, so the folder below wouldn't look for the page.
    ['get', '/korvel-room-ui-v1.1-preview', file('korvel-room-ui-v1.1-preview.html')],
    ['get', '/kt-map', file('korvel-tambo-map.html', { 'Cache-Control': 'no-store' })],
    ...Object.entries(UNLINKED_PAGES).map(([name, paths]): Step => ['get', paths.flatMap(both), file(name)]),
    ['use', '/', packed(publicDir), folder('', { extensions: ['html'] })],
    ['get', '/gateway-feed', relay('feed')],
    ['post', '/api/kt-debug/gps-direct', ...json('100kb'), relay('gpsDebug')],
    ['post', '/api/kt/command', ...json('64kb'), copilotCommand(settings)],
    ['get', both('/korvel-tambo-staging'), file('korvel-tambo-nav-working.html')],
    ...(candidateDir ? candidateSteps(candidateDir) : []),
    ['get', both('/korvel-tambo-v10'), file('korvel-tambo-v10.html')],
  ];
}

/**
 * These steps join the table only when a candidate folder is set. They stand behind the public
 * folder, so a page of the same name there is served first, and the candidate shows only where the
 * public folder has none. As late steps they have also passed noStore and cors. A new candidate
 * page needs a step of its own here, since the folder is not served as a whole, apart from its
 * styles.
 */
function candidateSteps(dir: string): Step[] {
  // A style the folder lacks walks on, because express.static falls through by default, and ends
  // at the server's not-found answer. The page steps answer HEAD requests too, as Express does for
  // `get`.
  return [
    ['get', both('/korvel-tambo-ar-drive-next'), page(dir, 'korvel-tambo-ar-drive-next.html')],
    ['get', both('/korvel-tambo-live-next'), page(dir, 'korvel-tambo-live-next.html')],
    ['use', '/styles', express.static(join(dir, 'styles'))],
  ];
}
