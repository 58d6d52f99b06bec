/*
 * Drives the music page in a browser: importing, playing, liking, lowering for spoken directions
 * and linking a music service. Songs are noise of differing lengths, so the rounded duration of
 * the audio element tells which one is loaded. What is checked comes from three places that have
 * to agree: the stored library list, the file keys in IndexedDB and the page itself. Playback
 * tests import first and then act by taps, or by clicks made inside the page where two have to
 * follow each other without a gap.
 */
import { randomBytes } from 'node:crypto';
import { expect } from 'vitest';
import type { Track } from '../../lib/media/music.ts';
import { type App, test } from '../kit/test.ts';
import { SAMPLES_A_SECOND, wave } from '../kit/wave.ts';

const MUSIC = '/korvel-tambo-shell/music-v2';

/** A song of noise, which no database makes smaller, told from others by its length. */
const song = (title: string, seconds = 1) => ({
  name: `${title}.wav`,
  mimeType: 'audio/wav',
  buffer: wave(randomBytes(Math.round(SAMPLES_A_SECOND * seconds))),
});

/**
 * The import counts as over when the button carries its plain label again, so callers can read the
 * toast, the library and the files right after. The limit of 300 seconds leaves room for large
 * batches.
 */
async function importSongs({ page, until }: App, ...files: Array<ReturnType<typeof song>>): Promise<void> {
  await page.setInputFiles('#musicFiles', files);
  await until(() => page.locator('#importMusic:text-is("Import Music Files")').count(), 300);
}

/**
 * A missing entry becomes an empty list, so callers can search or count it straight away.
 */
const library = (app: App) => app.stored<Track[]>('kt_music_library').then((list) => list ?? []);
const audio = ({ page }: App) =>
  page.evaluate(() => {
    const output = document.querySelector('audio')!;
    // With nothing loaded the duration is NaN, which stays NaN when rounded and falls to 0. An
    // element can be unpaused while it has no data yet, so playing also asks for a readyState
    // above 0, where at least the metadata has come.
    return { seconds: Math.round(output.duration) || 0, plays: !output.paused && output.readyState > 0 };
  });
const tap = (app: App, name: 'toggle' | 'next' | 'prev') => app.page.tap(`#nowPlaying [data-player=${name}]`);
const shown = (app: App) => app.page.innerText('#npTitle');

/** What the phone keeps of the songs themselves. */
const kept = ({ page }: App, remove?: string) =>
  page.evaluate(
    (remove) =>
      new Promise<string[]>((resolve, reject) => {
        // Nothing here creates the object store, so the page must have made it before. Every
        // caller imports songs first.
        const opening = indexedDB.open('kt_music_store', 1);
        opening.addEventListener('success', () => {
          // Deletion and listing share one transaction and run in the order they were requested,
          // so the keys returned no longer hold the removed one. The deletion is what needs
          // readwrite.
          const files = opening.result.transaction('audio_files', 'readwrite').objectStore('audio_files');
          if (remove) files.delete(remove);
          const keys = files.getAllKeys();
          keys.addEventListener('success', () => resolve(keys.result as string[]));
          keys.addEventListener('error', reject);
        });
      }),
    remove,
  );

test('two hundred songs arrive at once, stay, and leave the phone when they are removed', async ({ app }) => {
  await app.open(MUSIC);
  const notes = { name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('x') };
  // 201 files go in and 200 tracks are counted, because the text file is no song. Three padded
  // digits make alphabetical and numeric order the same, so Song 000 comes first either way; the
  // underscore of the file name is shown as a space.
  await importSongs(app, ...Array.from({ length: 200 }, (_, i) => song(`Song_${String(i).padStart(3, '0')}`, 0.1)), notes);
  expect(await app.page.innerText('#ktToast')).toBe('200 tracks saved to library');

  // Loading the page again shows what was stored, not what the page still held in memory.
  await app.open(MUSIC);
  expect(await app.page.locator('#musicLibrary .kt-song').count()).toBe(200);
  expect(await app.page.locator('#musicLibrary .kt-list-name').first().innerText()).toBe('Song 000');
  await app.page.tap('#musicLibrary .kt-song-menu >> nth=0');
  await app.page.tap('text=Remove from Library');
  // IndexedDB deletes asynchronously, so the keys are read again until one of the 200 is gone.
  await app.until(async () => (await kept(app)).length === 199);
});

