import type { ClientRequest, IncomingMessage } from 'node:http';
import type { Request, RequestHandler, Response } from 'express';
import { createProxyMiddleware, type Plugin } from 'http-proxy-middleware';
import type { BackendConnection } from './connection.ts';
import { answerFailure } from '../failure-pages.ts';
import { withoutSecrets } from '../log.ts';
import { leadsAstray } from './stray-paths.ts';

const tagged = (name: string, tag = name) => ({
  tag: `[gateway][${tag}]`,
  errorTag: `[gateway] ${name} error:`,
  error: 'bad_gateway',
});

/** All of them behave alike; log lines and failures name the one that was taken. */
const PROXIES = {
  general: tagged('proxy', 'proxyReq'),
  auth: tagged('authProxy'),
  push: tagged('pushProxy'),
  notifications: tagged('notificationsProxy'),
  vault: tagged('vaultProxy'),
  wallet: { tag: '[gateway][wallet]', errorTag: '[gateway][wallet] proxy error:', error: 'wallet_proxy_failed' },
  gifts: tagged('giftsProxy'),
  sessions: tagged('sessionsProxy'),
  friendships: tagged('friendshipsProxy'),
  inbox: tagged('inboxProxy'),
  mirzoKnock: tagged('mirzoKnockProxy'),
  radarPublic: tagged('radarPublicProxy'),
  feed: tagged('feedProxy'),
};

type ProxyName = keyof typeof PROXIES;

/** Hands out the proxies by name. They pass requests and replies on unread, and unchanged but for `Host`. */
export function proxiesTo({ target, agent }: BackendConnection, publicDir: string): (name: ProxyName) => RequestHandler {
  const forward = createProxyMiddleware<Request, Response>({
    target,
    changeOrigin: true,
    agent,
    ejectPlugins: true,
    plugins: [passOnExactly(publicDir)],
  });
  return (name) => (req, res, next) => {
    if (leadsAstray(req.originalUrl)) return void res.sendStatus(400);
    // A step before may have chosen another path.
    res.locals.backendPath ??= req.originalUrl;
    res.locals.proxy = name;
    logForwarding(name, req, res);
    // The library would parse the address again and tidy it. The true path is set on the way out, so the head
    // must not leave before: it would with this header, which Node has answered already.
    req.url = '/';
    delete req.headers.expect;
    // Web sockets aren't passed on. A backend that agreed to one would leave the caller waiting.
    delete req.headers.upgrade;
    return forward(req, res, next);
  };
}

function logForwarding(name: ProxyName, req: Request, res: Response): void {
  const incoming = withoutSecrets(req.originalUrl);
  const start = name === 'wallet' ? `${req.method} ${incoming}` : `method=${req.method} incoming=${incoming}`;
  console.log(`${PROXIES[name].tag} ${start} forwarding=${withoutSecrets(res.locals.backendPath)}`);
}

const passOnExactly = (publicDir: string): Plugin<Request, Response> => (server) => {
  // The library calls a DELETE without a length empty. On a connection that stays open, its streamed body
  // would then reach the backend as the next request.
  const library = server as unknown as { webPasses: Array<() => void> };
  library.webPasses = library.webPasses.filter(({ name }) => name !== 'deleteLength');

  server.on('proxyReq', (toBackend: ClientRequest, req, res) => {
    toBackend.path = res.locals.backendPath;
    // The client has its answer or has left. What is left of its body must not block its connection.
    res.on('close', () => {
      req.unpipe().resume();
      toBackend.destroy();
    });
  });
  server.on('proxyRes', (reply: IncomingMessage, _req, res) => {
    reply.on('error', (error) => fail(error, res, publicDir));
    res.locals.reply = reply;
    if (!isWholeHead(reply)) refuse(reply);
    // These speak of the backend's connection, not of the phone's, which should stay open. Trailers stay behind.
    delete reply.headers.connection;
    delete reply.headers['keep-alive'];
    delete reply.headers.trailer;
  });
  server.on('error', (error, _req, res) => fail(error, res as Response, publicDir));
};

/** Whether an answer's head can be passed on. With another one, Node would end the whole process. */
const isWholeHead = ({ statusCode = 0, statusMessage = '' }: IncomingMessage) => statusCode >= 200 && !/\p{Cc}/u.test(statusMessage);

function refuse(reply: IncomingMessage): void {
  reply.destroy(new Error(`answered with status ${reply.statusCode}`));
  // The library takes over what is there, whatever has become of it.
  Object.assign(reply, { statusCode: 502, statusMessage: '', headers: {} });
}

function fail(error: NodeJS.ErrnoException, res: Response, publicDir: string): void {
  if (res.destroyed || res.writableEnded) return;
  const { errorTag, error: code } = PROXIES[res.locals.proxy as ProxyName];
  console.error(`${errorTag} ${error.message || error.code}`);
  if (res.headersSent) return void res.destroy();
  // What is left of a broken answer would follow ours, and its headers speak of it.
  const reply = res.locals.reply as IncomingMessage | undefined;
  reply?.unpipe(res);
  for (const name of Object.keys(reply?.headers ?? {})) res.removeHeader(name);
  res.status(502);
  answerFailure(publicDir, 'no-answer.html', res, () => res.json({ ok: false, error: code }));
}
