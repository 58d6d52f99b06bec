import { findDeviceId, getDeviceId } from '../../browser/records/device-id.ts';
import { shownName, shownProfile } from '../../browser/records/driver-name.ts';
import { askJson, type Asking } from '../../browser/requests.ts';
import { deviceStore } from '../../browser/storage.ts';
import { textOf } from './record.ts';

const ID_START = 'ktd-';

/** The identity that a stored text is, or that the record in it names. */
function idIn(text: string): string {
  if (!text.includes(ID_START)) return '';
  if (text.trim().startsWith(ID_START)) return text.trim();
  try {
    const id = textOf(JSON.parse(text) ?? {}, 'deviceId', 'posterId', 'userId');
    return id.startsWith(ID_START) ? id : '';
  } catch {
    return '';
  }
}

/** The phone's identity, under whatever name it is kept; made now when it has none. */
export const currentTamboDeviceId = (): string =>
  findDeviceId('feed') || deviceStore.allTexts().map(idIn).find(Boolean) || getDeviceId();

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
