import { deviceStore } from '../../browser/storage.ts';
import { app } from '../app.ts';

const KEY = 'kt_eye_voice_muted';

export const isMuteStored = () => deviceStore.readText(KEY) === '1';

export function setMuted(isMuted: boolean): void {
  if (isMuted) deviceStore.writeText(KEY, '1');
  else deviceStore.remove(KEY);
  app()._eyeMuted = isMuted;
}
