import { getDeviceId } from './records/device-id.ts';
import { askJson, type Asking } from './requests.ts';

/**
 * Asks the backend for something that depends on who asks, such as messages and posts. The path is the part below
 * `/api/korvel-tambo/`.
 */
export function askAsDriver<T>(path: string, asking: Asking = {}): Promise<T> {
  return askJson<T>(`/api/korvel-tambo/${path}`, { ...asking, headers: { 'X-Device-Id': getDeviceId(), ...asking.headers } });
}
