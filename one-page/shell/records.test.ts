import { beforeEach, expect, test, vi } from 'vitest';
import { kt2 } from '../../browser/kt2.ts';
import { installApiClient } from './api-client.ts';
import { installPersistence } from './persistence.ts';
import { installStore } from './store.ts';

const stored = new Map<string, string>();
/**
 * Functions and not finished responses, so that each is built only when a request takes it.
 */
const answers: Array<() => Response> = [];
let asked = 0;

beforeEach(() => {
  stored.clear();
  asked = 0;
  answers.length = 0;
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.stubGlobal('localStorage', {
    // Real storage answers null for a missing key, where the map would give undefined.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  });
  vi.stubGlobal('document', { readyState: 'complete', querySelector: () => null });
  vi.stubGlobal('window', { addEventListener: () => {} });
  vi.stubGlobal('fetch', async () => {
    asked += 1;
    return answers.shift()!();
  });
});

test('there is one home and any number of other places, and changes go through the key that others write', () => {
  // The centre lists longitude first, which the expected lat of 42 and lng of -71 confirm.
  stored.set('kt_saved_work', '{"name":"Mill","center":[-71,42]}');
  installStore();
  installPersistence();
  const { store, v2persist } = kt2();
  expect(store!.getWork()).toMatchObject({ id: 'work', name: 'Mill', lat: 42, lng: -71 });
  store!.saveHome({ lat: 1, lng: 2 });
  // The second home has to replace the first, while the two other places below must both stay.
  store!.saveHome({ lat: 3, lng: 4 });
  store!.savePlace({ name: 'Pier' });
  store!.savePlace({ name: 'Lake', type: 'custom' });
  const names = (places: object[]) => places.map((place) => (place as { name: string }).name).sort();
  expect(names(store!.getPlaces())).toEqual(['Home', 'Lake', 'Mill', 'Pier']);
  expect(JSON.parse(stored.get('kt_saved_home')!)).toMatchObject({ lat: 3 });

  // Pier and Lake were written by the store, so they survive only if the bridge starts from the
  // older key.
  v2persist!.addSavedPlace({ name: 'Barn' });
  expect(names(store!.getPlaces())).toEqual(['Barn', 'Home', 'Lake', 'Mill', 'Pier']);
  v2persist!.set('profile.name', 'Ann');
  // Bare text, without the quotes that JSON would add.
  expect(stored.get('kt_profile_name')).toBe('Ann');
});

test('a place that the older core has written has its name and kind, and one that nobody has filled in is none', () => {
  const places = [
    { id: 'home', label: 'Home', address: '12 Depot Road', lat: null, lng: null },
    { id: 'gym', label: 'Gym', address: 'City, ST', lat: null, lng: null },
  ];
  stored.set('kt_saved_places', JSON.stringify(places));
  installStore();
  const { store } = kt2();
  // toMatchObject also compares the length of a list, so this proves that the gym is left out.
  expect(store!.getPlaces()).toMatchObject([{ type: 'home', icon: '🏠', name: 'Home', address: '12 Depot Road' }]);
  expect(store!.getHome()).toMatchObject({ address: '12 Depot Road' });
});

test('only what can do no harm is asked again', async () => {
  vi.useFakeTimers();
  installApiClient();
  const api = kt2().api!;
  const reply = (status: number, body: object) => () => new Response(JSON.stringify(body), { status });
  const outcome = async (request: Promise<{ data?: unknown }>) => {
    // Both outcomes are handled before the timers run, so a rejection on the way isn't reported as
    // unhandled.
    const settled = request.then(
      ({ data }) => data,
      (error: Error) => error.message,
    );
    // Runs through the pause between two attempts without waiting for it.
    await vi.runAllTimersAsync();
    const result = [await settled, asked];
    asked = 0;
    // Cases that must not ask again leave their second answer in the queue.
    answers.length = 0;
    return result;
  };
  answers.push(reply(500, {}), reply(200, { a: 1 }));
  expect(await outcome(api.get('/x'))).toEqual([{ a: 1 }, 2]);
  answers.push(reply(404, { message: 'gone' }), reply(200, {}));
  expect(await outcome(api.get('/x'))).toEqual(['gone', 1]);
  answers.push(reply(500, {}), reply(200, {}));
  expect(await outcome(api.post('/x', {}))).toEqual(['HTTP 500', 1]);
  vi.useRealTimers();
});
