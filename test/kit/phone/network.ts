/*
 * Wraps `fetch` and the body readers of `Response` so that the simulated clock waits for real
 * replies, then adds the delay or the loss that the test has set. The request goes out at once,
 * and its delay is slept in simulated time after the real reply is in.
 */
import { sleep } from './clock.ts';
import { hold } from './outside-work.ts';
import type { PhoneState } from './state.ts';

const aborted = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    const give = () => reject(signal.reason);
    if (signal.aborted) give();
    else signal.addEventListener('abort', give);
  });

/** Replies take no simulated time, or exactly as much as the test says, and get lost where it says so. */
export function installNetwork(state: PhoneState): void {
  const nativeFetch = window.fetch.bind(window);
  window.fetch = async (what, options) => {
    const request = what instanceof Request ? what : { url: String(what), signal: null };
    const { pathname } = new URL(request.url, location.href);
    const reply = await hold(nativeFetch(what, options), pathname);
    const delay = Object.entries(state.delays).find(([part]) => pathname.includes(part))?.[1];
    const signal = options?.signal ?? request.signal;
    // The server has already answered by now, so what a lost POST did there stays done. Each loss
    // takes one off the count.
    const lost = Object.keys(state.losses).find((part) => pathname.includes(part) && state.losses[part]! > 0);
    if (lost && options?.method === 'POST') {
      state.losses[lost]! -= 1;
      throw new TypeError('Failed to fetch');
    }
    if (delay) await Promise.race([sleep(delay * 1000), ...(signal ? [aborted(signal)] : [])]);
    return reply;
  };
  for (const read of ['arrayBuffer', 'blob', 'formData', 'json', 'text'] as const) {
    const native = Response.prototype[read] as () => Promise<unknown>;
    Response.prototype[read] = function (this: Response) {
      return hold(native.call(this), `${read} of ${this.url}`) as Promise<never>;
    };
  }
}