test('songs stay when the phone is cleared, and when it is handed to another driver', async ({ app }) => {
  const { page } = app;
  await app.open(MUSIC);
  await importSongs(app, song('a'), song('b'));
  await app.open('/kt2');
  await page.tap('#kt-bottom-nav [data-nav="settings"]');
  await app.pass(1);
  await page.getByText('Privacy & Data').tap();
  // The answers are given before the dialogs appear: one for the clearing, one for the hand-over
  // further down.
  app.dialogs.answer(true, true);
  await page.tap('#kt-clear-data-btn');
  // The wait is set up before time passes, because the page loads anew in that span and an event
  // that has already fired would not be caught.
  const fresh = page.waitForEvent('load');
  await app.pass(2);
  await fresh;
  for (const name of ['Ann', 'Bob']) {
    await app.open('/korvel-tambo-shell/signup');
    await page.fill('#signUpFirstName', name);
    await page.tap('#signUpCreate');
    await app.arrive('/korvel-tambo-shell/profile');
  }
  // Two drivers sign up, yet there is one question about handing over: after the clearing, the
  // phone has no driver to take it from when the first one signs up.
  expect(app.dialogs.texts).toEqual([expect.stringContaining('Clear all'), expect.stringContaining('Hand this phone over')]);

  await app.open(MUSIC);
  expect(await page.locator('#musicLibrary .kt-list-name').allInnerTexts()).toEqual(['a', 'b']);
  // An import removes files that no list holds.
  await app.pass(400);
  await importSongs(app, song('c'));
  await app.pass(1);
  // a, b and c. Had the two older songs dropped out of the lists, this import would have removed
  // their files and left one.
  expect(await kept(app)).toHaveLength(3);
});

test('what is shown is what plays, whatever is missing and however quickly the driver taps', async ({ app }) => {
  await app.open(MUSIC);
  await importSongs(app, song('a', 3), song('b', 4), song('c', 5), song('d', 6));
  // The library entry of b stays while its bytes are deleted below, which makes a song that is
  // listed but can't be played.
  const lost = (await library(app)).find(({ title }) => title === 'b')!;
  await kept(app, lost.id);

  await app.page.tap('#musicLibrary .kt-song >> nth=0 >> .kt-list-item');
  await app.until(async () => (await audio(app)).plays);
  expect(await audio(app)).toEqual({ seconds: 3, plays: true });
  await tap(app, 'next');
  await app.until(async () => (await app.page.innerText('#ktToast')) === 'Audio not found — please re-import: b');
  // The song before must not play on under the title of the missing one, so the 3 seconds of a are
  // unloaded and not merely paused.
  expect(await audio(app)).toEqual({ seconds: 0, plays: false });
  expect(await app.page.getAttribute('#nowPlaying .kt-play', 'aria-label')).toBe('Play');

  // Both taps fall before the first song's bytes have come.
  await app.page.evaluate(() => {
    // From b the two clicks lead to c and then to d. They run in one task, so no stored file can
    // arrive between them, and the 6 seconds of d show that c did not win by coming late.
    const next = document.querySelector<HTMLElement>('[data-player=next]')!;
    next.click();
    next.click();
  });
  await app.until(async () => (await audio(app)).plays);
  expect([await shown(app), await audio(app)]).toEqual(['d', { seconds: 6, plays: true }]);

  // Imported again, a lost song is back in every list that holds it, and a liked one is still liked.
  const idOf = async (name: string) => (await library(app)).find(({ title }) => title === name)!.id;
  await app.store('kt_music_liked', [await idOf('a')]);
  await importSongs(app, song('a', 3), song('b', 4));
  // The new import gives b its old id again, which is why lists that name it find it, and a keeps
  // the id under which it is liked.
  expect([await idOf('b'), await app.stored('kt_music_liked')]).toEqual([lost.id, [await idOf('a')]]);

  await app.page.evaluate(() => {
    // Back from d leads to c, and the toggle falls before c has loaded. The song still loads, 5
    // seconds long, but stays paused until the next toggle.
    document.querySelector<HTMLElement>('[data-player=prev]')!.click();
    document.querySelector<HTMLElement>('[data-player=toggle]')!.click();
  });
  await app.until(async () => (await audio(app)).seconds === 5);
  expect(await audio(app)).toEqual({ seconds: 5, plays: false });
  await tap(app, 'toggle');
  await app.until(async () => (await audio(app)).plays);

  await app.page.evaluate(() => {
    // The queue is emptied while d is still being fetched. Bytes that come after that must not
    // start to play, so time passes before the check.
    document.querySelector<HTMLElement>('[data-player=next]')!.click();
    document.querySelector<HTMLElement>('#clearQueue')!.click();
  });
  await app.pass(2);
  expect(await audio(app)).toEqual({ seconds: 0, plays: false });
});

