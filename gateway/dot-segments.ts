/** A segment of one or two dots, also with its dots or slashes escaped. */
const DOT_SEGMENT = /(^|\/|\\|%2f|%5c)(\.|%2e){1,2}($|\/|\\|%2f|%5c)/i;

/** Such a path leads out of the listed ones, with the caller's credentials, as soon as somebody tidies it. */
export function hasDotSegment(address: string): boolean {
  const [path = ''] = address.split('?', 1);
  return DOT_SEGMENT.test(path);
}
