/*
 * Sends the page's JSON requests to the backend and publishes the client as kt2().api. The
 * shorthands all end in request, which settles headers and body once and then loops: send makes
 * one attempt under a time limit, read turns the answer into data or throws Refused, and the kind
 * of error decides whether a pause and another attempt follow. The token is looked up once for
 * each request, so further attempts carry the same one.
 */
import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { pause } from '../../lib/pause.ts';

interface Options {
  method?: string;
  /** Sent as JSON; text goes as it is. */
  body?: unknown;
  params?: Record<string, string> | null;
  headers?: Record<string, string>;
  /** Milliseconds for each attempt. */
  timeout?: number;
  /** Further attempts. A caller who names them for a POST says that it may arrive twice. */
  retries?: number;
  /** Hands the unread answer over, whatever its status. */
  raw?: boolean;
}

interface Answer {
  ok: boolean;
  status: number;
  data?: unknown;
  response?: Response;
}

export interface ApiClient {
  request(endpoint: string, options?: Options): Promise<Answer>;
  get(endpoint: string, params?: Options['params'], options?: Options): Promise<Answer>;
  post(endpoint: string, body?: unknown, options?: Options): Promise<Answer>;
  put(endpoint: string, body?: unknown, options?: Options): Promise<Answer>;
  delete(endpoint: string, params?: Options['params'], options?: Options): Promise<Answer>;
  getAuthToken(): string;
  setAuthToken(token: string): void;
}

class Refused extends Error {
  constructor(
    readonly status: number,
    readonly data: Record<string, unknown>,
  ) {
    super(typeof data['message'] === 'string' && data['message'] ? data['message'] : `HTTP ${status}`);
  }
}

const TOKEN_KEY = 'kt_auth_token';
const LONGEST_PAUSE_MS = 8000;

function getAuthToken(): string {
  const { KT } = window as { KT?: { auth?: { getToken?: () => string } } };
  // An empty token from the page falls through to the stored one. setAuthToken writes only the
  // stored one, so a token that KT.auth gives goes on winning over it.
  return KT?.auth?.getToken?.() || deviceStore.readText(TOKEN_KEY) || '';
}

function addressOf(endpoint: string, params: Options['params']): string {
  if (!params) return endpoint;
  // '/x?a=1' with { b: '2' } becomes '/x?a=1&b=2'.
  return `${endpoint}${endpoint.includes('?') ? '&' : '?'}${new URLSearchParams(params)}`;
}

/** Sends once. The answer's body may take as long again as its head. */
async function send(address: string, init: RequestInit, timeout: number): Promise<Response> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), timeout);
  try {
    return await fetchInTime(address, { ...init, signal: limit.signal, timeoutMs: 2 * timeout });
  } catch (error) {
    // The abort alone tells our own time limit from other failures. Neither error is a Refused, so
    // both count as worth repeating.
    throw limit.signal.aborted ? new Error('Request timeout', { cause: error }) : error;
  } finally {
    // Left running, the timer would abort the signal while read may still be busy with the body.
    clearTimeout(timer);
  }
}

async function read(response: Response): Promise<Answer> {
  const { ok, status } = response;
  const data: unknown = await response.json().catch(() => null);
  // A body that isn't JSON has become null by here, and Refused looks into its data, so it needs
  // an object.
  if (!ok) throw new Refused(status, (data ?? {}) as Record<string, unknown>);
  return { ok, status, data };
}

/** What was refused for good will be refused again. */
const isWorthRepeating = (error: unknown) => !(error instanceof Refused) || error.status >= 500 || error.status === 408 || error.status === 429;

async function request(endpoint: string, options: Options = {}): Promise<Answer> {
  const { method = 'GET', body, params, headers, timeout = 10_000, raw = false } = options;
  // Another POST may be another purchase.
  const { retries = method === 'POST' ? 0 : 1 } = options;
  const token = getAuthToken();
  // Zero and false count as a body and are sent as JSON. A GET gets none, because fetch throws
  // when given one.
  const hasBody = body !== undefined && body !== null && body !== '' && method !== 'GET';
  const init: RequestInit = {
    method,
    headers: {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      ...headers,
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    credentials: 'same-origin',
    ...(hasBody && { body: typeof body === 'string' ? body : JSON.stringify(body) }),
  };
  for (let attempt = 0; ; attempt += 1) {
    try {
      const response = await send(addressOf(endpoint, params), init, timeout);
      // A raw answer never becomes a Refused, so even a 503 goes straight to the caller without
      // another attempt.
      return raw ? { ok: response.ok, status: response.status, response } : await read(response);
    } catch (error) {
      // With one retry, a 503 is repeated after attempt 0 and thrown after attempt 1, while a 404
      // is thrown at once.
      if (attempt >= retries || !isWorthRepeating(error)) throw error;
      // The pauses are 1, 2 and 4 seconds, then 8 for every further one.
      await pause(Math.min(1000 * 2 ** attempt, LONGEST_PAUSE_MS));
    }
  }
}

/** The one-page app's way to the backend. */
export function installApiClient(): void {
  kt2().api = {
    request,
    // The options come last here and in the other shorthands, so a method or params named in them
    // win.
    get: (endpoint, params, options) => request(endpoint, { method: 'GET', params, ...options }),
    post: (endpoint, body, options) => request(endpoint, { method: 'POST', body, ...options }),
    put: (endpoint, body, options) => request(endpoint, { method: 'PUT', body, ...options }),
    delete: (endpoint, params, options) => request(endpoint, { method: 'DELETE', params, ...options }),
    getAuthToken,
    setAuthToken: (token) => void deviceStore.writeText(TOKEN_KEY, token),
  };
  console.log('[KT2] API client initialized');
}
