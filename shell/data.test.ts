/*
 * Tests `KTData` against a `localStorage` made of a plain map, so that a test can plant raw text,
 * look at what was written and make writes fail. The setup runs before each test and empties the
 * map, so no test sees another's records. `KTData` looks up `localStorage` at each call, which is
 * why a stub placed after the import still works.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { KTData } from './data.ts';

const stored = new Map<string, string>();
/**
 * While true, `setItem` throws as a browser does when storage is full; reading still works.
 */
let full = false;

beforeEach(() => {
  stored.clear();
  full = false;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => {
      if (full) throw new Error('full');
      stored.set(key, text);
    },
    removeItem: (key: string) => stored.delete(key),
  });
});

test('a read lays stored fields over a fresh copy of the defaults', () => {
  stored.set('kt_music_connections_v1', '{"spotify":{"connected":true}}');
  const music = KTData.getMusicState();
  expect(music.spotify).toEqual({ connected: true });
  // Changes a field that came from the defaults; were they handed out uncopied, the next read
  // would show true.
  music.appleMusic.connected = true;
  expect(KTData.getMusicState().appleMusic.connected).toBe(false);
  stored.set('kt_music_connections_v1', '{broken');
  expect(KTData.getMusicState().spotify.connected).toBe(false);
});

test('an older profile is adopted without losing what else the driver has stored', () => {
  stored.set('kt_user_profile', '{"displayName":"Ada Lane","avatarBase64":"data:x"}');
  // Has neither name nor email, which is what makes `getProfile` turn to the older record.
  stored.set('kt_user_profile_v1', '{"phone":"555"}');
  expect(KTData.getProfile()).toMatchObject({ displayName: 'Ada Lane', username: 'Ada Lane', avatar: 'data:x', phone: '555' });
  expect(JSON.parse(stored.get('kt_user_profile_v1')!)).toMatchObject({ displayName: 'Ada Lane', phone: '555' });
});

test('lists keep the newest first and stay within their size', () => {
  // Of q0 to q20 the first drops out. Adding q5 again removes its old entry, so 19 others and the
  // new one make 20.
  for (let i = 0; i < 21; i += 1) KTData.addRecentSearch({ query: `q${i}` });
  KTData.addRecentSearch({ query: 'q5' });
  const queries = KTData.getRecentSearches().map((entry) => entry['query']);
  expect(queries.slice(0, 2)).toEqual(['q5', 'q20']);
  expect(queries).toHaveLength(20);
  expect(queries.filter((query) => query === 'q5')).toHaveLength(1);
});

test('a refused write is reported and leaves the record as it was', () => {
  full = true;
  expect(KTData.saveSavedPlaces([{ name: 'Home' }])).toBe(false);
  expect(KTData.getSavedPlaces()).toEqual([]);
});

test('what is exported can be imported', () => {
  KTData.addRoadFeedPost({ caption: 'Hello' });
  const everything = KTData.exportState();
  KTData.clearDemoData();
  expect(KTData.getRoadFeedPosts()).toEqual([]);
  KTData.importState(everything);
  expect(KTData.getRoadFeedPosts()[0]).toMatchObject({ caption: 'Hello', authorName: 'Anonymous' });
});
