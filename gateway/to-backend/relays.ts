import type { Request, RequestHandler, Response } from 'express';
import { leadsAstray } from './stray-paths.ts';

interface Relay {
  /** What the backend is asked: path and query, and the request. */
  call(req: Request): { path: string } & RequestInit;
  /** Logs the backend's address before each call. */
  log?: string;
  failure: Failure;
}

export interface Failure {
  log?: string;
  status: number;
  error: string;
  /** The answer's field that carries the error's message. */
  field?: 'detail' | 'message';
}

const RELAYS = {
  post: {
    call: (req) => ({ path: postPath(req), headers: identityOf(req) }),
    log: '[gateway][gateway-post:get]',
    failure: { log: '[gateway][gateway-post:get][error]', status: 500, error: 'gateway_post_get_error' },
  },
  comment: {
    call: (req) => ({ path: `${postPath(req)}/comment`, ...jsonOf(req, identityOf(req)) }),
    log: '[gateway][gateway-post:comment]',
    failure: { log: '[gateway][gateway-post:comment][error]', status: 500, error: 'gateway_post_comment_error' },
  },
  eyeContext: {
    call: (req) => ({ path: '/api/korvel-eye/context', ...jsonOf(req) }),
    failure: {
      log: '[KT EYE CONTEXT DIRECT PROXY EARLY ERROR]',
      status: 502,
      error: 'kt_eye_context_direct_proxy_failed',
      field: 'detail',
    },
  },
  feed: {
    call: (req) => ({ path: `/feed${writtenOut(req.query)}`, headers: { Accept: 'application/json', ...identityOf(req) } }),
    failure: { status: 500, error: 'gateway_feed_failed', field: 'message' },
  },
  gpsDebug: {
    call: (req) => ({ path: '/api/kt-debug/gps-direct', ...jsonOf(req) }),
    failure: { log: '[KT GPS DEBUG PROXY ERROR]', status: 502, error: 'debug_proxy_failed', field: 'message' },
  },
} satisfies Record<string, Relay>;

/** Hands out the relays by name: each asks the backend with a request of its own and answers with the reply's text. */
export function relaysTo(apiTarget: string): (name: keyof typeof RELAYS) => RequestHandler {
  return (name) => {
    const { call, log, failure }: Relay = RELAYS[name];
    return async (req, res) => {
      try {
        const { path, ...request } = call(req);
        const address = new URL(path, apiTarget);
        if (log) console.log(`${log} target=${address}`);
        const reply = await fetch(address, { ...request, signal: whileWanted(res) });
        answerText(res, reply.status, reply.headers.get('content-type') ?? 'application/json', await reply.text());
      } catch (error) {
        answerFailure(res, failure, error);
      }
    };
  };
}

/** Time for the backend to finish what a phone sent as it left the page. */
const FINISH_MS = 60_000;

/** Ends a call that the backend doesn't answer, but only once nobody waits for it. */
export function whileWanted(res: Response): AbortSignal {
  const unwanted = new AbortController();
  res.on('close', () => {
    if (!res.writableFinished) setTimeout(() => unwanted.abort(), FINISH_MS).unref();
  });
  return unwanted.signal;
}

/** The type is set first: the text then goes out with the charset that it has by now. */
export function answerText(res: Response, status: number, type: string | undefined, body: string): void {
  // Phones would go on waiting for the answer after it.
  if (status < 200) throw new Error(`answered with status ${status}`);
  if (type) res.set('Content-Type', type);
  res.status(status).send(body);
}

export function answerFailure(res: Response, { log, status, error, field }: Failure, cause: unknown): void {
  if (log) console.error(log, cause);
  const message = (cause as Error).message || 'unknown_error';
  // The answer that failed may have left another type.
  res.status(status).type('json').json({ ok: false, error, ...(field && { [field]: message }) });
}

function identityOf(req: Request): Record<string, string> {
  const names = ['Authorization', 'X-User-Id', 'X-User-Role'];
  return Object.fromEntries(names.map((name) => [name, req.get(name) ?? '']));
}

/** Without a JSON body there is nothing parsed, and the backend gets an empty object. */
function jsonOf(req: Request, headers: Record<string, string> = {}): RequestInit {
  return { method: 'POST', headers: { 'Content-Type': 'application/json', ...headers }, body: JSON.stringify(req.body ?? {}) };
}

/** Each parameter once; one that was given several times has its values joined by commas. */
function writtenOut(query: Request['query']): string {
  const fields = new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]));
  return fields.size ? `?${fields}` : '';
}

const postId = (req: Request) => String(req.params.postId).trim();

const postPath = (req: Request) => `/feed/${encodeURIComponent(postId(req))}`;

/** Some ids are folded away, here or by the backend: the call would reach another path, with the caller's credentials. */
export const refuseFoldingPostId: RequestHandler = (req, res, next) => {
  if (!postId(req) || leadsAstray(postPath(req))) res.sendStatus(400);
  else next();
};
