const OWN_SITE = 'https://own.invalid';

/**
 * The address of a picture or video that somebody else's record names, when a page may load it: from our own site, from
 * another one over https, or carried in the text itself. Otherwise an empty text.
 */
export function mediaAddress(value: unknown): string {
  if (typeof value !== 'string' || !value.trim()) return '';
  const address = value.trim();
  if (/^data:(image|video)\//i.test(address)) return address;
  try {
    return new URL(address, OWN_SITE).protocol === 'https:' ? address : '';
  } catch {
    return '';
  }
}
