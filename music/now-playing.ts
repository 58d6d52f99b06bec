/*
 * Ties the now-playing card and the mini player to the shared player state. Buttons and sliders
 * change `player` or `output`, and the player's watchers then run renderPlayer, which repaints
 * everything but the progress from that state. Progress takes a path of its own, from the output's
 * media events to renderProgress. The elements must exist before installNowPlaying runs, since
 * their lookups are taken as found.
 */
import './now-playing.css';
import { render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { likedSongs, musicLibrary, watchMusicLists } from '../browser/records/music-lists.ts';
import { playingTime, type Track } from '../lib/media/music.ts';
import { paintSwitch } from '../ui/switch.ts';
import { showToast } from '../ui/toast.ts';
import { output, player, playerChanged, playNext, playPrev, setVolume, togglePlay, watchPlayer } from './player.ts';
import { toggleLiked } from './playlists.ts';
import { openSongMenu } from './song-menu.ts';
import { cover } from './song-row.ts';

/**
 * The order in which taps step: from 'one' at index 2, (2 + 1) % 3 is 0, so 'none' comes next.
 */
const REPEATS = ['none', 'all', 'one'] as const;
const REPEAT_NAMES = { none: 'Repeat off', all: 'Repeat all', one: 'Repeat one' };
/**
 * Keyed by the `data-player` values in the markup. The cast where these are bound checks nothing,
 * so a new value there needs an entry here.
 */
const KEYS = { toggle: togglePlay, next: playNext, prev: playPrev };

/** The card and the mini player go on showing the last song when the queue has been cleared. */
let shown: Track | null = null;

export function installNowPlaying(): void {
  for (const key of document.querySelectorAll<HTMLElement>('[data-player]')) {
    onTap(key, KEYS[key.dataset['player'] as keyof typeof KEYS]);
  }
  byId('npLike')!.addEventListener('click', () => player.current && toggleLiked(player.current));
  for (const id of ['npAdd', 'npMore']) byId(id)!.addEventListener('click', () => player.current && openSongMenu(player.current));
  choice('npShuffle', () => {
    player.shuffle = !player.shuffle;
    return player.shuffle ? 'Shuffle on' : 'Shuffle off';
  });
  choice('npRepeat', () => {
    player.repeat = REPEATS[(REPEATS.indexOf(player.repeat) + 1) % REPEATS.length]!;
    return REPEAT_NAMES[player.repeat];
  });
  choice('npAutoLower', () => {
    player.autoLower = !player.autoLower;
    return player.autoLower ? 'Auto lower on' : 'Auto lower off';
  });

  const seek = byId<HTMLInputElement>('npSeek')!;
  seek.addEventListener('input', () => {
    // A recording may not know its length.
    if (Number.isFinite(output.duration)) output.currentTime = seek.valueAsNumber * output.duration;
    // Redraws at once instead of waiting for the next timeupdate. When the length is unknown, this
    // also puts the slider back to 0.
    renderProgress();
  });
  const volume = byId<HTMLInputElement>('npVolume')!;
  volume.addEventListener('input', () => {
    setVolume(volume.valueAsNumber);
    fill(volume, player.volume);
  });
  fill(volume, player.volume);

  // 'emptied' comes when the player unloads its source, so the bar falls to 0 while the next
  // song's bytes are still being fetched.
  for (const event of ['timeupdate', 'loadedmetadata', 'emptied']) output.addEventListener(event, renderProgress);
  watchPlayer(renderPlayer);
  watchMusicLists(renderPlayer);
  renderPlayer();
}

/** Acts as the finger leaves, and not again for the click that follows. A finger that has scrolled or slid off meant something else. */
function onTap(key: HTMLElement, act: () => void): void {
  key.addEventListener('touchend', (event) => {
    if (!event.cancelable) return;
    // Without this the click would run `act` again, and a toggle would undo itself. It stands
    // before the test of where the finger is, so a finger that slid off causes no click either.
    event.preventDefault();
    const { clientX, clientY } = event.changedTouches[0]!;
    // A touch keeps the element it began on as its target wherever it moves, so the point where it
    // ended has to be looked up.
    if (key.contains(document.elementFromPoint(clientX, clientY))) act();
  });
  key.addEventListener('click', act);
}

/**
 * `change` alters the player and returns the words for the toast. Plain assignments to `player`
 * tell nobody, so playerChanged must follow, or the buttons would go on showing the old state.
 */
function choice(id: string, change: () => string): void {
  byId(id)!.addEventListener('click', () => {
    showToast(change(), { ms: 2500 });
    playerChanged();
  });
}

function renderPlayer(): void {
  const { current, isPlaying, isUnderway, shuffle, repeat, autoLower } = player;
  shown = current ?? shown;
  if (shown) {
    byId('miniPlayer')!.hidden = false;
    const { title, artist, album, artwork } = shown;
    for (const id of ['npTitle', 'miniTitle']) byId(id)!.textContent = title || '—';
    for (const id of ['npArtist', 'miniArtist']) byId(id)!.textContent = artist || '—';
    byId('npAlbum')!.textContent = album || '—';
    for (const id of ['npCover', 'miniCover']) render(cover(artwork), byId(id)!);
  } else {
    render(cover(null), byId('npCover')!);
  }
  // A paused song is still underway, so the card keeps this class through a pause, while the class
  // on the body follows only actual playing.
  byId('nowPlaying')!.classList.toggle('underway', isUnderway);
  document.body.classList.toggle('kt-playing', isPlaying);
  for (const key of document.querySelectorAll('[data-player=toggle]')) key.setAttribute('aria-label', isPlaying ? 'Pause' : 'Play');

  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-player], #npLike, #npAdd, #npMore')) {
    // Play begins with the library.
    button.disabled = !current && !(button.dataset['player'] === 'toggle' && musicLibrary.read().length);
  }
  press('npLike', current !== null && likedSongs.read().includes(current.id));
  press('npShuffle', shuffle);
  press('npRepeat', repeat !== 'none');
  byId('npRepeat')!.classList.toggle('one', repeat === 'one');
  byId('npRepeat')!.setAttribute('aria-label', REPEAT_NAMES[repeat]);
  paintSwitch(byId('npAutoLower')!, autoLower);
}

const press = (id: string, isPressed: boolean) => byId(id)!.setAttribute('aria-pressed', String(isPressed));

function renderProgress(): void {
  const { currentTime, duration } = output;
  // Before the metadata is there, `duration` is NaN, which counts as false and gives 0. At 45 of
  // 180 seconds the part is 0.25 and the mini bar is 25% wide. An infinite length gives 0, too.
  const part = duration ? currentTime / duration : 0;
  fill(byId<HTMLInputElement>('npSeek')!, part);
  byId('miniProgress')!.style.width = `${part * 100}%`;
  byId('npTime')!.textContent = playingTime(currentTime);
  byId('npDuration')!.textContent = playingTime(duration);
}

/**
 * Takes a share from 0 to 1 and sets both the slider's value and the `--part` property for the
 * styles. A value set by script fires no input event, so this can be called from the sliders' own
 * listeners without a loop.
 */
function fill(slider: HTMLInputElement, part: number): void {
  slider.value = String(part);
  slider.style.setProperty('--part', `${part * 100}%`);
}
