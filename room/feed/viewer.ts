import { byId } from '../../browser/dom.ts';
import { deviceStore } from '../../browser/storage.ts';
import { keptValues, MODE_KEY } from '../session.ts';
import { modeAvatarFallback } from './pictures.ts';

/** The comment sheet, and the post that it is open for. */
export const SHEET_ID = 'feedSpeakSheet';

/** The viewer as their comments on this device name them. */
export const feedViewerName = (): string => keptValues('name').find(Boolean) ?? 'User';

export function feedViewerAvatar(): string {
  const mode = (byId(SHEET_ID)?.dataset.mode ?? deviceStore.readText(MODE_KEY) ?? '').toLowerCase() || 'social';
  const profile = keptValues('profile').find(Boolean);
  return keptValues('picture').find(Boolean) ?? (profile ? `/profiles/avatar/${encodeURIComponent(profile)}` : modeAvatarFallback(mode));
}
