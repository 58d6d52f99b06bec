/*
 * Builds the heads of pictures byte by byte and checks which of them `isShowable` lets through.
 * The pictures hold no real image data, since only sizes, piece names and markers are read. Beside
 * plain small and large ones there are files that name several sizes, hide theirs, move or are
 * drawn very often.
 */
import { expect, test } from 'vitest';
import { isShowable } from './picture-size.ts';

/**
 * Latin-1 turns each character into one byte. The zeros at the end keep reads near the end of a
 * short head within the buffer.
 */
const bytes = (...parts: Array<string | number[]>) => Buffer.concat([...parts.map((part) => Buffer.from(part as string, 'latin1')), Buffer.alloc(30)]);
/**
 * 1000 and 16,000, high byte first: a million pixels a side squared is below the limit of 25
 * million, 256 million is above it.
 */
const [small, large] = [[0x03, 0xe8], [0x3e, 0x80]] as [number[], number[]];
/**
 * WebP stores its numbers low byte first.
 */
const reversed = (number: number[]) => number.toReversed();
/** An earlier segment holds what looks like a small frame. */
const jpeg = (side: number[]) => bytes('\xff\xd8\xff\xe1\x00\x0c\xff\xc0\x00\x11\x08\x00\x10\x00\x10\x03', '\xff\xc2\x00\x11\x08', side, side, '\x03');
const png = (side: number[], ...pieces: string[]) => bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0', side, [0, 0], side, '\x08\x02\0\0\0CRC.', ...pieces);

test.each<[kind: string, picture: (side: number[]) => Buffer]>([
  ['PNG', png],
  ['JPEG', jpeg],
  ['WebP', (side) => bytes('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\0\0\0\0', reversed(side), [0], reversed(side))],
  ['older WebP', (side) => bytes('RIFF\0\0\0\0WEBPVP8 \0\0\0\0\0\0\0\x9d\x01\x2a', reversed(side), reversed(side))],
])('a %s of a thousand pixels a side can be shown, one of 16,000 can not', (_kind, picture) => {
  expect([picture(small), picture(large)].map((picture) => isShowable(picture))).toEqual([true, false]);
});

/**
 * 13 letters 40,000 times make 520,000 bytes, so what follows lies far behind the head.
 */
const text = 'what you like'.repeat(40_000);
/**
 * Laid out as in a PNG: four bytes of length, the name, the content and four bytes in place of a
 * checksum, which is never compared.
 */
const piece = (name: string, inside = '') => `\0${String.fromCharCode(inside.length >> 16, (inside.length >> 8) & 255, inside.length & 255)}${name}${inside}CRC.`;

// The `IDAT` within the long text must not pass for a piece: the walk goes by lengths and still
// reaches `acTL`. Both files of 26 bytes are just long enough to be looked into, as those below 20
// are let through.
test.each([
  ['a PNG with another piece before its header', bytes('\x89PNG\r\n\x1a\n', piece('abCd', '\0\0\0\x10\0\0\0\x10'), png(large).toString('latin1', 8))],
  ['a PNG with a second header', png(small, png(large).toString('latin1', 8))],
  ['a PNG that moves, behind a long text', png(small, piece('tEXt', `${text}IDAT`), piece('acTL', '12345678'), piece('IDAT'))],
  ['a large WebP on a small canvas', bytes('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\0\0\0\0\x0f\0\0\x0f\0\0VP8L\x06\0\0\0\x2f\xff\xff\xff\x0f')],
  ['a WebP of 26 bytes', Buffer.from('RIFF\x12\0\0\0WEBPVP8L\x06\0\0\0\x2f\xff\xff\xff\x0f\0', 'latin1')],
  ['a GIF of 26 bytes', Buffer.from('GIF89a\xff\xff\xff\xff\0\0\0,\0\0\0\0\xff\xff\xff\xff\0\x02\0;', 'latin1')],
  ['a JPEG with a large one behind it', Buffer.concat([jpeg(small), jpeg(large)])],
  ['a JPEG that hides its size', bytes('\xff\xd8', piece('\xff\xe1', text))],
  ['other kinds', bytes('\0\0\0\x1cftypavif')],
])('%s can not be shown', (_name, picture) => {
  expect(isShowable(picture)).toBe(false);
});

test('what moves, or is drawn a thousand times over, can not be shown', () => {
  // Each marker `ff da` counts as one scan; 10 stay below the limit of 100, 3000 don't.
  const scans = (count: number) => Buffer.concat([jpeg(small), ...Array.from({ length: count }, () => Buffer.from([0xff, 0xda, 0, 8])), Buffer.alloc(9)]);
  // A canvas of 10 by 10, as sides are stored less one. Bit 2 of the flags says that it moves:
  // 0x12 has it, 0x10 doesn't.
  const webp = (flags: number) => bytes('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0', [flags, 0, 0, 0, 9, 0, 0, 9, 0, 0]);
  const moving = png(small, piece('acTL', '12345678'), piece('IDAT'));
  expect([scans(10), png(small, piece('gAMA'), piece('IDAT')), webp(0x10)].map((picture) => isShowable(picture))).toEqual([true, true, true]);
  expect([scans(3000), moving, webp(0x12)].map((picture) => isShowable(picture))).toEqual([false, false, false]);
});
