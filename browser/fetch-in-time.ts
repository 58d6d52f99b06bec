/** The co-pilot may think for more than ten seconds. Uploads and long routes say that they need more. */
const ANSWER_WITHIN_MS = 15_000;

export interface InTime extends RequestInit {
  /** From the question to the end of the answer. */
  timeoutMs?: number;
}

/**
 * The pages' one way to ask a server: none is waited for without end. What a dead spot or a server leaves unanswered
 * keeps its connection, and a browser has only six of them for all that a page asks.
 */
export function fetchInTime(address: string, { timeoutMs = ANSWER_WITHIN_MS, signal, ...init }: InTime = {}): Promise<Response> {
  const limit = AbortSignal.timeout(timeoutMs);
  // eslint-disable-next-line no-restricted-globals -- Everybody else comes through here.
  return fetch(address, { ...init, signal: signal ? eitherOf(signal, limit) : limit });
}

/** Safari has a function for this since 17.4. */
function eitherOf(...signals: AbortSignal[]): AbortSignal {
  const first = new AbortController();
  for (const signal of signals) {
    const end = () => first.abort(signal.reason);
    if (signal.aborted) end();
    signal.addEventListener('abort', end, { once: true });
  }
  return first.signal;
}
