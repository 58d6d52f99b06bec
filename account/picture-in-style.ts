const PICTURE = /^(data:image\/|blob:|https?:\/\/)/i;

/** A stored picture address as a style's `url(…)`, which it can't break out of; null when it names no picture. */
export function pictureInStyle(address: unknown): string | null {
  if (typeof address !== 'string' || !PICTURE.test(address)) return null;
  return `url("${address.replace(/["\\\n\r\f]/g, (sign) => `\\${sign.charCodeAt(0).toString(16)} `)}")`;
}
