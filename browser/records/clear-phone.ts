import { deviceStore } from '../storage.ts';
import { isSignedIn } from './driver-name.ts';
import { SONG_KEYS } from './music-lists.ts';
import { forgetSecrets } from './secrets.ts';

/** Leaves the phone as a new one, without an identity. Only songs and recordings of traffic stops stay. */
export function clearPhone(): void {
  deviceStore.clearBut(SONG_KEYS);
  forgetSecrets();
}

/** What a driver has to know before that. All that a driver has hangs on the identity, unless it is in an account. */
export function whatClearingTakes(whose: string, unlessWho: string): string {
  const things = `${whose} places, vehicles, drives and profile back`;
  const wayBack = isSignedIn() ? `Signing in again brings ${things}.` : `Nothing brings ${things} unless ${unlessWho} first.`;
  return `Only songs and recordings of traffic stops stay. ${wayBack}`;
}
