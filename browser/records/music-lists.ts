import { asPlaylist, type Playlist, type Track } from '../../lib/media/music.ts';
import { deviceStore, writeMakingRoom } from '../storage.ts';

const watchers = new Set<() => void>();
/** Tells of every change that this page makes to any of the lists. */
export const watchMusicLists = (watcher: () => void) => void watchers.add(watcher);

/** A list on the device. A missing or unreadable one is empty; writing answers whether the device took it. */
function storedList<T>(key: string, asKnown = (stored: T): T => stored) {
  return {
    read(): T[] {
      const list = deviceStore.readJson<T[]>(key);
      return (Array.isArray(list) ? list : []).filter(Boolean).map(asKnown);
    },
    write(list: T[]): boolean {
      const isKept = writeMakingRoom(key, list);
      if (isKept) watchers.forEach((tell) => tell());
      return isKept;
    },
  };
}

const KEYS = { library: 'kt_music_library', playlists: 'kt_music_playlists', liked: 'kt_music_liked' };
/** Songs that none of these holds are lost: their files are deleted with the next import. */
export const SONG_KEYS = Object.values(KEYS);

/** In the order in which the songs were imported. */
export const musicLibrary = storedList<Track>(KEYS.library);
export const musicPlaylists = storedList<Playlist>(KEYS.playlists, asPlaylist);
/** Ids of songs, which may have left the library. */
export const likedSongs = storedList<string>(KEYS.liked);
/** Newest first. */
export const recentSongs = storedList<Track>('kt_music_recent');
