/*
 * Signs drivers in with one click and then serves playlists whose songs are worked out from ids on
 * each request instead of being stored. The sign-in form leads to a redirect that carries a signed
 * token to the music page; list requests bring that token back as a Bearer header. Nothing about a
 * sign-in is kept here: the token holds its own end, and the secret made at load is all that
 * checking needs.
 */
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { Express, RequestHandler } from 'express';
import { chance, pick } from './chance.ts';

const BASE = '/api/music/spotify';
const MUSIC_PAGE = '/korvel-tambo-shell/music-v2';
const TOKEN_LASTS_S = 3600;

/**
 * The ids follow from the position, mix1 to mix6, and songs are drawn by id, so reordering the
 * names gives each playlist other songs.
 */
const PLAYLISTS = ['Morning Commute', 'Coast Road', 'Windows Down', 'Rain on Glass', 'Last Exit Home', 'Long Haul'].map((name, i) => ({
  id: `mix${i + 1}`,
  name,
  // One of them is empty, as now and then one is.
  length: name === 'Long Haul' ? 0 : 8 + Math.floor(chance('playlist', i) * 24),
}));
const LIKED = { id: 'liked', length: 17 };

const FIRST = ['Silver', 'Slow', 'Neon', 'Paper', 'Golden', 'Midnight', 'Distant', 'Velvet', 'Northern', 'Electric', 'Quiet', 'Borrowed'];
const SECOND = ['Highway', 'Lanterns', 'Summer', 'Rivers', 'Mirrors', 'Weather', 'Signals', 'Harbor', 'Avenue', 'Satellites', 'Embers'];
const ARTISTS = ['The Mile Markers', 'June Avery', 'Low Beams', 'Carolina Static', 'Hollis & Wren', 'Night Ferry', 'Tall Grass'];

/**
 * Made anew at each start, so tokens from before a restart no longer pass.
 */
const secret = randomBytes(32);

/** Each says itself until when it opens the service. Were they kept in a list, many sign-ins would push others out. */
const tokenUntil = (time: number) => `${time}.${createHmac('sha256', secret).update(String(time)).digest('base64url')}`;

function isValid(token: string): boolean {
  // Reads the digits before the dot. The whole token is then rebuilt from them, so a changed time
  // or signature no longer matches.
  const time = Number.parseInt(token, 10);
  const [given, wanted] = [token, tokenUntil(time)].map((text) => Buffer.from(text));
  // The lengths come first because timingSafeEqual throws when they differ.
  return given!.length === wanted!.length && timingSafeEqual(given!, wanted!) && time > Date.now();
}

/** Plays the music service that drivers can link: its sign-in, its own interface and the lists that the backend passes on. */
export function musicServiceEndpoints(app: Express): void {
  const signedInOnly: RequestHandler = (request, response, next) => {
    // A missing header or another scheme leaves an empty token, which isValid turns down.
    const [, token = ''] = /^Bearer (.+)$/.exec(request.get('Authorization') ?? '') ?? [];
    if (isValid(token)) return next();
    response.status(401).json({ ok: false, error: { status: 401, message: 'The access token expired' } });
  };

  app.get(`${BASE}/auth`, (_request, response) => void response.type('html').send(SIGN_IN_PAGE));
  app.post(`${BASE}/auth`, (request, response) => {
    // Whatever is not "agree" counts as a refusal. Status 303 makes the browser fetch the music
    // page with GET after this POST.
    if (request.query.answer !== 'agree') return void response.redirect(303, `${MUSIC_PAGE}?sp_error=access_denied`);
    // The token counts in milliseconds, while sp_expires_in tells the page seconds.
    const token = tokenUntil(Date.now() + TOKEN_LASTS_S * 1000);
    // What follows the # never reaches a server's log.
    response.redirect(303, `${MUSIC_PAGE}?sp_connected=1#sp_access_token=${token}&sp_expires_in=${TOKEN_LASTS_S}`);
  });

  app.get(`${BASE}/service/v1/me/playlists`, signedInOnly, (_request, response) => {
    const items = PLAYLISTS.map(({ id, name, length }) => ({ id, name, images: [{ url: coverOf(id) }], tracks: { total: length } }));
    response.json({ items });
  });
  app.get(`${BASE}/playlist/:id`, signedInOnly, (request, response) => {
    const playlist = PLAYLISTS.find(({ id }) => id === request.params.id);
    response.json(playlist ? { ok: true, tracks: tracksOf(playlist) } : { ok: false, error: 'playlist_not_found' });
  });
  app.get(`${BASE}/liked`, signedInOnly, (_request, response) => void response.json({ ok: true, tracks: tracksOf(LIKED) }));
  // Open without a token, since browsers send no Bearer header when they load an image. Any id
  // gets a cover, also those of single songs such as mix1-0.
  app.get(`${BASE}/cover/:id`, (request, response) => void response.type('image/svg+xml').send(drawCover(request.params.id)));
}

const coverOf = (id: string) => `${BASE}/cover/${id}`;

/**
 * The last number given to pick and chance keeps the draws for one song apart. Length 0 gives an
 * empty list.
 */
const tracksOf = ({ id, length }: { id: string; length: number }) =>
  Array.from({ length }, (_, i) => ({
    title: `${pick(FIRST, id, i)} ${pick(SECOND, id, i, 1)}`,
    artist: pick(ARTISTS, id, i, 2),
    duration: `${2 + Math.floor(chance(id, i, 3) * 3)}:${String(Math.floor(chance(id, i, 4) * 60)).padStart(2, '0')}`,
    artwork: coverOf(`${id}-${i}`),
  }));

function drawCover(id: string): string {
  // Only this number reaches the markup, not the id. Hue 330 puts the circle at cx 0 and colors it
  // 390, which CSS reads as 30.
  const hue = Math.floor(chance('cover', ...Buffer.from(id)) * 360);
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10">
<rect width="10" height="10" fill="hsl(${hue} 60% 30%)"/><circle cx="${hue % 10}" cy="7" r="5" fill="hsl(${hue + 60} 70% 55%)"/></svg>`;
}

/**
 * The form has no action, so it posts to the address that served it; each button's formaction only
 * sets the query that the POST handler reads.
 */
const SIGN_IN_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Connect Spotify</title>
<style>
body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #101512; color: #fff; font: 18px/1.5 system-ui, sans-serif }
form { width: min(100% - 48px, 400px) }
button { display: block; width: 100%; min-height: 56px; margin-top: 12px; border: 0; border-radius: 28px; background: #1fbf60; color: #000; font: inherit; font-weight: 700 }
.quiet { border: 1px solid #3c4a41; background: none; color: inherit }
</style>
<form method="post">
<h1>Korvel Tambo wants to see your playlists</h1>
<p>This stands in for the music service: its playlists are invented, and no account is needed.</p>
<button formaction="?answer=agree">Agree</button>
<button formaction="?answer=refuse" class="quiet">Cancel</button>
</form>
</html>`;
