import { fetchInTime } from './fetch-in-time.ts';
import type { Turn } from './request-line.ts';

export interface Asking {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** Sent as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
  /** A request that takes longer fails. */
  timeoutMs?: number;
  /** Who stands in line for a connection, and how far back. */
  turn?: Turn;
  cache?: RequestCache;
  /** Rejects an answer with an error status, whatever its body. */
  mustSucceed?: boolean;
  /** Arrives also when the page is left meanwhile. Browsers take only short ones so. */
  outlivesPage?: boolean;
  /** Told the answer's status before its body is read. */
  onStatus?: (status: number) => void;
}

/** The browser's own messages are no words for a driver. */
const FAILURES: Record<string, string | undefined> = {
  TimeoutError: 'no answer in time',
  TypeError: 'no connection',
  SyntaxError: 'the answer made no sense',
};

/** Whether a request failed because nobody answered. */
export const isUnanswered = (error: unknown) => error instanceof Error && (error.name === 'TypeError' || error.name === 'TimeoutError');

export function inWords(error: unknown): unknown {
  const words = error instanceof Error && FAILURES[error.name];
  return words ? new Error(words, { cause: error }) : error;
}

/** Asks a service for JSON. Rejects when there is no answer in time or the answer is no JSON; its status isn't judged unless asked. */
export async function askJson<T>(address: string, asking: Asking = {}): Promise<T> {
  const { method = asking.body === undefined ? 'GET' : 'POST', body, headers, timeoutMs, turn, cache } = asking;
  try {
    const response = await fetchInTime(address, {
      method,
      cache,
      keepalive: asking.outlivesPage,
      headers: body === undefined ? headers : { 'Content-Type': 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
      timeoutMs,
      turn,
    });
    asking.onStatus?.(response.status);
    if (asking.mustSucceed && !response.ok) throw new Error(`http_${response.status}`);
    return (await response.json()) as T;
  } catch (error) {
    throw inWords(error);
  }
}
