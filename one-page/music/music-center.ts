import './music-center.css';
import { pageAddress } from '../../browser/page/addresses.ts';
import { loadAudioFromIDB } from '../../browser/media/audio-files.ts';
import { quieter } from '../../browser/media/quieter.ts';
import { byId } from '../../browser/dom.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { musicLibrary, musicPlaylists } from '../../browser/records/music-lists.ts';
import { onLineEnd, onLineStart } from '../../browser/voice/speech.ts';
import { deviceStore } from '../../browser/storage.ts';
import { keepNoticesAbove } from '../../ui/notice-room.ts';
import type { Track } from '../../lib/media/music.ts';
import { type AudioPreferences, musicVolume, NORMAL, playlistFor, winnerOf } from './audio-focus.ts';

/* Differs from the music page: it plays on while the driver moves through the app, and yields to whoever speaks. */

const TILE_EVERY_MS = 2000;
const CHARACTER_MS = 65;
const SHORTEST_SPEECH_MS = 2000;

const player = new Audio();
const loudness = quieter(player);
/** Also while it waits for the end of a line. */
const isPlaying = () => !player.paused || loudness.isHeldBack();
const held = new Set<string>();
let queue: Track[] = [];
let place = 0;
/** A song that loads slowly must not play after a later one. */
let newest = 0;
let address = '';

const COMMAND_KEY = 'kt_music_cmd';
const NOW_KEY = 'kt_music_now';

/** Leaves what can't be played here to whoever else plays. */
const passOn = (cmd: 'play' | 'pause' | 'next' | 'prev' | 'playlist', arg?: unknown) =>
  void deviceStore.writeJson(COMMAND_KEY, { cmd, ...(arg !== undefined && { arg }), ts: Date.now() });

const toast = (text: string) => kt2().hudShowToast?.(text);
const track = () => queue[place];

function applyFocus(): void {
  const volume = musicVolume(held, deviceStore.readJson<AudioPreferences>('kt_music_prefs') ?? {});
  if (volume === undefined) return;
  if (volume < NORMAL) loudness.lower(volume);
  else loudness.raise(volume);
}

const audioFocus = {
  requestFocus(type: string) {
    held.add(type);
    applyFocus();
  },
  releaseFocus(type: string) {
    held.delete(type);
    applyFocus();
  },
  hasFocus: (type: string) => (winnerOf(held) ?? 'music') === type,
};

async function playTrack(index: number, of: Track[] = queue): Promise<boolean> {
  const next = of[index];
  if (!next) return false;
  const mine = (newest += 1);
  player.pause();
  // Play mustn't go on with the song before, under this one's name.
  player.removeAttribute('src');
  player.load();
  queue = of;
  place = index;
  updateTile();
  const bytes = next.url ? null : await loadAudioFromIDB(next.id);
  if (mine !== newest) return true;
  if (!next.url && !bytes) {
    loudness.stay();
    toast('Track not found — re-import in Music page');
    return false;
  }
  if (address) URL.revokeObjectURL(address);
  address = bytes ? URL.createObjectURL(bytes) : '';
  player.src = next.url ?? address;
  if ('mediaSession' in navigator) {
    navigator.mediaSession.metadata = new MediaMetadata({ title: next.title || next.id, artist: 'Korvel Tambo — Local Files' });
  }
  await resume();
  return true;
}

/** Songs whose files are gone don't end the music: the next one that is there plays. Who chooses such a song stays with it. */
async function playOn(): Promise<void> {
  for (let i = 1; i <= queue.length; i += 1) if (await playTrack((place + 1) % queue.length)) return;
}

async function resume(): Promise<void> {
  try {
    await player.play();
    audioFocus.requestFocus('music');
  } catch (error) {
    const { name } = error as Error;
    if (name === 'NotAllowedError') toast('Tap play to start');
    // Another song or a pause may have come between.
    else if (name !== 'AbortError') toast(`Can't play this file: ${getState().trackName}`);
  }
  updateTile();
}

function play(): void {
  if (track()) void (player.src ? resume() : playTrack(place));
  else if (musicLibrary.read().length > 0) void playTrack(0, musicLibrary.read());
  else {
    passOn('play');
    toast('No music yet. Import songs in the Music page.');
  }
}

function pause(): void {
  newest += 1;
  if (!isPlaying()) passOn('pause');
  loudness.stay();
  player.pause();
  audioFocus.releaseFocus('music');
  updateTile();
}

const step = (by: 1 | -1) => () => {
  if (queue.length === 0) {
    play();
    passOn(by > 0 ? 'next' : 'prev');
    return;
  }
  void playTrack((place + by + queue.length) % queue.length);
};

