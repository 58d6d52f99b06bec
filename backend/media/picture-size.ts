/** More than any camera frame that the app sends. */
const MOST_PIXELS = 25_000_000;
/** In fewer there is no picture. */
const LEAST_BYTES = 30;
/** The size stands in so many. */
const HEAD_BYTES = 400_000;
/** A camera's picture has ten at most. Each draws all of it once more. */
const MOST_SCANS = 100;

/**
 * Whether phones can show a picture. A file of some kilobytes may have so many pixels that a phone runs out of memory, or
 * keep it drawing for minutes, and with it ends whatever else the page does.
 */
export function isShowable(picture: Buffer, mostPixels = MOST_PIXELS): boolean {
  if (picture.length < LEAST_BYTES) return true;
  // Browsers look at this, not at what a picture is called, and know many more kinds than phones take.
  const kind = KINDS.find(({ begins }) => begins.test(picture.toString('latin1', 0, 16)));
  if (!kind) return false;
  const head = picture.subarray(0, HEAD_BYTES);
  const [width, height] = kind.sizeOf(head);
  const pixels = width * height;
  return pixels > 0 && pixels <= mostPixels && kind.isStill(head, picture);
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

function hasFewScans(_head: Buffer, picture: Buffer): boolean {
  let scans = 0;
  for (let at = picture.indexOf(SCAN); at >= 0 && scans <= MOST_SCANS; at = picture.indexOf(SCAN, at + 2)) scans++;
  return scans <= MOST_SCANS;
}
const SCAN = Buffer.from([0xff, 0xda]);

const KINDS: Array<{ begins: RegExp; sizeOf: (head: Buffer) => Size; isStill: (head: Buffer, picture: Buffer) => boolean }> = [
  { begins: /^\x89PNG/, sizeOf: sizeOfPng, isStill: (head) => !head.subarray(0, Math.max(0, head.indexOf('IDAT'))).includes('acTL') },
  { begins: /^RIFF.{4}WEBP/s, sizeOf: sizeOfWebp, isStill: (head) => head.toString('latin1', 12, 16) !== 'VP8X' || !(head[20]! & 2) },
  { begins: /^\xff\xd8/, sizeOf: sizeOfJpeg, isStill: hasFewScans },
];
