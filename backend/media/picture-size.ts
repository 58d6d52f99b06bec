/** More than any camera frame that the app sends. */
const MOST_PIXELS = 25_000_000;
/** In fewer no kind of picture can name its size. */
const LEAST_BYTES = 20;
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
  try {
    const pixels = kind?.pixelsOf(picture) ?? 0;
    return pixels > 0 && pixels <= mostPixels;
  } catch {
    // It ends within its head.
    return false;
  }
}

/**
 * How many pixels a picture has, and too many for what moves. Which of several heads counts is told differently by each
 * program that shows it, so the largest does.
 */
const KINDS: Array<{ begins: RegExp; pixelsOf: (picture: Buffer) => number }> = [
  { begins: /^\x89PNG/, pixelsOf: pixelsOfPng },
  { begins: /^RIFF.{4}WEBPVP8[ LX]/s, pixelsOf: pixelsOfWebp },
  { begins: /^\xff\xd8/, pixelsOf: pixelsOfJpeg },
];

/** The names of pieces, as numbers. */
const named = (name: string) => Buffer.from(name, 'latin1').readUInt32BE();
const [HEAD, MOVES] = [named('IHDR'), named('acTL')];
const HEAD_BYTES = 13;
const [LOSSY, LOSSLESS, CANVAS, FRAME] = [named('VP8 '), named('VP8L'), named('VP8X'), named('ANMF')];

function pixelsOfPng(bytes: Buffer): number {
  const first = 8;
  if (bytes.readUInt32BE(first) !== HEAD_BYTES) return Infinity;
  for (let at = first; at + 8 <= bytes.length; at += 12 + bytes.readUInt32BE(at)) {
    const name = bytes.readUInt32BE(at + 4);
    if (name === MOVES || (name === HEAD) !== (at === first)) return Infinity;
  }
  return bytes.readUInt32BE(16) * bytes.readUInt32BE(20);
}

function pixelsOfWebp(bytes: Buffer): number {
  let most = 0;
  for (let at = 12; at + 8 < bytes.length; ) {
    const [name, length, inside] = [bytes.readUInt32BE(at), bytes.readUInt32LE(at + 4), at + 8];
    if (name === FRAME || (name === CANVAS && bytes[inside]! & 2)) return Infinity;
    if (name === CANVAS) most = Math.max(most, (1 + bytes.readUIntLE(inside + 4, 3)) * (1 + bytes.readUIntLE(inside + 7, 3)));
    if (name === LOSSY) most = Math.max(most, (bytes.readUInt16LE(inside + 6) & 0x3fff) * (bytes.readUInt16LE(inside + 8) & 0x3fff));
    if (name === LOSSLESS) {
      const bits = bytes.readUInt32LE(inside + 1);
      most = Math.max(most, (1 + (bits & 0x3fff)) * (1 + ((bits >> 14) & 0x3fff)));
    }
    at = inside + length + (length % 2);
  }
  return most;
}

/** Another picture may lie behind the first, for screens that show more light. */
function pixelsOfJpeg(bytes: Buffer): number {
  let most = 0;
  let scans = 0;
  for (let at = 2; at + 10 <= bytes.length; at++) {
    if (bytes[at] !== 0xff) continue;
    const marker = bytes[at + 1]!;
    if (marker === 0xda && ++scans > MOST_SCANS) return Infinity;
    const isFrame = marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
    const [lengthAbove, colours] = [bytes[at + 2]!, bytes[at + 9]!];
    if (isFrame && lengthAbove === 0 && colours >= 1 && colours <= 4) most = Math.max(most, bytes.readUInt16BE(at + 5) * bytes.readUInt16BE(at + 7));
  }
  return most;
}
