/** A segment of one or two dots, also with its dots or slashes escaped. Some servers cut off what follows a semicolon or a number sign first. */
const DOT_SEGMENT = /(^|\/|\\|%2f|%5c)(\.|%2e){1,2}($|\/|\\|%2f|%5c|;|%3b|#)/i;

/**
 * Whether an address leads out of the listed paths, with the caller's credentials, as soon as somebody tidies it; or
 * names a host of its own, which some servers then ask.
 */
export function leadsAstray(address: string): boolean {
  const [path = ''] = address.split('?', 1);
  return !path.startsWith('/') || DOT_SEGMENT.test(path);
}
