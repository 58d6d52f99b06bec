/*
 * Replaces the synced list in a stubbed storage and follows two trusted keys, one whose contact
 * drops out and one whose contact comes in.
 */
import { expect, test, vi } from 'vitest';
import { emergencyContacts, storeSyncedContacts } from './phone-contacts.ts';

test('who is trusted keeps the number abroad when the list of contacts is replaced', () => {
  const stored = new Map([
    ['kt_synced_contacts', JSON.stringify([{ name: 'Mette', tel: ['+45 12 34 56 78'], email: [] }])],
    ['kt_trusted_contacts', JSON.stringify(['mette::4512345678', 'ann lee::6175550123'])],
  ]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
  // Mette's key finds her record in the old list alone, so the record with its +45 takes the key's
  // place; Ann Lee's finds hers in the new list and stays a key.
  expect(storeSyncedContacts([{ name: 'Ann Lee', tel: ['617 555 0123'], email: [] }])).toBe(true);
  expect(emergencyContacts().map(({ phones }) => phones)).toEqual([['+45 12 34 56 78'], ['617 555 0123']]);
  expect(JSON.parse(stored.get('kt_trusted_contacts')!)[1]).toBe('ann lee::6175550123');
});