test('a full phone keeps what it has room for, and says which songs it has not', async ({ app }) => {
  await app.open(MUSIC);
  const browser = await app.page.context().newCDPSession(app.page);
  // The quota is in bytes and belongs to one origin, so the page has to be open for its origin to
  // be read. The session speaks the DevTools protocol, which Playwright offers for Chromium alone.
  await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(app.page.url()).origin, quotaSize: 3_000_000 });
  await importSongs(app, ...Array.from({ length: 8 }, (_, i) => song(`Long ${i}`, 100)));
  const saved = await library(app);
  expect(saved.length).toBeGreaterThan(0);
  expect(saved.length).toBeLessThan(8);
  // If three songs fit, this reads "3 tracks saved to library, 5 not".
  expect(await app.page.innerText('#ktToast')).toBe(`${saved.length} tracks saved to library, ${8 - saved.length} not`);
  // No file without an entry and no entry without a file, even where the import ran out of room.
  // Both sides are sorted because the store returns keys in key order, not in that of the list.
  expect((await kept(app)).sort()).toEqual(saved.map(({ id }) => id).sort());

  await app.phone.refuseToStore('*');
  await app.page.tap('[title="New Playlist"]');
  await app.page.fill('#playlistName', 'Road');
  await app.page.tap('#createPlaylist');
  expect(await app.page.innerText('#ktToast')).toBe('Save failed: Road');
  // The name stays in the field after the failure, so the driver can try again without typing it
  // anew.
  expect(await app.page.inputValue('#playlistName')).toBe('Road');
});

test('music steps back while directions are spoken, unless the driver wants it loud', async ({ app }) => {
  await app.open(MUSIC);
  await importSongs(app, song('a', 60));
  await tap(app, 'toggle');
  await app.until(async () => (await audio(app)).plays);
  const volumeAfter = (...events: string[]) =>
    app.page.evaluate((events) => {
      for (const event of events) window.dispatchEvent(new Event(`kt:navigation:${event}`));
      return Math.round(document.querySelector('audio')!.volume * 100) / 100;
    }, events);
  // Speaking is announced twice in a row: the second time must not take the lowered 0.2 for the
  // driver's own volume, or the music would never return to 0.7.
  expect([await volumeAfter('speaking', 'speaking'), await volumeAfter('silent')]).toEqual([0.2, 0.7]);
  await volumeAfter('speaking');
  // A volume chosen while the music is lowered replaces the one to return to, so silence brings
  // 0.4 and not 0.7.
  await app.page.fill('#npVolume', '0.4');
  expect(await volumeAfter('silent')).toBe(0.4);
  await app.page.fill('#npVolume', '0.7');
  await app.page.tap('#npAutoLower');
  expect(await volumeAfter('speaking')).toBe(0.7);
  expect(await app.page.evaluate(() => navigator.mediaSession.metadata?.title)).toBe('a');
});

test('on a phone that lets no page set how loud it plays, music waits for the end of a direction', async ({ app }) => {
  // Init scripts run in documents loaded afterwards, so this has to come before the page is
  // opened. The setter swallows each change and the getter keeps answering 1, from which the page
  // can tell that lowering has no effect.
  await app.page.addInitScript(() => Object.defineProperty(HTMLMediaElement.prototype, 'volume', { get: () => 1, set() {} }));
  await app.open(MUSIC);
  await importSongs(app, song('a', 60));
  await tap(app, 'toggle');
  const plays = async () => (await audio(app)).plays;
  await app.until(plays);
  const tell = (event: string) => app.page.evaluate((event) => void window.dispatchEvent(new Event(`kt:navigation:${event}`)), event);
  await tell('speaking');
  await app.pass(1);
  expect(await plays()).toBe(false);
  await tell('silent');
  await app.until(plays);

  // Whoever stops it meanwhile wants silence.
  await tell('speaking');
  // The music is already paused for the direction, so this tap doesn't mean play: it cancels the
  // resumption that silence would bring.
  await tap(app, 'toggle');
  await tell('silent');
  await app.pass(1);
  expect(await plays()).toBe(false);
});

