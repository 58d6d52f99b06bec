/*
 * Fills the one shared song sheet with actions for the given song and opens it. Each button runs
 * through `choose`, which closes the sheet, performs the action and shows the text it returns. An
 * action that returns null has already told the driver about its failure.
 */
import { html, render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { likedSongs, musicLibrary, musicPlaylists } from '../browser/records/music-lists.ts';
import type { Playlist, Track } from '../lib/media/music.ts';
import { openSheet } from '../ui/sheet.ts';
import { showToast } from '../ui/toast.ts';
import { sweepAudio } from './audio-sweep.ts';
import { addTrackToPlaylist, saySaveFailed, toggleLiked } from './playlists.ts';

/** What can be done with a song. */
export function openSongMenu(track: Track): void {
  const sheet = byId<HTMLDialogElement>('songSheet')!;
  /** Closes the menu, and says what came of it unless that has been said. */
  const choose = (act: () => string | null) => () => {
    sheet.close();
    const said = act();
    if (said) showToast(said, { ms: 2500 });
  };
  const like = () => {
    const isLiked = toggleLiked(track);
    // toggleLiked has shown the save error itself, so a second toast would only repeat it.
    if (isLiked === null) return null;
    return isLiked ? 'Added to Liked Songs' : 'Removed from Liked';
  };
  const addTo = ({ id, name }: Playlist) => {
    if (addTrackToPlaylist(id, track)) return `Added to ${name}`;
    saySaveFailed(track.title);
    return null;
  };
  const remove = () => {
    musicLibrary.write(musicLibrary.read().filter(({ id }) => id !== track.id));
    // Naming the song lets its bytes go even if it was imported minutes ago. They stay if a
    // playlist, the recent songs or the queue still holds it. The library must be written first,
    // or it would count as a holder.
    void sweepAudio([track.id]);
    return 'Removed from library';
  };

  render(
    html`<button @click=${choose(like)}>${likedSongs.read().includes(track.id) ? '💜 Remove from Liked' : '🤍 Add to Liked'}</button>
      ${musicPlaylists.read().map((playlist) => html`<button @click=${choose(() => addTo(playlist))}>+ ${playlist.name}</button>`)}
      <button class="danger" @click=${choose(remove)}>🗑 Remove from Library</button>`,
    byId('songMenu')!,
  );
  openSheet(sheet);
}
