/*
 * Runs the outbox against a map in place of localStorage and a clock that stands still until a
 * test moves it. Changes are noted, listed as waiting and then reported as arrived, which must end
 * the wait of just what was sent. The later tests cover a phone without room and the separate keys
 * that the outbox takes over.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { changedSince, isWaiting, note, noteArrived, sentLater, waitedEach, waiting } from './outbox.ts';

const stored = new Map<string, string>();
let isFull = false;

beforeEach(() => {
  stored.clear();
  isFull = false;
  vi.useFakeTimers({ now: 1_766_534_400_000 });
  vi.stubGlobal('localStorage', {
    // A full phone fails only in writing: reading and removing go on.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem(key: string, text: string) {
      if (isFull) throw new Error('full');
      stored.set(key, text);
    },
    removeItem: (key: string) => stored.delete(key),
  });
  return () => vi.useRealTimers();
});

test('each change waits with its time until it has arrived, and one that was made again meanwhile longer', () => {
  note('profile', ['bio', 'phone']);
  vi.advanceTimersByTime(60_000);
  const sent = waiting('profile');
  note('profile', 'phone');
  // One ms after the second note of phone. Both fields arrive below, yet only bio counts as
  // changed since, as the time of the change decides and not that of its arrival.
  const askedAt = Date.now() + 1;
  vi.advanceTimersByTime(1000);
  expect(waitedEach(waiting('profile'))).toEqual({ unsentFor: { bio: 61_000, phone: 1000 } });
  // The list was taken before phone was noted again, so its older time ends the wait of bio alone.
  noteArrived(sent);
  expect(waiting('profile').map(({ of }) => of)).toEqual(['phone']);

  // An answer on its way knows nothing of what arrives now.
  note('profile', 'bio');
  noteArrived(waiting('profile'));
  expect([isWaiting('profile'), changedSince('profile', askedAt), changedSince('profile', Date.now() + 1)]).toEqual([false, ['bio'], []]);
});

test('a full phone still sends what is changed, promises nothing that ends with the page, and loses nothing that waited before', () => {
  note('name', 'name', 'Ada');
  expect(sentLater('It will be sent later.')).toBe('No connection. It will be sent later.');
  isFull = true;
  note('vote', 'ice');
  expect(sentLater('It will be sent later.')).toContain('Stay on this page');
  expect(waiting().map(({ of }) => of)).toEqual(['name', 'ice']);
  noteArrived(waiting('vote'));
  expect(waiting().map(({ of }) => of)).toEqual(['name']);
  // What waits without room is held outside the storage, where clearing the map doesn't reach it,
  // so it has to arrive before the next test.
  noteArrived(waiting());
});

test('what earlier versions left unsent is taken over, once', () => {
  stored.set('kt_profile_name_unsent', '1766534300000 Ada');
  // Phone has a time of its own after the semicolon; bio gets the one before it, 100 seconds
  // earlier.
  stored.set('kt_profile_unsent', '1766534200000;1766534300000 phone');
  stored.set('kt_user_profile', '{"bio":"Slowly","phone":"617"}');
  stored.set('kt_hazard_votes', '[{"id":"ice","choice":"confirm","at":1766534300000}]');
  expect(waiting()).toMatchObject([
    { kind: 'name', at: 1_766_534_300_000, told: 'Ada' },
    { kind: 'profile', of: 'bio', at: 1_766_534_200_000 },
    { kind: 'profile', of: 'phone', at: 1_766_534_300_000 },
    { kind: 'vote', of: 'ice', told: { vote: 'confirm' } },
  ]);
  noteArrived(waiting());
  // Once nothing waits, the outbox's own entry is gone as well as the old keys. The profile was
  // only read.
  expect([waiting(), [...stored.keys()]]).toEqual([[], ['kt_user_profile']]);

  // One time for all: what the phone has by default, such as no tolls, is no wish of the driver's.
  stored.set('kt_nav_settings_v1', '{"avoidHighways":true,"allowTolls":false,"voiceGuidance":true}');
  stored.set('kt_settings_unsent', '1766534300000');
  expect(waiting()).toEqual([{ kind: 'settings', of: 'navSettings.avoidHighways', at: 1_766_534_300_000 }]);
});
