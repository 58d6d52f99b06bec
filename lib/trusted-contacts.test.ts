/*
 * Checks that contacts stored as records, plain names or joined keys all come out in one shape.
 */
import { expect, test } from 'vitest';
import { readTrustedContacts } from './trusted-contacts.ts';

test('trusted contacts of every writer are found', () => {
  const stored = [
    { name: 'Ann Lee', phones: ['617 555 0123'], emails: ['ann@example.com'] },
    { name: ['Bob'], tel: ['617 555 0199'] },
    'cy young::6175550144',
    'Dora',
    null,
    {},
  ];
  // Null and the empty record drop out, while a name without a number stays. Only names from plain
  // strings get capitals.
  expect(readTrustedContacts(stored)).toEqual([
    { name: 'Ann Lee', phones: ['617 555 0123'], emails: ['ann@example.com'] },
    { name: 'Bob', phones: ['617 555 0199'], emails: [] },
    { name: 'Cy Young', phones: ['6175550144'], emails: [] },
    { name: 'Dora', phones: [], emails: [] },
  ]);
  expect(readTrustedContacts('nonsense')).toEqual([]);
});
