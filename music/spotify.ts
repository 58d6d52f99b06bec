/*
 * Connects the driver's Spotify account and lets its playlists and songs be browsed. On load,
 * installSpotify takes a token from the sign-in's return or from storage and passes it on to the
 * playlist view, whose entries carry it to the song lists. All views are drawn into one container,
 * so each load takes a number from `asked` and draws its reply only while that number is the
 * newest.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { outside } from '../browser/page/addresses.ts';
import { byId } from '../browser/dom.ts';
import { askJson } from '../browser/requests.ts';
import { counted } from '../lib/figures.ts';
import { emptyText } from '../ui/empty-text.ts';
import { showToast } from '../ui/toast.ts';
import { cover, songRow } from './song-row.ts';
import { showSource } from './sources.ts';
import { comesFromService, forgetToken, keepToken, noteLeaving, readReturn, validToken } from './spotify-connection.ts';

const PATH = '/api/music/spotify';
const PATIENCE_MS = 20_000;

interface Playlist {
  id: string;
  name: string;
  images?: Array<{ url?: string }>;
  tracks?: { total?: number };
}

/**
 * The duration comes as finished text here, which songRow shows unchanged.
 */
interface Song {
  title: string;
  artist: string;
  duration: string;
  artwork?: string;
}

const say = (text: string) => showToast(text, { ms: 2500 });
const ask = <T>(address: string, token: string) =>
  askJson<T | null>(address, { headers: { Authorization: `Bearer ${token}` }, timeoutMs: PATIENCE_MS });

/** What the driver has come back to, also after a list that couldn't be loaded. */
let listed: TemplateResult | TemplateResult[] = [];
/** Counts what was asked for: an answer that comes after something newer is nobody's. */
let asked = 0;

/** Anybody may answer anything. */
const isFilled = <T>(list: T[] | undefined): list is T[] => Array.isArray(list) && list.length > 0;

const show = (content: typeof listed) => render(content, byId('spotifyContent')!);

function offerConnection(isOffered: boolean): void {
  byId('spotifyConnect')!.hidden = !isOffered;
}

export async function loadSpotifyPlaylists(token: string): Promise<void> {
  // If the driver opens a list while this one loads, say as number 3, `asked` becomes 4, and reply
  // 3 finds 3 !== 4 and is dropped.
  const own = ++asked;
  byId('spotifyContent')!.hidden = false;
  offerConnection(false);
  show(emptyText('Loading your playlists...'));
  // A failed or timed-out request becomes null, so it ends in the same branch as a reply that
  // carries an error.
  const reply = await ask<{ items?: Playlist[]; error?: unknown }>(`${outside.spotifyApi}/v1/me/playlists?limit=50`, token).catch(() => null);
  if (own !== asked) return;
  if (!reply || reply.error) {
    show(emptyText('Failed to load. Try reconnecting.'));
    offerConnection(true);
  } else if (isFilled(reply.items)) {
    // Set only after a successful load, so a song list that fails later can put these playlists
    // back.
    listed = playlistList(reply.items, token);
    show(listed);
  } else {
    show(emptyText('No playlists found.'));
  }
}

const playlistList = (playlists: Playlist[], token: string) => html`
  <h2 class="kt-card-title">YOUR SPOTIFY PLAYLISTS</h2>
  ${entry('💚', 'Liked Songs', 'Your liked tracks', () => loadSpotifyLiked(token))}
  ${playlists.map(({ id, name, images, tracks }) => {
    const picture = images?.[0]?.url;
    return entry(picture ? cover(picture) : '♫', name, counted(tracks?.total ?? 0, 'track'), () => loadSpotifyPlaylist(token, id, name));
  })}
  <button class="kt-button quiet" @click=${disconnect}>Disconnect Spotify</button>
`;

const entry = (picture: TemplateResult | string, name: string, line: string, open: () => void) =>
  html`<button class="kt-list-item" @click=${open}>
    <span class="kt-cover">${picture}</span>
    <span class="kt-list-body"><span class="kt-list-name" dir="auto">${name}</span><span class="kt-list-meta">${line}</span></span>
    <span class="kt-list-arrow">▶</span>
  </button>`;

/**
 * Encoding keeps the id a single part of the path, whatever characters it holds.
 */
export const loadSpotifyPlaylist = (token: string, id: string, name: string) =>
  loadSongs(`${PATH}/playlist/${encodeURIComponent(id)}`, token, name, { none: 'No tracks found', failed: 'Failed to load playlist' });

export const loadSpotifyLiked = (token: string) =>
  loadSongs(`${PATH}/liked`, token, 'Liked Songs', { none: 'No liked songs found', failed: 'Failed to load liked songs' });

async function loadSongs(address: string, token: string, name: string, words: { none: string; failed: string }): Promise<void> {
  const own = ++asked;
  show(emptyText(`Loading ${name}...`));
  const reply = await ask<{ ok?: boolean; tracks?: Song[] }>(address, token).catch(() => null);
  if (own !== asked) return;
  if (reply?.ok && isFilled(reply.tracks)) return renderSpotifyTracks(reply.tracks, name, token);
  // Takes the loading text away again. Before any playlists have loaded, `listed` is empty and so
  // is the view.
  show(listed);
  say(reply && (!reply.ok || reply.tracks) ? words.none : words.failed);
}

export function renderSpotifyTracks(songs: Song[], title: string, token: string): void {
  const rows = songs.map(({ title, artist, duration, artwork }) =>
    songRow({ title, meta: artist, duration, artwork, onPlay: () => say('Spotify Web Playback coming in next phase') }),
  );
  // Back asks for the playlists anew instead of showing `listed`, so changes made meanwhile
  // appear.
  show(html`<button class="kt-text-button" @click=${() => loadSpotifyPlaylists(token)}>← Back</button>
    <h2 class="kt-card-title">${title}</h2>
    ${rows}`);
}

async function disconnect(): Promise<void> {
  // Makes replies still under way outdated, so none of them draws its list after the driver has
  // disconnected.
  asked++;
  await forgetToken();
  byId('spotifyContent')!.hidden = true;
  offerConnection(true);
  say('Spotify disconnected');
}

export async function installSpotify(): Promise<void> {
  byId('spotifyConnectBtn')!.addEventListener('click', () => {
    // Must be noted before the page is left: on return, a sign-in without a recent note is
    // ignored.
    noteLeaving();
    location.href = `${PATH}/auth`;
  });
  // The address has to be read before it is replaced below, as the token stands in its fragment.
  const told = readReturn(location);
  // No token stays in the address or in the history.
  if (told) history.replaceState(null, '', location.pathname);
  // comesFromService runs on every load, even without a return, and clears the note, so one
  // departure counts for one load at most.
  const returned = comesFromService() ? told : null;
  if (returned?.problem) say(returned.problem);
  const { token, lasts = 0 } = returned ?? {};
  if (token) {
    showSource('spotify');
    document.querySelector('.kt-tabs')!.scrollIntoView();
    // Not waited for, since the token at hand is used directly below; the stored copy serves later
    // visits.
    void keepToken(token, lasts);
  }
  // A token just received goes before the stored one, which counts only until it expires. With
  // neither, nothing is loaded.
  const known = token ?? (await validToken());
  if (known) await loadSpotifyPlaylists(known);
}
