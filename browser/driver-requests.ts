import { getDeviceId } from './records/device-id.ts';
import { askJson, type Asking } from './requests.ts';

/**
 * Asks the backend for something that depends on who asks, such as messages and posts. The path is the part below
 * `/api/korvel-tambo/`, or a whole one.
 */
export function askAsDriver<T>(path: string, asking: Asking = {}): Promise<T> {
  const address = path.startsWith('/') ? path : `/api/korvel-tambo/${path}`;
  return askJson<T>(address, { ...asking, headers: { 'X-Device-Id': getDeviceId(), ...asking.headers } });
}

const ANSWER_WITHIN_MS = 15_000;
/** The service has no time for it just now. */
const LATER = [408, 429];

/**
 * Tells the backend something that matters also when it arrives late. Rejects when nobody took note of it, which is worth
 * another try; null stands for a refusal, since the same would be refused again.
 */
export async function tellBackend<T extends object>(path: string, asking: Asking): Promise<T | null> {
  let status = 0;
  try {
    return await askAsDriver<T | null>(path, { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true, ...asking, onStatus: (told) => (status = told) });
  } catch (error) {
    if (status < 400 || status >= 500 || LATER.includes(status)) throw error;
    console.warn('[KT] not taken:', path, status);
    return null;
  }
}
