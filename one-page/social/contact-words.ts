import type { SyncedContact } from '../../browser/phone-contacts.ts';

export function formatPhone([first = '']: string[] = []): string {
  const digits = first.replace(/[^0-9]/g, '');
  const hasCountry = digits.length === 11 && digits.startsWith('1');
  const local = hasCountry ? digits.slice(1) : digits;
  // Ten digits may also be another country's code and a number there, in whatever signs it was copied with.
  const isForeign = !hasCountry && /^\D*\+/.test(first);
  // With a 0 or 1 begins no American number.
  return /^[2-9]\d{9}$/.test(local) && !isForeign ? `+1-${local.slice(0, 3)}-${local.slice(3, 6)}-${local.slice(6)}` : first;
}

/** An exact name wins over one that only contains what was said. */
export function contactNamed(contacts: SyncedContact[], query = ''): SyncedContact | null {
  const said = query.toLowerCase().trim();
  const named = (test: (name: string) => boolean) => contacts.find(({ name }) => test(name.toLowerCase()));
  return named((name) => name === said) ?? named((name) => name.includes(said)) ?? null;
}
