/*
 * Checks the music's volume for each set of focus holders, and how a playlist is found from a
 * number, a word or a name.
 */
import { expect, test } from 'vitest';
import { musicVolume, playlistFor } from './audio-focus.ts';

test.each([
  [[], 1],
  [['music', 'navigation'], 0.25],
  [['korvel_eye', 'music'], 0],
  [['korvel_eye', 'navigation'], 0.25],
  [['emergency', 'navigation'], 0],
])('while %j are heard, music has the volume %s', (held, volume) => {
  expect(musicVolume(new Set(held), {})).toBe(volume);
});

test('a driver may leave the music as it is', () => {
  expect(musicVolume(new Set(['navigation']), { duckDirections: false })).toBeUndefined();
  // An emergency silences the music before any preference is looked at.
  expect(musicVolume(new Set(['emergency']), { duckDirections: false, duckEye: false })).toBe(0);
});

test('playlists are found as people name them', () => {
  const [road, night] = [{ name: 'Road' }, { name: 'Night' }];
  const find = (asked: unknown) => playlistFor([road, night], asked);
  expect([2, '2', 'second', ' night '].map(find)).toEqual([night, night, night, night]);
  // 0 is raised to the first place; 5 and "third" point past the two playlists.
  expect([0, 5, 'third'].map(find)).toEqual([road, undefined, undefined]);
});
