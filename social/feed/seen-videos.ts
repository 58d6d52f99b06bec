/** The share of a video that must be on the screen for it to play; a wall tile shows enough sooner than a card. */
const SEEN = { card: 0.35, tile: 0.18 };
/** Screens around the visible one whose videos are loaded. */
const NEAR = '100% 0px';

const shareFor = (video: Element) => (video.matches('.ke-loop-video') ? SEEN.tile : SEEN.card);

/** Plays the videos that are seen, loads those next to them, and lets go of all others. */
const seen = new IntersectionObserver(
  (reports) => {
    for (const { target, intersectionRatio } of reports) {
      const video = target as HTMLVideoElement;
      // A phone that saves power may refuse; the poster stays.
      if (intersectionRatio > shareFor(video)) void video.play().catch(() => {});
      else {
        video.pause();
        if (!video.muted) setSound(video, false);
      }
    }
  },
  { threshold: [0, SEEN.tile, SEEN.card, 0.75] },
);

const near = new IntersectionObserver(
  (reports) => {
    for (const { target, isIntersecting } of reports) {
      const video = target as HTMLVideoElement;
      if (isIntersecting) video.preload = 'auto';
      else if (video.preload !== 'none') {
        video.preload = 'none';
        // Frees the player and its memory; asked to load, browsers would fetch it again at once.
        video.setAttribute('src', video.getAttribute('src')!);
      }
    }
  },
  { rootMargin: NEAR },
);

function setSound(video: HTMLVideoElement, isOn: boolean): void {
  video.muted = !isOn;
  video.parentElement!.dataset['sound'] = isOn ? 'on' : 'off';
}

export function silenceVideos(): void {
  for (const video of watched) if (!video.muted) setSound(video, false);
}

/** One video at a time is heard. */
export function toggleSound(video: HTMLVideoElement): void {
  const wasMuted = video.muted;
  silenceVideos();
  if (wasMuted) setSound(video, true);
}

let watched = new Set<HTMLVideoElement>();

/** Called after every drawing: videos that have gone are let go, new ones are watched. */
export function watchVideos(): void {
  const present = new Set(document.querySelectorAll<HTMLVideoElement>('#feed video'));
  for (const video of watched) {
    if (present.has(video)) continue;
    seen.unobserve(video);
    near.unobserve(video);
  }
  for (const video of present) {
    if (watched.has(video)) continue;
    seen.observe(video);
    near.observe(video);
  }
  watched = present;
}
