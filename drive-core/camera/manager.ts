/*
 * Opens, shares and releases the camera stream behind the page's picture. A request first waits
 * for one already running, then reuses a live stream, and only then releases the old one and works
 * through the constraints until one opens. The governor is told of each newly opened stream so
 * that it knows which camera is in use. Stream and flags live in one object, which is also put on
 * the window.
 */
import { isLive } from '../../browser/media/camera.ts';
import { byId } from '../../browser/dom.ts';
import { pause } from '../../lib/pause.ts';
import { note } from '../state/diagnostics.ts';

const LOOK_AGAIN_MS = 50;
const say = (message: string, data?: object) => note('CAMERA', message, data);

export const cameraPicture = () => byId<HTMLVideoElement>('camera');

/** Plays a stream in the page's camera picture. Phones may refuse to play until they are touched. */
export async function attach(video: HTMLVideoElement, stream: MediaStream): Promise<void> {
  // Setting a stream anew makes the element load from the start, so the same one is left in place.
  if (video.srcObject !== stream) video.srcObject = stream;
  await video.play();
}

/**
 * Gives back the constraints that worked along with the stream. When all are refused, or the chain
 * is empty, it throws.
 */
async function openFirst(chain: readonly MediaStreamConstraints[]): Promise<[MediaStream, MediaStreamConstraints]> {
  for (const constraints of chain) {
    try {
      return [await navigator.mediaDevices.getUserMedia(constraints), constraints];
    } catch (error) {
      say('Constraint failed, trying next', { error: String(error).slice(0, 60) });
    }
  }
  throw new Error('camera_unavailable');
}

/** The one owner of the stream in the page's camera picture. */
export const cameraManager = {
  stream: null as MediaStream | null,
  active: false,
  acquiring: false,

  async acquire(wanted: MediaStreamConstraints | readonly MediaStreamConstraints[], reason = 'acquire'): Promise<MediaStream | null> {
    if (cameraManager.acquiring) {
      say('Acquire already in progress, waiting...');
      // Whoever waits gets what the first request left behind: its stream, or null if it failed.
      // Only the first caller sees the error.
      while (cameraManager.acquiring) await pause(LOOK_AGAIN_MS);
      return cameraManager.stream;
    }
    cameraManager.acquiring = true;
    try {
      const video = cameraPicture();
      if (!video) {
        say('No video element found');
        return null;
      }
      // A live stream is handed out whatever constraints were wanted now.
      if (cameraManager.isLive()) {
        say('Reusing existing live stream', { reason });
        await attach(video, cameraManager.stream!).catch(() => {});
        cameraManager.active = true;
        return cameraManager.stream;
      }
      cameraManager.release();
      const [stream, constraints] = await openFirst([wanted].flat());
      cameraManager.stream = stream;
      cameraManager.active = true;
      await attach(video, stream).catch((error: unknown) => say('Video play failed', { error: String(error) }));
      // Comes after opening, because device labels are readable only once the camera is permitted.
      // A failure in there is caught and can't cost the caller the stream.
      await tellGovernor(stream);
      say('Stream acquired', { reason, constraints: JSON.stringify(constraints).slice(0, 80) });
      return stream;
    } catch (error) {
      say('Acquire failed', { reason, error: String(error) });
      cameraManager.release();
      throw error;
    } finally {
      // Also runs after the early returns and the error. If the flag stayed set, later callers
      // would wait forever.
      cameraManager.acquiring = false;
    }
  },
  release(reason = 'release'): void {
    const tracks = cameraManager.stream?.getTracks() ?? [];
    for (const track of tracks) track.stop();
    if (cameraManager.stream) say('Stream released', { tracks: tracks.length, reason });
    cameraManager.stream = null;
    cameraManager.active = false;
    const video = cameraPicture();
    if (video) video.srcObject = null;
  },
  getStream: (): MediaStream | null => (cameraManager.isLive() ? cameraManager.stream : null),
  // The inner call is the imported check, not this member, so it doesn't call itself.
  isLive: (): boolean => isLive(cameraManager.stream),
  // The tracks keep running, so resuming needs no new stream.
  pause(): void {
    cameraPicture()?.pause();
    cameraManager.active = false;
    say('Stream paused');
  },
  resume(): void {
    const video = cameraPicture();
    if (!video || !cameraManager.stream) return;
    attach(video, cameraManager.stream).catch(() => {});
    cameraManager.active = true;
  },
};

async function tellGovernor(stream: MediaStream): Promise<void> {
  const governor = window.KTCameraGovernor;
  if (!governor) return;
  try {
    await governor.refresh();
    const { deviceId } = stream.getVideoTracks()[0]!.getSettings();
    governor.activeDeviceId = deviceId ?? governor.activeDeviceId;
    // Fills in the open camera only if the refresh found no normal one.
    governor.normalDeviceId ??= deviceId ?? null;
  } catch (error) {
    say('Post-acquire governor sync failed', { error: String(error) });
  }
}

export function installCameraManager(): void {
  window.KTCameraManager = cameraManager;
}
