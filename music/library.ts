/*
 * Draws the music library as a list of rows in the chosen order. The order lives only in this
 * module, so it starts at title on each page load, and a tap on the sort button steps it on. Any
 * change of the music lists or of the player redraws the whole list, which keeps the mark on the
 * current song right.
 */
import { render } from 'lit-html';
import { byId } from '../browser/dom.ts';
import { musicLibrary, watchMusicLists } from '../browser/records/music-lists.ts';
import { inOrder, LIBRARY_ORDERS, type LibraryOrder } from '../lib/media/music.ts';
import { emptyText } from '../ui/empty-text.ts';
import { player, setQueue, watchPlayer } from './player.ts';
import { openSongMenu } from './song-menu.ts';
import { artistAndAlbum, songRow } from './song-row.ts';

const ORDER_NAMES = { title: 'Title ↕', artist: 'Artist ↕', recent: 'Recent ↕' };

let order: LibraryOrder = 'title';

export function renderLibrary(): void {
  const songs = inOrder(musicLibrary.read(), order);
  const rows = songs.map((track, i) =>
    songRow({
      title: track.title,
      meta: artistAndAlbum(track),
      duration: track.duration,
      artwork: track.artwork,
      isCurrent: track.id === player.current?.id,
      // The queue becomes the whole list as sorted at this drawing, with the tapped song's index
      // as the start.
      onPlay: () => setQueue(songs, i),
      onMenu: () => openSongMenu(track),
    }),
  );
  render(songs.length ? rows : emptyText('Import music to get started'), byId('musicLibrary')!);
}

export function installLibrary(): void {
  const sort = byId('sortLibrary')!;
  sort.addEventListener('click', () => {
    order = LIBRARY_ORDERS[(LIBRARY_ORDERS.indexOf(order) + 1) % LIBRARY_ORDERS.length]!;
    sort.textContent = ORDER_NAMES[order];
    renderLibrary();
  });
  watchMusicLists(renderLibrary);
  watchPlayer(renderLibrary);
  renderLibrary();
}
