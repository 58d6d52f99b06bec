export interface TrustedContact {
  name: string;
  phones: string[];
  emails: string[];
}

/** Names one trusted contact: the name as it sounds, and the digits of the first number. */
export const contactKey = ({ name, tel }: { name: string; tel: string[] }) =>
  `${name.toLowerCase().trim()}::${(tel[0] ?? '').replace(/[^0-9]/g, '')}`;

const texts = (value: unknown) =>
  (Array.isArray(value) ? value : [value]).filter((text): text is string => typeof text === 'string' && text.trim() !== '');

/**
 * Trusted contacts as any writer keeps them: whole records, names alone, or keys of name and number ("ann lee::6175550123").
 * Whoever reads them gets all, so that a notice in an emergency never goes to nobody.
 */
export function readTrustedContacts(stored: unknown): TrustedContact[] {
  return (Array.isArray(stored) ? stored : []).flatMap((entry: unknown): TrustedContact[] => {
    if (typeof entry === 'string') {
      const [name = '', phone] = entry.split('::');
      return name.trim() || phone
        ? [{ name: name.trim().replace(/(^|\s)\p{L}/gu, (letter) => letter.toUpperCase()), phones: texts(phone), emails: [] }]
        : [];
    }
    if (!entry || typeof entry !== 'object') return [];
    const { name, displayName, phone, phones, phoneNumbers, tel, email, emails } = entry as Record<string, unknown>;
    const found = {
      name: texts([name, displayName].flat())[0] ?? '',
      phones: [phones, phoneNumbers, phone, tel].flatMap(texts),
      emails: [emails, email].flatMap(texts),
    };
    return found.name || found.phones.length > 0 || found.emails.length > 0 ? [found] : [];
  });
}
