/*
 * Keeps playlists and liked songs, and starts playback from them. A change reads the stored list,
 * builds a new one and writes it back whole; the write answers whether it was kept, and a failure
 * is told to the driver. The tiles play through playAll, which replaces the queue or says why
 * there is nothing to play. Changes of the music lists redraw the tiles and their counts.
 */
import './playlists.css';
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { likedSongs, musicLibrary, musicPlaylists, recentSongs, watchMusicLists } from '../browser/records/music-lists.ts';
import { counted } from '../lib/figures.ts';
import { type Track, withPlaylistTrack } from '../lib/media/music.ts';
import { openSheet } from '../ui/sheet.ts';
import { showToast } from '../ui/toast.ts';
import { setQueue } from './player.ts';

const say = (text: string) => showToast(text, { ms: 2500 });
/** The phone had no room for it. */
export const saySaveFailed = (what: string) => showToast(`Save failed: ${what}`, { ms: 2500, isWarning: true });

/** Answers whether it was kept. */
export function createPlaylist(name: string): boolean {
  const now = Date.now();
  return musicPlaylists.write([...musicPlaylists.read(), { id: `pl_${now}`, name, tracks: [], createdAt: now }]);
}

export const addTrackToPlaylist = (playlistId: string, track: Track): boolean =>
  musicPlaylists.write(withPlaylistTrack(musicPlaylists.read(), playlistId, track));

/** Answers whether the song is liked now, or null when the phone didn't keep the change. */
export function toggleLiked({ id, title }: Track): boolean | null {
  // With a and b liked, toggling b writes only a and answers false; toggling c writes a, b, c and
  // answers true.
  const liked = likedSongs.read();
  const isLiked = liked.includes(id);
  if (likedSongs.write(isLiked ? liked.filter((other) => other !== id) : [...liked, id])) return !isLiked;
  saySaveFailed(title);
  return null;
}

function playAll(tracks: Track[], otherwise: string): void {
  if (tracks.length) setQueue(tracks);
  else say(otherwise);
}

function playLiked(): void {
  // Likes are stored as ids, so the library supplies the songs, and they play in the library's
  // stored order. A liked id that the library doesn't hold is passed over.
  const liked = new Set(likedSongs.read());
  playAll(musicLibrary.read().filter(({ id }) => liked.has(id)), 'No liked songs yet');
}

/**
 * Looks the playlist up at the tap rather than at the drawing, so it plays what is in there now.
 * One that can't be found counts as empty.
 */
const playPlaylist = (playlistId: string) =>
  playAll(musicPlaylists.read().find(({ id }) => id === playlistId)?.tracks ?? [], 'Playlist is empty');

export function renderUserPlaylists(): void {
  byId('likedCount')!.textContent = counted(likedSongs.read().length, 'song');
  byId('recentCount')!.textContent = counted(recentSongs.read().length, 'song');
  const cards = musicPlaylists.read().map(
    ({ id, name, tracks }) =>
      html`<button class="kt-tile kt-playlist" @click=${() => playPlaylist(id)}>
        <span class="kt-cover">♪</span><strong>${name}</strong><span>${counted(tracks.length, 'song')}</span>
      </button>`,
  );
  render(cards, byId('userPlaylists')!);
}

export function installPlaylists(): void {
  byId('likedSongs')!.addEventListener('click', playLiked);
  byId('recentSongs')!.addEventListener('click', () => playAll(recentSongs.read(), 'No recently played songs'));
  installNewPlaylist();
  watchMusicLists(renderUserPlaylists);
  renderUserPlaylists();
}

function installNewPlaylist(): void {
  const sheet = byId<HTMLDialogElement>('playlistSheet')!;
  const field = byId<HTMLInputElement>('playlistName')!;
  for (const button of document.querySelectorAll('[data-new-playlist]')) {
    button.addEventListener('click', () => openSheet(sheet));
  }
  sheet.querySelector('form')!.addEventListener('submit', (event) => {
    // Keeps the browser from handling the form itself, so the sheet stays open, with the text
    // still in the field, when the name is blank or can't be saved.
    event.preventDefault();
    const name = field.value.trim();
    if (!name) return;
    if (!createPlaylist(name)) return saySaveFailed(name);
    field.value = '';
    sheet.close();
    say(`Playlist "${name}" created`);
  });
}
