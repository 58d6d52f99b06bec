import { boundedCount } from './bits.ts';
import { pixelsOfVp8 } from './frame-sizes.ts';

/** Parts by the names that the file gives them. */
const PARTS = {
  segment: 0x18538067,
  tracks: 0x1654ae6b,
  track: 0xae,
  trackNumber: 0xd7,
  codec: 0x86,
  cluster: 0x1f43b675,
  group: 0xa0,
  block: 0xa1,
  simpleBlock: 0xa3,
  // No phone writes packed blocks, or further pictures beside them.
  packing: 0x6d80,
  additions: 0x75a1,
};
/** A recording that was sent as it went on doesn't say how long these are: the next one, or the end, ends them. */
const OPEN = [PARTS.segment, PARTS.cluster];
const HOLDS_PARTS = [...OPEN, PARTS.tracks, PARTS.track, PARTS.group];
const MOST_PARTS = 500_000;
/** What browsers on phones record. Behind a frame of its successors another one may hide, which only a decoder finds. */
const VP8 = 'V_VP8';

/** Zeros may fill it up. A pattern for them would begin anew at each. */
function textOf(part: Buffer): string {
  let end = part.length;
  while (end > 0 && part[end - 1] === 0) end--;
  return part.toString('latin1', 0, end);
}

/** The pixels of the largest frame. Throws when that can't be told. */
export function largestOfWebm(file: Buffer): number {
  /** Whether each track holds pictures. */
  const tracks = new Map<number, boolean>();
  const count = boundedCount(MOST_PARTS);
  let track = { number: 0, codec: '' };
  let most = 0;

  const readBlock = (block: Buffer): void => {
    const [number, start] = readLength(block, 0);
    const isVideo = tracks.get(number);
    if (isVideo === undefined) throw new Error('a block of no track');
    if (!isVideo) return;
    const isLaced = block.readUInt8(start + 2) & 6;
    if (isLaced) throw new Error('several frames in a block');
    most = Math.max(most, pixelsOfVp8(block.subarray(start + 3)));
  };
  const readPart = (name: number, part: Buffer): void => {
    if (name === PARTS.packing || name === PARTS.additions) throw new Error('not from a phone');
    if (name === PARTS.block || name === PARTS.simpleBlock) readBlock(part);
    if (name === PARTS.trackNumber) track.number = part.readUIntBE(0, part.length);
    if (name === PARTS.codec) track.codec = textOf(part);
  };
  const keepTrack = ({ number, codec }: typeof track): void => {
    const isVideo = codec === VP8;
    if (tracks.has(number) || (codec.startsWith('V_') && !isVideo)) throw new Error('another kind of frames');
    tracks.set(number, isVideo);
  };
  const readParts = (start: number, end: number): void => {
    for (let at = start; at < end; ) {
      count();
      const nameBytes = Math.clz32(file.readUInt8(at)) - 23;
      if (nameBytes > 4) throw new Error('no name');
      const name = file.readUIntBE(at, nameBytes);
      const [length, from] = readLength(file, at + nameBytes);
      if (length === Infinity && OPEN.includes(name)) {
        at = from;
        continue;
      }
      at = from + length;
      if (at > end) throw new Error('a part longer than what holds it');
      if (name === PARTS.track) track = { number: 0, codec: '' };
      if (HOLDS_PARTS.includes(name)) readParts(from, at);
      else readPart(name, file.subarray(from, at));
      if (name === PARTS.track) keepTrack(track);
    }
  };
  readParts(0, file.length);
  return most;
}

/** A number that tells its own length by its first bits; all ones stand for "unknown". */
function readLength(bytes: Buffer, at: number): [value: number, next: number] {
  const first = bytes.readUInt8(at);
  if (!first) throw new Error('no length');
  const more = Math.clz32(first) - 24;
  let value = first & (0x7f >> more);
  let isUnknown = value === 0x7f >> more;
  for (let i = 1; i <= more; i++) {
    const byte = bytes.readUInt8(at + i);
    isUnknown &&= byte === 0xff;
    value = value * 256 + byte;
  }
  return [isUnknown ? Infinity : value, at + 1 + more];
}
