/** More than any camera frame that the app sends. */
const MOST_PIXELS = 25_000_000;
/** In fewer there is no picture. */
const LEAST_BYTES = 30;

/**
 * Whether phones can show a picture, by its first bytes. A file of some kilobytes may have so many pixels that a phone
 * runs out of memory, and with it ends whatever else the page does.
 */
export function isShowable(start: Buffer, mostPixels = MOST_PIXELS): boolean {
  if (start.length < LEAST_BYTES) return true;
  // Browsers look at this, not at what a picture is called, and know many more kinds than phones take.
  const letters = start.toString('latin1', 0, 16);
  const read = letters.startsWith('\x89PNG') ? sizeOfPng : /^RIFF.{4}WEBP/s.test(letters) ? sizeOfWebp : letters.startsWith('\xff\xd8') ? sizeOfJpeg : null;
  if (!read) return false;
  const [width, height] = read(start);
  return width * height <= mostPixels;
}

type Size = [width: number, height: number];
const UNKNOWN: Size = [Infinity, 1];

const sizeOfPng = (bytes: Buffer): Size => [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];

function sizeOfWebp(bytes: Buffer): Size {
  const kind = bytes.toString('latin1', 12, 16);
  if (kind === 'VP8X') return [1 + bytes.readUIntLE(24, 3), 1 + bytes.readUIntLE(27, 3)];
  if (kind === 'VP8 ') return [bytes.readUInt16LE(26) & 0x3fff, bytes.readUInt16LE(28) & 0x3fff];
  const bits = bytes.readUInt32LE(21);
  return [1 + (bits & 0x3fff), 1 + ((bits >> 14) & 0x3fff)];
}

/** In one of its segments, which may come after others of any length. */
function sizeOfJpeg(bytes: Buffer): Size {
  for (let at = 2; at + 9 <= bytes.length; ) {
    const marker = bytes[at] === 0xff ? bytes[at + 1]! : 0xff;
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    if (isFrame) return [bytes.readUInt16BE(at + 7), bytes.readUInt16BE(at + 5)];
    const isAlone = marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd8);
    at += marker === 0xff ? 1 : isAlone ? 2 : 2 + bytes.readUInt16BE(at + 2);
  }
  return UNKNOWN;
}
