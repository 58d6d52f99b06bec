import { byId } from '../../browser/dom.ts';
import { isLive, openRearCamera } from '../../browser/media/camera.ts';
import { frameAsJpeg } from '../../browser/media/still.ts';
import { pause } from '../../lib/pause.ts';

const QUALITY = 0.8;
/** Cameras need a moment to find the light. */
const SETTLES_MS = 400;

const hasPicture = (video: HTMLVideoElement | null): video is HTMLVideoElement => isLive(video?.srcObject) && video!.videoWidth > 0;

/** A picture of the road as it is now; from a camera of its own where none is running. Null without any. */
export async function stillOfRoad(): Promise<string | null> {
  const running = ['ktEyeCameraLayer', 'camera'].map((id) => byId<HTMLVideoElement>(id)).find(hasPicture);
  if (running) return frameAsJpeg(running, QUALITY);
  let stream: MediaStream | undefined;
  try {
    stream = await openRearCamera();
    const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, srcObject: stream });
    await video.play();
    await pause(SETTLES_MS);
    return frameAsJpeg(video, QUALITY);
  } catch {
    return null;
  } finally {
    for (const track of stream?.getTracks() ?? []) track.stop();
  }
}
