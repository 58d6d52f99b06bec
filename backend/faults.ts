import type { Request, RequestHandler, Response } from 'express';

export interface ReceivedRequest {
  method: string;
  /** Below `/api/korvel-tambo`, without the query. */
  path: string;
  query: Record<string, string>;
  /** The parsed JSON; long texts such as photos are cut. */
  body: unknown;
  headers: Request['headers'];
  /** When it came, in ms. */
  at: number;
}

/**
 * - slow: answers as always, but only after so many ms
 * - status: answers with this error status
 * - hang: never answers
 * - refuse: answers with `ok` false and this error
 * - garbled: answers with something that is not JSON
 */
export type Fault = { slow: number } | { status: number } | { hang: true } | { refuse: string } | { garbled: true };

export interface Faults {
  /** The latest requests, oldest first, when the backend keeps them; map tiles are left out. */
  readonly received: ReceivedRequest[];
  /** Whether route steps carry an instruction text. Real services often send none. */
  stepInstructions: boolean;
  /**
   * Makes a path (below `/api/korvel-tambo`, such as "/route") misbehave, for the next `times` calls or until cleared.
   * A later fault for the same path replaces the earlier one.
   */
  set(path: string, fault: Fault, times?: number): void;
  /** Ends the faults of one path, or all of them. */
  clear(path?: string): void;
}

const BASE = '/api/korvel-tambo';
const MOST_RECEIVED = 500;
const LONGEST_TEXT = 10_000;

export function createFaults(keepsRequests: boolean): { faults: Faults; misbehave: RequestHandler } {
  const active = new Map<string, { fault: Fault; left: number }>();
  const faults: Faults = {
    received: [],
    stepInstructions: true,
    set: (path, fault, times = Number.POSITIVE_INFINITY) => void active.set(path, { fault, left: times }),
    clear: (path) => (path === undefined ? active.clear() : void active.delete(path)),
  };

  const misbehave: RequestHandler = (request, response, next) => {
    const path = request.path.startsWith(BASE) ? request.path.slice(BASE.length) : request.path;
    if (keepsRequests && !path.startsWith('/map/tiles/')) record(faults.received, request, path);
    const planned = active.get(path);
    if (!planned) return next();
    planned.left--;
    if (planned.left <= 0) active.delete(path);
    answerWith(planned.fault, response, next);
  };
  return { faults, misbehave };
}

function answerWith(fault: Fault, response: Response, next: () => void): void {
  if ('slow' in fault) {
    const timer = setTimeout(next, fault.slow);
    response.once('close', () => clearTimeout(timer));
  } else if ('status' in fault) {
    response.status(fault.status).json({ ok: false, error: 'planned_fault' });
  } else if ('refuse' in fault) {
    response.json({ ok: false, error: fault.refuse });
  } else if ('garbled' in fault) {
    response.type('html').send('<!doctype html><title>Not JSON</title>');
  }
  // A request that hangs is ended by whoever sent it, or when the backend closes.
}

function record(received: ReceivedRequest[], request: Request, path: string): void {
  received.push({
    method: request.method,
    path,
    query: Object.fromEntries(new URLSearchParams(request.url.split('?')[1])),
    body: shortened(request.body),
    headers: request.headers,
    at: Date.now(),
  });
  if (received.length > MOST_RECEIVED) received.shift();
}

/** A mere slice would keep the whole video in memory. */
const copyOf = (text: string) => Buffer.from(text).toString();

function shortened(body: unknown): unknown {
  if (typeof body === 'string') return body.length > LONGEST_TEXT ? `${copyOf(body.slice(0, LONGEST_TEXT))}…` : body;
  if (Array.isArray(body)) return body.map(shortened);
  if (body && typeof body === 'object') {
    return Object.fromEntries(Object.entries(body).map(([name, value]) => [name, name === 'password' ? '***' : shortened(value)]));
  }
  return body;
}
