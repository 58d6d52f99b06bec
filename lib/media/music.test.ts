/*
 * Checks the song lists, the reading of stored playlists and the stepping through the queue on
 * plain values, without a player or a database. Most list tests join one-letter ids into one
 * string, so a single comparison covers both which songs are there and their order.
 */
import { expect, test } from 'vitest';
import { asPlaylist, importedTrack, inOrder, playingTime, withImported, withPlaylistTrack, withRecent } from './music.ts';
import { afterEnd, indexAfter, indexBefore, type Repeat } from './play-queue.ts';

/**
 * The title passes through importedTrack, so its dashes and underscores become spaces. The date is
 * set afterwards, since importedTrack stamps the current time and sorting by date would then vary
 * from run to run.
 */
const track = (id: string, title = id, addedAt = 0) => ({ ...importedTrack(`${title}.mp3`, id, 0), addedAt });
const ids = (tracks: Array<{ id: string }>) => tracks.map(({ id }) => id).join('');

test('the same song imported again keeps its place under its new id', () => {
  const again = importedTrack('my_song.m4a', 'c', 0);
  expect(again.title).toBe('my song');
  // "my-song" and "my_song" both become "my song" by the same artist, so c takes the place of a.
  // In the next line the titles differ and c is appended.
  expect(ids(withImported([track('a', 'my-song'), track('b')], again))).toBe('cb');
  expect(ids(withImported([track('a')], again))).toBe('ac');
});

test('the last fifty songs are remembered, each once', () => {
  const fifty = Array.from({ length: 50 }, (_, i) => track(`${i}`));
  expect(withRecent(fifty, track('7'))).toHaveLength(50);
  expect(withRecent(fifty, track('7'))[0]!.id).toBe('7');
  // With a new song in front there are 51, and the cut drops the last, 49.
  expect(withRecent(fifty, track('new')).at(-1)!.id).toBe('48');
});

test('a playlist takes a song once', () => {
  const lists = [{ id: 'p', name: 'P', tracks: [track('a')], createdAt: 0 }];
  expect(ids(withPlaylistTrack(lists, 'p', track('a'))[0]!.tracks)).toBe('a');
  expect(ids(withPlaylistTrack(lists, 'p', track('b'))[0]!.tracks)).toBe('ab');
});

test('playlists of earlier versions play, whatever they call their songs', () => {
  const old = asPlaylist({ id: 'p', name: 'Road', items: [{ filename: 'a.mp3', src: '/a.mp3' }, { id: 'b', title: 'B' }] });
  // A song without an id gets its address as one; b has an id but no address, so its url is null.
  expect(old.tracks.map(({ id, title, url }) => [id, title, url])).toEqual([['/a.mp3', 'a.mp3', '/a.mp3'], ['b', 'B', null]]);
  expect(asPlaylist({ name: 'Empty' }).tracks).toEqual([]);
});

test('the library is sorted by title or by date', () => {
  const library = [track('a', 'zebra', 5), track('b', 'Élan', 9), track('c', 'echo', 9)];
  // The comparison goes by locale and files É with e; by character code "Élan" would come after
  // "zebra". Where artists or dates are equal, the sort keeps the library's order.
  expect(ids(inOrder(library, 'title'))).toBe('cba');
  expect(ids(inOrder(library, 'artist'))).toBe('abc');
  expect(ids(inOrder(library, 'recent'))).toBe('bca');
});

// Minutes run on past the hour. A media element gives NaN as its duration before it knows it, and
// Infinity for a stream.
test.each([[187, '3:07'], [4500, '75:00'], [0, '0:00'], [Number.NaN, '0:00'], [Infinity, '0:00']])('%d s play for %s', (seconds, text) => {
  expect(playingTime(seconds)).toBe(text);
});

test('Next and Previous go round the queue, and Previous first to the start of the song', () => {
  const queue = { length: 3, shuffle: false };
  expect([0, 1, 2].map((index) => indexAfter({ ...queue, index }))).toEqual([1, 2, 0]);
  expect([0, 1, 2].map((index) => indexBefore({ ...queue, index }, 3))).toEqual([2, 0, 1]);
  // Exactly 3 seconds still leads to the song before; only more than that restarts the current
  // one.
  expect(indexBefore({ ...queue, index: 1 }, 3.5)).toBeNull();
});

test.each<[Repeat, index: number, string]>([
  ['none', 0, 'next'],
  ['none', 1, 'stop'],
  ['all', 1, 'next'],
  ['one', 0, 'again'],
])('after a song, repeat %s at position %i means %s', (repeat, index, then) => {
  expect(afterEnd({ index, length: 2, shuffle: false }, repeat)).toBe(then);
});
