/** An address from a post or a notice, or an empty text where it leads to anything but the web: it could be a script. */
export function webAddress(address: string): string {
  return URL.canParse(address, location.href) && /^https?:$/.test(new URL(address, location.href).protocol) ? address : '';
}
