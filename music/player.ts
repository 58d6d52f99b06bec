import { loadAudioFromIDB } from '../browser/media/audio-files.ts';
import { quieter } from '../browser/media/quieter.ts';
import { byId } from '../browser/dom.ts';
import { musicLibrary, recentSongs } from '../browser/records/music-lists.ts';
import { isLocal, type Track, withRecent } from '../lib/media/music.ts';
import { afterEnd, indexAfter, indexBefore, type Repeat } from '../lib/media/play-queue.ts';
import { showFailure } from '../ui/toast.ts';

declare global {
  interface Window {
    /** Told whenever a song begins, where somebody wants to know. */
    ktMusicPublishState?: () => void;
  }
  interface WindowEventMap {
    'kt:navigation:speaking': Event;
    'kt:navigation:silent': Event;
  }
}

/** What plays and how. It lives as long as the page, and each visit starts from these values. */
export const player = {
  queue: [] as Track[],
  /** −1 without a queue. */
  index: -1,
  current: null as Track | null,
  isPlaying: false,
  /** From the start of a song until the queue has come to its end. */
  isUnderway: false,
  shuffle: false,
  repeat: 'none' as Repeat,
  volume: 0.7,
  autoLower: true,
};

const LOWERED = 0.2;

export const output = byId<HTMLAudioElement>('musicOutput')!;

const loudness = quieter(output);

const watchers = new Set<() => void>();
/** Tells every change of what plays, but not how far it has come: `output` tells that itself. */
export const watchPlayer = (watcher: () => void) => void watchers.add(watcher);
export const playerChanged = () => watchers.forEach((tell) => tell());

/** Where the output takes a local song's bytes from. */
let address = '';
/** Counts what was begun, so that a song whose bytes come late can tell that nobody waits for it any more. */
let begun = 0;
/** The volume from before a spoken direction. */
let savedVolume: number | null = null;
/** The current song can't be heard. Another try begins at its start. */
let isLost = false;

function silence(): void {
  begun++;
  isLost = false;
  output.pause();
  output.removeAttribute('src');
  output.load();
  URL.revokeObjectURL(address);
  address = '';
}

const setPlaying = (isPlaying: boolean) => {
  player.isPlaying = isPlaying;
  playerChanged();
};

/** A platform that refuses to start lets the driver tap again. */
const start = () => void (loudness.isHeldBack() || output.play().catch(() => {}));

const addToRecent = (track: Track) => recentSongs.write(withRecent(recentSongs.read(), track));

export async function playTrack(track: Track | undefined): Promise<void> {
  if (!track) return;
  silence();
  const own = begun;
  player.current = track;
  player.isUnderway = true;
  addToRecent(track);
  setPlaying(true);
  window.ktMusicPublishState?.();

  const audio = isLocal(track) ? await loadAudioFromIDB(track.id) : null;
  if (own !== begun) return;
  if (isLocal(track) && !audio) return giveUp(`Audio not found — please re-import: ${track.title}`);
  if (audio) address = URL.createObjectURL(audio);
  output.src = address || (track.url ?? '');
  output.volume = player.volume;
  if (player.isPlaying) start();
}

function giveUp(reason: string): void {
  isLost = true;
  showFailure(reason);
  setPlaying(false);
}

export function setQueue(tracks: Track[], index = 0): void {
  player.queue = tracks;
  player.index = index;
  void playTrack(tracks[index]);
}

export function clearQueue(): void {
  silence();
  Object.assign(player, { queue: [], index: -1, current: null, isUnderway: false });
  setPlaying(false);
}

/** Pauses and resumes; without a song it starts the library. */
export function togglePlay(): void {
  if (!player.current) {
    const library = musicLibrary.read();
    if (library.length) setQueue(library);
  } else if (player.isPlaying) {
    pause();
  } else {
    resume();
  }
}

function pause(): void {
  loudness.stay();
  output.pause();
  setPlaying(false);
}

function resume(): void {
  if (!player.current) return;
  if (isLost) return void playTrack(player.current);
  player.isUnderway = true;
  setPlaying(true);
  if (output.hasAttribute('src')) start();
}

const place = () => ({ index: player.index, length: player.queue.length, shuffle: player.shuffle });

function playAt(index: number): void {
  player.index = index;
  void playTrack(player.queue[index]);
}

export function playNext(): void {
  if (player.queue.length) playAt(indexAfter(place()));
}

export function playPrev(): void {
  if (!player.queue.length) return;
  const index = indexBefore(place(), output.currentTime);
  if (index === null) output.currentTime = 0;
  else playAt(index);
}

function goOn(): void {
  const then = afterEnd(place(), player.repeat);
  if (then === 'next') return playNext();
  if (then === 'again') {
    output.currentTime = 0;
    return start();
  }
  player.isUnderway = false;
  setPlaying(false);
}

export function setVolume(volume: number): void {
  player.volume = volume;
  output.volume = volume;
  // What the driver sets meanwhile is what comes back.
  if (savedVolume !== null) savedVolume = volume;
}

function lower(): void {
  if (!player.autoLower || !player.isPlaying) return;
  savedVolume ??= output.volume;
  loudness.lower(Math.min(output.volume, LOWERED));
}

function raise(): void {
  if (savedVolume === null) return;
  loudness.raise(savedVolume);
  savedVolume = null;
}

export function installPlayer(): void {
  output.volume = player.volume;
  output.addEventListener('ended', goOn);
  output.addEventListener('error', () => {
    if (output.hasAttribute('src') && player.current) giveUp(`Can't play this file: ${player.current.title}`);
  });
  // A phone call or an unplugged headset pauses without asking us.
  output.addEventListener('pause', () => {
    if (player.isPlaying && !loudness.isHeldBack() && output.hasAttribute('src') && output.paused && !output.ended) setPlaying(false);
  });
  // A page that comes back from the browser's memory is silent.
  window.addEventListener('pagehide', () => player.isPlaying && pause());
  window.addEventListener('kt:navigation:speaking', lower);
  window.addEventListener('kt:navigation:silent', raise);
  installMediaKeys();
}

/** The lock screen, headsets and the keys of a steering wheel. */
function installMediaKeys(): void {
  const session = navigator.mediaSession as MediaSession | undefined;
  if (!session) return;
  session.setActionHandler('play', resume);
  session.setActionHandler('pause', pause);
  session.setActionHandler('nexttrack', playNext);
  session.setActionHandler('previoustrack', playPrev);
  session.setActionHandler('seekto', ({ seekTime = 0 }) => void (output.currentTime = seekTime));
  watchPlayer(() => {
    const { current, isPlaying } = player;
    session.playbackState = current ? (isPlaying ? 'playing' : 'paused') : 'none';
    if (session.metadata?.title === current?.title && session.metadata?.artist === current?.artist) return;
    const { title, artist, album, artwork } = current ?? {};
    session.metadata = current && new MediaMetadata({ title, artist, album, artwork: artwork ? [{ src: artwork }] : [] });
  });
}
