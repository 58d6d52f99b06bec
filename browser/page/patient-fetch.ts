import { pause } from '../../lib/pause.ts';
import { fetchInTime, type InTime } from '../fetch-in-time.ts';
import { isConnected } from './leave-page.ts';

/** Without a byte for so long, the connection may have died: that comes without a word, too. */
const SILENCE_MS = 5000;
/** What was asked before a dead spot may never come, though all else does. A slow server gets twice the time at the next try. */
const STALLED_MS = 30_000;
const LOOK_MS = 1000;

export type Get = (address: string) => Promise<Response>;

/** Another try would bring the same. */
export class NotToBeHad extends Error {}

/**
 * Fetches something for as long as anything arrives, and once more where the network broke off; what had arrived then comes
 * from the web view's own cache. Answers null when there is no connection, or when it isn't wanted any more.
 */
export async function fetchPatiently<T>(work: (get: Get) => Promise<T>, isWanted: () => boolean): Promise<T | null> {
  for (let patience = STALLED_MS; isWanted(); patience *= 2) {
    const trial = new AbortController();
    const ended = new Promise<never>((_, reject) => trial.signal.addEventListener('abort', () => reject(trial.signal.reason as Error)));
    let heardAt = Date.now();
    let isLost = false;
    const hear = () => void (heardAt = Date.now());
    const isSilent = (ms = SILENCE_MS) => Date.now() - heardAt >= ms;
    const watch = async () => {
      while (!trial.signal.aborted) {
        await pause(LOOK_MS);
        isLost = isSilent() && !(await isConnected()) && isSilent();
        if (isLost || !isWanted() || isSilent(patience)) trial.abort();
      }
    };
    void watch();
    try {
      return await Promise.race([work((address) => fetchAnswer(address, { signal: trial.signal, silenceMs: patience, hear })), ended]);
    } catch (error) {
      if (error instanceof NotToBeHad) throw error;
      if (isLost || !isWanted() || !(await isConnected())) return null;
    } finally {
      trial.abort();
    }
    await pause(LOOK_MS);
  }
  return null;
}

async function fetchAnswer(address: string, inTime: InTime): Promise<Response> {
  const answer = await fetchInTime(address, { ...inTime, turn: 'page' });
  // A server that is just being started again says so by these.
  if (answer.status >= 500) throw new Error(`${address}: ${answer.status}`);
  if (answer.status >= 400) throw new NotToBeHad(`${address}: ${answer.status}`);
  return answer;
}
