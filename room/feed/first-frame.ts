/*
 * Primes each matching video once, now and as the page grows: it is muted, loads its metadata,
 * then seeks a little way in and pauses.
 */
import { whenReady } from '../../browser/page/ready.ts';

/** Lets each video of a card show its first frame without playing. */
export function installFirstFrames(): void {
  whenReady(() => {
    primeAll();
    // Any added node leads to a scan of the whole page; the krPrimed mark keeps finished videos
    // out of it.
    new MutationObserver(primeAll).observe(document.documentElement, { childList: true, subtree: true });
  });
}

function primeAll(): void {
  for (const video of document.querySelectorAll<HTMLVideoElement>('video.kr-video, .postcard video')) {
    if (!video.dataset.krPrimed) prime(video);
  }
}

function prime(video: HTMLVideoElement): void {
  video.dataset.krPrimed = '1';
  video.muted = true;
  // Setting the muted property doesn't write the attribute, so both are set.
  for (const name of ['muted', 'playsinline', 'webkit-playsinline']) video.setAttribute(name, '');
  video.preload = 'metadata';
  video.addEventListener(
    'loadedmetadata',
    () => {
      // Before metadata a duration is NaN, and for a stream it is infinite; neither gives a place
      // to seek to.
      if (!(video.duration > 0) || !Number.isFinite(video.duration) || video.dataset.krFirstFrameSet) return;
      video.dataset.krFirstFrameSet = '1';
      video.addEventListener('seeked', () => video.pause(), { once: true });
      // A hundredth of the length, held between 0.01 and 0.05 s: 3 s gives 0.03, 30 s gives 0.05.
      video.currentTime = Math.min(0.05, Math.max(0.01, video.duration / 100));
    },
    { once: true },
  );
  // Called last, so that the listener is in place before the metadata comes.
  video.load();
}
