import { hold } from './outside-work.ts';
import type { PhoneState } from './state.ts';

/** The browser's own test picture and sound, unless the driver refuses them. */
export function installCamera(state: PhoneState): void {
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = function (wanted) {
    const isRefused =
      (wanted?.video && state.refused.includes('camera')) || (wanted?.audio && state.refused.includes('microphone'));
    if (isRefused) return Promise.reject(new DOMException('Permission denied', 'NotAllowedError'));
    return hold(getUserMedia.call(this, wanted), 'camera');
  };
}
