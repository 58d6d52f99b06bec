const plain = (text: string) => text.toLowerCase().replace(/^the\s+/, '').replace(/[^\w\s]/g, '').replace(/\s+/g, ' ').trim();

interface Named {
  text?: string;
  place_name?: string;
  _korvel?: { kind?: string };
}

/** The one place that the driver can only have meant, or null when they have to choose. */
export function clearMatch<T extends Named>(found: T[], query: string): T | null {
  if (found.length < 2) return found[0] ?? null;
  const called = found.filter(({ text, place_name: name }) => plain(text ?? name ?? '') === plain(query));
  // A town's station often has no name but the town's.
  const towns = called.filter(({ _korvel: place }) => place?.kind === 'town');
  const [only, ...others] = towns.length ? towns : called;
  return only && !others.length ? only : null;
}
