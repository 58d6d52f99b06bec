/** A song of the driver's own, wherever it is listed. Lists hold copies of it as it was when it was added. */
export interface Track {
  id: string;
  title: string;
  artist: string;
  album: string;
  /** Seconds; 0 while unknown. */
  duration: number;
  /** Where to play it from. An imported file has none: its bytes lie in the audio database. */
  url: string | null;
  source: string;
  /** Address of a cover picture. */
  artwork: string | null;
  /** Time in ms. */
  addedAt: number;
}

export interface Playlist {
  id: string;
  name: string;
  tracks: Track[];
  /** Time in ms. */
  createdAt: number;
}

type StoredTrack = Partial<Track> & Partial<Record<'src' | 'objectUrl' | 'blobUrl' | 'dataUrl' | 'name' | 'filename', string>>;
type StoredPlaylist = Partial<Playlist> & Partial<Record<'items' | 'songs', StoredTrack[]>>;

/** Earlier versions called a playlist's songs, and what is known of each, by other names. */
export function asPlaylist(stored: StoredPlaylist): Playlist {
  const songs: StoredTrack[] | undefined = [stored.tracks, stored.items, stored.songs].find(Array.isArray);
  return { id: '', name: '', createdAt: 0, ...stored, tracks: (songs ?? []).filter(Boolean).map(asTrack) };
}

function asTrack(stored: StoredTrack): Track {
  const url = stored.url || stored.src || stored.objectUrl || stored.blobUrl || stored.dataUrl || null;
  const title = stored.title || stored.name || stored.filename || 'Track';
  return { artist: '', album: '', duration: 0, source: '', artwork: null, addedAt: 0, ...stored, id: stored.id || url || title, title, url };
}

const MOST_RECENT = 50;

export const isLocal = (track: Track) => track.source === 'local' && Boolean(track.id) && !track.url;

export function importedTrack(fileName: string, id: string, duration: number): Track {
  return {
    id,
    title: fileName.replace(/\.[^.]*$/, '').replace(/[-_]/g, ' '),
    artist: 'Unknown Artist',
    album: 'Local Library',
    duration,
    url: null,
    source: 'local',
    artwork: null,
    addedAt: Date.now(),
  };
}

export const isSameSong = (one: Track) => (other: Track) => one.title === other.title && one.artist === other.artist;

/** The same song imported again takes the place of the one before. */
export function withImported(library: Track[], track: Track): Track[] {
  const index = library.findIndex(isSameSong(track));
  return index < 0 ? [...library, track] : library.map((stored, i) => (i === index ? track : stored));
}

export function withRecent(recent: Track[], track: Track): Track[] {
  return [track, ...recent.filter(({ id }) => id !== track.id)].slice(0, MOST_RECENT);
}

export function withPlaylistTrack(playlists: Playlist[], playlistId: string, track: Track): Playlist[] {
  return playlists.map((playlist) =>
    playlist.id !== playlistId || playlist.tracks.some(({ id }) => id === track.id)
      ? playlist
      : { ...playlist, tracks: [...playlist.tracks, { ...track }] },
  );
}

export const LIBRARY_ORDERS = ['title', 'artist', 'recent'] as const;
export type LibraryOrder = (typeof LIBRARY_ORDERS)[number];

export function inOrder(library: Track[], order: LibraryOrder): Track[] {
  return order === 'recent'
    ? [...library].sort((a, b) => (b.addedAt || 0) - (a.addedAt || 0))
    : [...library].sort((a, b) => (a[order] || '').localeCompare(b[order] || ''));
}

/** Minutes and seconds. */
export function playingTime(seconds: number): string {
  const whole = Number.isFinite(seconds) ? Math.floor(seconds) : 0;
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
