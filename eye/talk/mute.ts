/*
 * Keeps the mute choice in device storage, as '1' or no entry, and mirrors it in _eyeMuted.
 */
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';

const KEY = 'kt_eye_voice_muted';

export const isMuteStored = () => deviceStore.readText(KEY) === '1';

export function setMuted(isMuted: boolean): void {
  if (isMuted) deviceStore.writeText(KEY, '1');
  else deviceStore.remove(KEY);
  kt2()._eyeMuted = isMuted;
}
