const plain = (text: string) => text.toLowerCase().replace(/^the\s+/, '').replace(/[^\w\s]/g, '').replace(/\s+/g, ' ').trim();

/** The one place that the driver can only have meant, or null when they have to choose. */
export function clearMatch<T extends { text?: string; place_name?: string }>(found: T[], query: string): T | null {
  if (found.length < 2) return found[0] ?? null;
  const called = found.filter(({ text, place_name: name }) => plain(text ?? name ?? '') === plain(query));
  return called.length === 1 ? called[0]! : null;
}
