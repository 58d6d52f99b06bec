import { type Bits, bitsOf } from './bits.ts';

/** The pixels of a VP8 frame by its own header, or 0 where it has as many as the one before. */
export function pixelsOfVp8(frame: Buffer): number {
  const isKey = frame.length > 0 && !(frame[0]! & 1);
  return isKey ? (frame.readUInt16LE(6) & 0x3fff) * (frame.readUInt16LE(8) & 0x3fff) : 0;
}

/** Other kinds of frames name their size in a set of parameters, which may come with any of them. */
export interface ParameterSets {
  isOne(part: Buffer): boolean;
  pixelsOf(set: Buffer): number;
}

/** A larger set holds what no phone writes. */
const LARGEST_SET = 4000;
/** A three after two zeros only keeps them apart from what marks a beginning. */
const withoutMarks = (set: Buffer) => Buffer.from(set.toString('latin1', 0, LARGEST_SET).replaceAll('\0\0\x03', '\0\0'), 'latin1');

const AVC_PLAIN = [66, 77, 88];
const AVC_HIGH = [100, 110, 122, 244];

export const AVC: ParameterSets = {
  isOne: (part) => (part[0]! & 0x1f) === 7,
  pixelsOf(set) {
    const bits = bitsOf(withoutMarks(set));
    bits.skip(8);
    const profile = bits.read(8);
    bits.skip(16);
    bits.readShort();
    if (AVC_HIGH.includes(profile)) skipHighProfile(bits);
    else if (!AVC_PLAIN.includes(profile)) throw new Error('no profile that phones film in');
    bits.readShort();
    const order = bits.readShort();
    if (order === 0) bits.readShort();
    if (order === 1) {
      bits.skip(1);
      for (let left = 2; left > 0; left--) bits.readSigned();
      for (let left = bits.readShort(); left > 0; left--) bits.readSigned();
    }
    bits.readShort();
    bits.skip(1);
    const [columns, rows] = [bits.readShort() + 1, bits.readShort() + 1];
    const isInterlaced = !bits.read(1);
    return columns * 16 * rows * 16 * (isInterlaced ? 2 : 1);
  },
};

function skipHighProfile(bits: Bits): void {
  const hasFullColours = bits.readShort() === 3;
  if (hasFullColours) bits.skip(1);
  bits.readShort();
  bits.readShort();
  bits.skip(1);
  const hasLists = bits.read(1);
  if (!hasLists) return;
  for (let list = 0; list < (hasFullColours ? 12 : 8); list++) {
    if (!bits.read(1)) continue;
    for (let left = list < 6 ? 16 : 64, last = 8, next = 8; left > 0; left--) {
      if (next) next = (last + bits.readSigned() + 256) % 256;
      last = next || last;
    }
  }
}

export const HEVC: ParameterSets = {
  // Further layers, as of films in 3D, are for other players.
  isOne: (part) => ((part[0]! >> 1) & 0x3f) === 33 && !(part[0]! & 1) && part[1]! >> 3 === 0,
  pixelsOf(set) {
    const bits = bitsOf(withoutMarks(set));
    bits.skip(16 + 4);
    const layers = bits.read(3);
    bits.skip(1 + 96);
    const has = Array.from({ length: layers }, () => [bits.read(1), bits.read(1)]);
    if (layers) bits.skip(2 * (8 - layers));
    for (const [profile, level] of has) bits.skip((profile ? 88 : 0) + (level ? 8 : 0));
    bits.readShort();
    if (bits.readShort() === 3) bits.skip(1);
    return bits.readShort() * bits.readShort();
  },
};
