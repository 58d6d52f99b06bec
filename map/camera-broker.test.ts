import { expect, test, vi } from 'vitest';
import { installCameraBroker, installEarlyCameraStart } from './camera-broker.ts';

test('whoever asks for the camera before it has an owner gets it afterwards, once', async () => {
  class MediaStream {
    getVideoTracks = () => [{ readyState: 'live' }];
  }
  const getUserMedia = vi.fn(async () => new MediaStream());
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.stubGlobal('MediaStream', MediaStream);
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('document', { getElementById: () => null });
  installEarlyCameraStart();
  expect(await window.startCamera!()).toBe(null);
  expect(getUserMedia).not.toHaveBeenCalled();
  // Installing starts the postponed request without waiting for it. The call on the next line
  // joins that start, which is why getUserMedia runs once.
  installCameraBroker();
  expect(await window.startCamera!()).toBeInstanceOf(MediaStream);
  expect(getUserMedia).toHaveBeenCalledOnce();
});
