/*
 * Checks how contacts are keyed, how phone numbers are shown and how a spoken name finds its
 * contact, without a page or stored contacts.
 */
import { expect, test } from 'vitest';
import { contactKey } from '../../lib/trusted-contacts.ts';
import { contactNamed, formatPhone } from './contact-words.ts';

const contact = (name: string, ...tel: string[]) => ({ name, tel, email: [] });

test('a contact is known by name and number, however they are written', () => {
  expect(contactKey(contact('Ann LEE ', '(617) 555-0123'))).toBe('ann lee::6175550123');
  expect(contactKey(contact('Bob'))).toBe('bob::');
});

// The Danish number has ten digits as well, so only its plus keeps it from being rewritten, even
// behind an invisible direction mark.
test.each([
  ['6175550123', '+1-617-555-0123'],
  ['1 617 555 0123', '+1-617-555-0123'],
  ['+1 (617) 555-0123', '+1-617-555-0123'],
  ['+45 12 34 56 78', '+45 12 34 56 78'],
  ['\u202a(+45) 12 34 56 78\u202c', '\u202a(+45) 12 34 56 78\u202c'],
  ['06 12 34 56 78', '06 12 34 56 78'],
  ['+49 30 1234', '+49 30 1234'],
])('%s is shown as %s', (stored, shown) => {
  expect(formatPhone([stored])).toBe(shown);
});

test('a spoken name finds the contact who has it', () => {
  // Annabel comes first and also contains "ann", so this fails unless exact names are tried before
  // partial ones.
  const contacts = [contact('Annabel'), contact('Ann')];
  expect(contactNamed(contacts, ' ann')?.name).toBe('Ann');
  expect(contactNamed(contacts, 'bel')?.name).toBe('Annabel');
  expect(contactNamed(contacts, 'zoe')).toBeNull();
});
