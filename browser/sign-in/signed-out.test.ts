/*
 * Runs sign-out and the next sign-in against a localStorage kept in a Map, through the real device
 * store and outbox. Each test stores private records, signs the phone out, lets pages add
 * something meanwhile, then signs in and compares what is back under the plain keys.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { note, waiting } from '../records/outbox.ts';
import { noteSession, noteSignedOut } from './signed-out.ts';

const stored = new Map<string, string>();
const keep = (records: Record<string, unknown>) => {
  for (const [key, value] of Object.entries(records)) stored.set(key, JSON.stringify(value));
};
const kept = (key: string) => JSON.parse(stored.get(key) ?? 'null') as unknown;
/**
 * Letters that all keys and texts together may take. Infinity never refuses a write.
 */
let room = Infinity;

beforeEach(() => {
  stored.clear();
  room = Infinity;
  // The device store looks localStorage up at each access, so a stub set after the import still
  // reaches it.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, text: string) {
      // The key being written doesn't count with its old text, since the new text replaces it.
      const others = [...stored].filter(([other]) => other !== key).flat().join('').length;
      if (others + key.length + text.length > room) throw new Error('full');
      stored.set(key, text);
    },
    removeItem: (key: string) => stored.delete(key),
    key: (index: number) => [...stored.keys()][index],
    get length() {
      return stored.size;
    },
  });
});

const RECORDS = {
  kt_user_profile: { displayName: 'Ada', email: 'ada@example.com', signedIn: true },
  kt_user_profile_v1: { displayName: 'Ada', email: 'ada@example.com', phone: '617 555 0100' },
  kt_saved_places: [{ id: 'home', address: '1 Elm Street' }],
  'kt2.savedPlaces': [{ id: 'home', address: '1 Elm Street' }],
  kt_recent_searches_v2: [{ name: 'Elm Street Clinic' }],
  kt_synced_contacts: [{ name: 'Ben', tel: ['617 555 0101'] }],
  kt_nav_settings_v1: { avoidHighways: true },
};

test('what waits to be sent waits for its driver, too', () => {
  keep(RECORDS);
  note('profile', 'bio');
  note('vote', 'ice');
  noteSignedOut();
  expect(waiting()).toEqual([]);
  note('profile', 'phone');
  noteSession(true);
  // The test never notes 'places': noteSignedIn adds it as soon as it finds anything hidden.
  expect(waiting().map(({ of }) => of).toSorted()).toEqual(['bio', 'ice', 'phone', 'places']);
});

test.each([Infinity, 900])('a phone that is signed out shows nothing private on any page until its driver is back, with room for %s letters', (letters) => {
  keep(RECORDS);
  room = letters;
  // The first call turns signedIn to false, which is what makes the second return early.
  expect([noteSignedOut(), noteSignedOut()]).toEqual([true, false]);
  const shown = [...stored].filter(([key]) => !key.startsWith('kt_until_sign_in:'));
  expect(JSON.stringify(shown)).not.toMatch(/@|617|Elm|Ben/);
  expect(kept('kt_nav_settings_v1')).toEqual({ avoidHighways: true });
  expect(kept('kt_user_profile')).toMatchObject({ displayName: 'Ada', signedIn: false, wasSignedIn: true });

  room = Infinity;
  // What pages may store while signed out. The empty email must not win over the hidden one, so
  // the merge drops empty strings.
  keep({ kt_synced_contacts: RECORDS.kt_synced_contacts, kt_recent_searches_v2: [{ name: 'Pool' }], kt_user_profile: { displayName: 'Ada', email: '', signedIn: false, wasSignedIn: true } });
  // Also when the phone never heard the answer to the sign-in itself.
  expect([noteSession(undefined), noteSession(true)]).toEqual([false, false]);
  // Newer entries come first, then the hidden ones whose identity isn't among them yet.
  expect(kept('kt_recent_searches_v2')).toEqual([{ name: 'Pool' }, { name: 'Elm Street Clinic' }]);
  expect(kept('kt_saved_places')).toEqual(RECORDS.kt_saved_places);
  // Picked again meanwhile.
  expect(kept('kt_synced_contacts')).toEqual(RECORDS.kt_synced_contacts);
  // Nothing remains of wasSignedIn, because it is set to undefined and JSON leaves such fields
  // out.
  expect([kept('kt_user_profile'), kept('kt_user_profile_v1')]).toEqual([RECORDS.kt_user_profile, RECORDS.kt_user_profile_v1]);
  expect([...stored.keys()].join()).not.toContain('kt_until_sign_in');
});