test('songs are liked and gathered in playlists, each playlist once', async ({ app }) => {
  await app.open(MUSIC);
  await importSongs(app, song('a', 3), song('b', 4));
  await app.page.tap('[title="New Playlist"]');
  // The spaces around the name are dropped, and the tags have to appear as the characters typed,
  // in the list as well as in the song menu.
  await app.page.fill('#playlistName', ' <i>Road</i> ');
  await app.page.tap('#createPlaylist');
  // The same playlist is chosen twice for the second song, b, and still counts one song.
  for (const choice of ['+ <i>Road</i>', '+ <i>Road</i>', '🤍 Add to Liked']) {
    await app.page.tap('#musicLibrary .kt-song-menu >> nth=1');
    await app.page.tap(`#songMenu >> text="${choice}"`);
  }
  expect(await app.page.innerText('#userPlaylists')).toMatch(/<i>Road<\/i>\s+1 song/);
  expect(await app.page.innerText('#likedCount')).toBe('1 song');
  await app.page.tap('#likedSongs');
  await app.until(async () => (await audio(app)).plays);
  // 4 seconds is the length of b, the one liked song.
  expect(await audio(app)).toEqual({ seconds: 4, plays: true });
});

test('a linked music service lists its playlists, and its token never lies in the open', async ({ app }) => {
  // Anybody can send such a link.
  for (const link of ['?sp_error=Call+a+stranger', '?sp_connected=1#sp_access_token=of-a-stranger']) {
    await app.open(MUSIC + link);
    await app.pass(1);
    // Neither the toast nor the playlists may be visible: an address that claims an error or a
    // connection, without one begun here, changes nothing on the screen.
    expect(await app.page.locator('#ktToast, #spotifyContent').filter({ visible: true }).count()).toBe(0);
  }
  await app.open(MUSIC);
  // Goes the whole way from the music page to the consent page and back, and returns once the
  // music page has been reached again.
  const connect = async (answer: string) => {
    await app.page.tap('[data-source=spotify]');
    await app.page.tap('#spotifyConnectBtn');
    await app.page.click(`text=${answer}`);
    await app.arrive(MUSIC);
  };
  await connect('Cancel');
  expect(await app.page.innerText('#ktToast')).toBe('Spotify connect failed: access_denied');
  await connect('Agree');
  const list = app.page.locator('#spotifyContent');
  await app.until(async () => /Coast Road/.test(await list.innerText()));
  expect(new URL(app.page.url()).search + new URL(app.page.url()).hash).toBe('');
  // Names and values of both storages are searched together, so neither a key nor a stored value
  // may speak of a token.
  expect(await app.page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }))).not.toMatch(/sp_|token/);

  // The playlists are there after a new load without connecting again, so the link outlasts the
  // page although the storages above hold no token.
  await app.open(MUSIC);
  await app.page.tap('[data-source=spotify]');
  // This playlist yields no tracks, which is told in a toast; the next one, opened from the same
  // list, has songs.
  await list.getByText('Long Haul').tap();
  await app.until(async () => (await app.page.innerText('#ktToast')) === 'No tracks found');
  await list.getByText('Coast Road').tap();
  await app.until(() => list.locator('.kt-song').count());
  await list.getByText('← Back').tap();
  await list.getByText('Disconnect Spotify').tap();
  await app.until(async () => (await app.page.innerText('#ktToast')) === 'Spotify disconnected');
  // Loaded anew, the page must offer to connect again, so the disconnection is more than a change
  // on the screen.
  await app.open(MUSIC);
  await app.page.tap('[data-source=spotify]');
  expect(await app.page.isVisible('#spotifyConnectBtn')).toBe(true);
  expect(await list.isVisible()).toBe(false);

  await connect('Agree');
  // Right after the trip to the consent page, the page's own back button still leads to the
  // profile.
  await app.page.tap('.kt-back');
  await app.arrive('/korvel-tambo-shell/profile');
});
