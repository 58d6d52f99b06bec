import { findDeviceId, getDeviceId } from '../../browser/device-id.ts';
import { shownName, shownProfile } from '../../browser/driver-name.ts';
import { askJson, type Asking } from '../../browser/requests.ts';
import { textOf } from './record.ts';

/** The phone's identity; made now when it has none. */
export const currentTamboDeviceId = (): string => findDeviceId('feed') || getDeviceId();

/** The driver who uses the feed, as comments name them. */
export function currentTamboProfile(): { name: string; avatar: string } {
  return { name: shownName(), avatar: textOf(shownProfile() ?? {}, 'avatar', 'avatarUrl', 'avatarBase64') };
}

const ANSWERS_WITHIN_MS = 20_000;

export interface Reply {
  ok?: boolean;
  detail?: string;
  error?: string;
}

/** Asks the backend as this driver. Null for an answer that makes no sense; rejects without one. */
export const askFeed = <T extends Reply>(path: string, asking: Asking = {}): Promise<T | null> =>
  askJson<T | null>(`/api/korvel-tambo/${path}`, {
    timeoutMs: ANSWERS_WITHIN_MS,
    cache: 'no-store',
    ...asking,
    headers: { 'X-Device-Id': currentTamboDeviceId() },
  }).catch((error: Error) => {
    if (error.cause instanceof SyntaxError) return null;
    throw error;
  });
