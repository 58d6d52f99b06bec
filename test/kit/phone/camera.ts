import { hold } from './outside-work.ts';
import type { PhoneState } from './state.ts';
import { filmView } from './view.ts';

let recordedBytes = 0;

/** Recording is the browser's own and takes real time; this is how far the latest one has come. */
export const recorded = () => recordedBytes;

/** The browser's own test picture and sound, unless the driver refuses them. */
export function installCamera(state: PhoneState): void {
  const { getUserMedia } = MediaDevices.prototype;
  MediaDevices.prototype.getUserMedia = function (wanted) {
    const isRefused =
      (wanted?.video && state.refused.includes('camera')) || (wanted?.audio && state.refused.includes('microphone'));
    if (isRefused) return Promise.reject(new DOMException('Permission denied', 'NotAllowedError'));
    if (wanted?.video && state.view) return Promise.resolve(filmView(state.view));
    return hold(getUserMedia.call(this, wanted), 'camera');
  };

  // Which answer a browser gives for its test picture differs from one to the next.
  const { query } = Permissions.prototype;
  Permissions.prototype.query = async function (wanted) {
    const status = await query.call(this, wanted);
    const name = wanted.name as string;
    if (name !== 'camera' && name !== 'microphone') return status;
    return Object.defineProperty(status, 'state', { value: state.refused.includes(name) ? 'denied' : 'granted' });
  };

  const { start, stop } = MediaRecorder.prototype;
  MediaRecorder.prototype.start = function (every) {
    recordedBytes = 0;
    this.addEventListener('dataavailable', ({ data }) => (recordedBytes += data.size));
    start.call(this, every);
  };
  MediaRecorder.prototype.stop = function () {
    void hold(new Promise((resolve) => this.addEventListener('stop', resolve, { once: true })), 'recorder');
    stop.call(this);
  };
}
