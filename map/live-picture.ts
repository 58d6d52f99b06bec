import { isLive } from '../browser/media/camera.ts';
import { byId } from '../browser/dom.ts';
import { labelControls } from './surface.ts';

/** The page's style hides the map only under this class, so a driver whose camera shows nothing keeps the map. */
const LIVE = 'kt-eye-live';

function showsPicture(video: HTMLVideoElement): boolean {
  const { srcObject, paused, readyState } = video;
  // A muted track is one whose camera sends nothing just now: another app took it, or the phone slept.
  const isSending = isLive(srcObject) && srcObject.getVideoTracks().some((track) => !track.muted);
  return isSending && !paused && readyState >= HTMLMediaElement.HAVE_CURRENT_DATA;
}

export function checkPicture(): void {
  const video = byId<HTMLVideoElement>('ktEyeCamera');
  document.body.classList.toggle(LIVE, video !== null && showsPicture(video));
  labelControls();
}

/** Keeps the class true for as long as the video shows this stream. */
export function watchPicture(video: HTMLVideoElement, stream: MediaStream): void {
  for (const event of ['playing', 'pause', 'emptied', 'ended']) video.addEventListener(event, checkPicture);
  for (const track of stream.getVideoTracks()) {
    for (const event of ['ended', 'mute', 'unmute']) track.addEventListener(event, checkPicture);
  }
  checkPicture();
}
