/*
 * Plays the boot video, zooms into it and parts a curtain over the opened drive. The video can be
 * ended by its own end, by a watch on its playing time or by a timer for one that hardly moved;
 * all go through one flag, so the zoom runs once. From there timers lead from zoom to curtain, and
 * the curtain calls the opener that was handed in. Warming up only has the browser load the video
 * early.
 */
import { byId } from '../../browser/dom.ts';
import { markBoot } from '../state/boot-marks.ts';
import { note } from '../state/diagnostics.ts';
import { drive, own } from '../state/drive.ts';

/** Of the video, in seconds. */
const TAGLINE_AT = 8;
/**
 * Compared with the video's own playing time, while the constants in milliseconds count real time
 * from when their timer is set.
 */
const OVER_AT = 10.04;
const RETRY_MS = 1200;
const GIVE_UP_MS = 6500;
const FADED_MS = 180;
const ZOOM_FADED_MS = 760;
const ZOOMED_MS = 900;
const CURTAIN_OPEN_MS = 180;

const mine = own('audioEnabled');
/**
 * Changes for an element that isn't on the page land in a throwaway object, so a missing part is
 * skipped without an error.
 */
const style = (id: string, changes: Partial<CSSStyleDeclaration>) => void Object.assign(byId(id)?.style ?? {}, changes);

export function warmIntro(): void {
  const video = byId<HTMLVideoElement>('bootVideo')!;
  try {
    video.muted = true;
    video.preload = 'auto';
    video.load();
    note('MEDIA', 'Boot video preloaded on entry');
  } catch (error) {
    note('MEDIA', 'Boot preload failed', { error: String(error) });
  }
}

let isPlaying = false;

/** Plays the intro, which opens the drive when it is over, at the latest after some seconds. */
export function playIntro(audioEnabled: boolean, open: () => void): void {
  // An impatient second tap must not open the drive twice.
  if (isPlaying) return;
  isPlaying = true;
  mine.audioEnabled = audioEnabled;
  style('bootLayer', { display: 'flex', zIndex: '40', opacity: '1' });
  style('ktEntry', { opacity: '0' });
  setTimeout(style, FADED_MS, 'ktEntry', { display: 'none' });

  const video = byId<HTMLVideoElement>('bootVideo')!;
  let isOver = false;
  const finish = () => {
    if (!isOver) zoom(video, open);
    isOver = true;
  };
  // A browser that refuses to play rejects the promise. That is only noted, since the timers below
  // try once more and then go on without the video.
  const start = (failure: string) => void video.play().catch((error: unknown) => note('MEDIA', failure, { error: String(error) }));
  restart(video);
  start('Play blocked');
  video.addEventListener('ended', finish, { once: true });

  setTimeout(() => {
    if (isOver || video.currentTime >= 1) return;
    note('MEDIA', 'Video appears stalled; forcing play retry', { currentTime: video.currentTime });
    start('Retry play failed');
  }, RETRY_MS);
  setTimeout(() => {
    if (isOver || video.currentTime >= 1.5) return;
    note('MEDIA', 'Boot video failed to advance; forcing AR transition', { currentTime: video.currentTime });
    finish();
  }, GIVE_UP_MS);
  // Runs once per frame and stops asking for frames as soon as the intro is over, whichever way it
  // ended.
  const watch = () => {
    if (isOver) return;
    if (video.currentTime >= TAGLINE_AT) style('korvelWayText', { display: 'flex' });
    if (video.currentTime >= OVER_AT) finish();
    else requestAnimationFrame(watch);
  };
  watch();
  note('MEDIA', 'Boot video started; Korvel Way appears at 8s; direct AR at 10.04', { audioEnabled });
}

function restart(video: HTMLVideoElement): void {
  video.pause();
  // Phones start a video without a fresh tap only if it is muted, and iPhones fill the screen with
  // it unless it is marked to play inline. So this comes before playing.
  video.muted = true;
  video.playsInline = true;
  video.setAttribute('webkit-playsinline', '');
  Object.assign(video.style, { display: 'block', opacity: '1', visibility: 'visible' });
  video.currentTime = 0;
  video.load();
}

function zoom(video: HTMLVideoElement, open: () => void): void {
  note('TRANSITION', 'Pupil zoom direct to AR');
  style('bootTitleWrap', { display: 'none' });
  style('korvelWayText', { display: 'none' });
  video.pause();
  video.style.transform = 'scale(22)';
  // The picture turns transparent after 760 ms, 140 ms before the curtain is called at 900.
  setTimeout(() => void (video.style.opacity = '0'), ZOOM_FADED_MS);
  setTimeout(openCurtain, ZOOMED_MS, open);
}

function openCurtain(open: () => void): void {
  style('curtainTop', { display: 'block' });
  style('curtainBottom', { display: 'block' });
  requestAnimationFrame(() => {
    style('curtainTop', { transform: 'translateY(-100%)' });
    style('curtainBottom', { transform: 'translateY(100%)' });
  });
  setTimeout(() => {
    style('bootLayer', { display: 'none' });
    byId('hud')!.classList.add('active');
    markBoot('HUD visible');
    markBoot('boot layer hidden');
    if (drive.audioEnabled) note('VOICE', 'Auto Realtime disabled on open; waiting for wake phrase/manual activation');
  }, CURTAIN_OPEN_MS);
  // Last, so that the curtain opens whatever fails.
  open();
}