/** False when there is nothing to play. */
async function playPlaylist(asked: unknown): Promise<boolean> {
  const playlist = playlistFor(musicPlaylists.read(), asked);
  if (!playlist) toast('No such playlist');
  else if (playlist.tracks.length === 0) toast('Playlist is empty');
  else if (await playTrack(0, playlist.tracks)) {
    deviceStore.writeJson(NOW_KEY, { playing: true, trackName: getState().trackName, playlistName: playlist.name || 'Playlist', ts: Date.now() });
    return true;
  }
  passOn('playlist', asked);
  return false;
}

const getState = () => ({ playing: isPlaying(), trackName: track()?.title || track()?.id });

function updateTile(): void {
  const { playing, trackName } = getState();
  const write = (id: string, text: string) => {
    // Phones would make an orange picture of some signs, so icons stand for them.
    const element = byId(id)?.querySelector('[hidden]') ?? byId(id);
    if (element && element.textContent !== text) element.textContent = text;
  };
  write('ktMusicTrackName', trackName ?? 'No track — tap OPEN MUSIC');
  write('kt-music-now-name', trackName ?? 'No media playing');
  for (const id of ['ktMusicPlayBtn', 'kt-music-play']) write(id, playing ? '⏸' : '▶');
  byId('ktMusicPlayBtn')?.classList.toggle('playing', playing);
  const chooser = byId<HTMLSelectElement>('ktMusicPlaylistSel');
  const names = musicPlaylists.read().map(({ name }) => name);
  if (!chooser || chooser.dataset['populated'] === names.join('\n')) return;
  chooser.dataset['populated'] = names.join('\n');
  chooser.replaceChildren(new Option('— Playlist —', ''), ...names.map((name, i) => new Option(name, String(i))));
}

/** Music gives way while something is said. */
function wrapSpeech(): void {
  const shared = kt2();
  const speak = shared.voiceSpeak;
  let speaking = 0;
  let isHeard = false;
  const release = () => !isHeard && speaking === 0 && audioFocus.releaseFocus('navigation');
  // Turns have a queue of their own.
  onLineStart((line) => {
    if (!line) return;
    isHeard = true;
    audioFocus.requestFocus('navigation');
  });
  onLineEnd(() => {
    isHeard = false;
    release();
  });
  shared.voiceSpeak = (line) => {
    speaking += 1;
    audioFocus.requestFocus('navigation');
    // Of two lines that overlap, the later one gives the music back.
    setTimeout(() => {
      speaking -= 1;
      release();
    }, Math.max(SHORTEST_SPEECH_MS, CHARACTER_MS * (line?.length ?? 0)));
    return speak?.(line);
  };
}

/** On the way, or while a traffic stop is recorded, nobody is led off the page. */
function open(): void {
  const panel = byId('kt-music-center-panel');
  if (panel) {
    updateTile();
    panel.classList.add('active');
  } else {
    location.assign(pageAddress('music-v2'));
  }
}

export function installMusicCenter(): void {
  provide({
    audioFocus,
    musicCenterOpen: open,
    musicCenterClose: () => byId('kt-music-center-panel')?.classList.remove('active'),
    musicDuck: () => audioFocus.requestFocus('navigation'),
    musicRestore: () => audioFocus.releaseFocus('navigation'),
    musicPlay: play,
    musicPause: pause,
    musicToggle: () => (isPlaying() ? pause() : play()),
    musicNext: step(1),
    musicPrev: step(-1),
    musicPlayPlaylist: playPlaylist,
    musicGetState: getState,
    musicUpdateTile: updateTile,
  });
  wrapSpeech();
  player.addEventListener('ended', () => void playOn());
  for (const event of ['play', 'pause']) player.addEventListener(event, updateTile);
  whenReady(() => {
    const taps: Array<[id: string, act: () => void]> = [
      ['ktMusicPlayBtn', () => (isPlaying() ? pause() : play())],
      ['ktMusicPrevBtn', step(-1)],
      ['ktMusicNextBtn', step(1)],
      ['ktMusicCloseBtn', () => byId('kt-music-center-panel')?.classList.remove('active')],
    ];
    for (const [id, act] of taps) byId(id)?.addEventListener('click', act);
    byId<HTMLSelectElement>('ktMusicPlaylistSel')?.addEventListener('change', ({ target }) => {
      const { value } = target as HTMLSelectElement;
      if (value) void playPlaylist(Number(value) + 1);
    });
    updateTile();
    const panel = byId('kt-music-center-panel');
    if (panel) keepNoticesAbove(panel);
  });
  setInterval(updateTile, TILE_EVERY_MS);
  console.log('[Music] center loaded');
}
