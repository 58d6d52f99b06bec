import { expect, test } from 'vitest';
import { isShowable } from './picture-size.ts';

const bytes = (...parts: Array<string | number[]>) => Buffer.concat([...parts.map((part) => Buffer.from(part as string, 'latin1')), Buffer.alloc(30)]);
const [small, large] = [[0x03, 0xe8], [0x3e, 0x80]] as [number[], number[]];
const reversed = (number: number[]) => number.toReversed();
/** An earlier segment holds what looks like a small frame. */
const jpeg = (side: number[]) => bytes('\xff\xd8\xff\xe1\x00\x0c\xff\xc0\x00\x11\x08\x00\x10\x00\x10\x03', '\xff\xc2\x00\x11\x08', side, side);

test.each<[kind: string, picture: (side: number[]) => Buffer]>([
  ['PNG', (side) => bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0', side, [0, 0], side)],
  ['JPEG', jpeg],
  ['WebP', (side) => bytes('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0\0\0\0\0', reversed(side), [0], reversed(side))],
  ['older WebP', (side) => bytes('RIFF\0\0\0\0WEBPVP8 \0\0\0\0\0\0\0\x9d\x01\x2a', reversed(side), reversed(side))],
])('a %s of a thousand pixels a side can be shown, one of 16,000 can not', (_kind, picture) => {
  expect([picture(small), picture(large)].map((picture) => isShowable(picture))).toEqual([true, false]);
});

test('what hides its size or its kind can not be shown', () => {
  const padded = bytes('\xff\xd8', ...Array.from({ length: 20 }, () => `\xff\xe1\xff\xff${'\0'.repeat(65_533)}`));
  expect([padded, bytes('GIF89a'), bytes('\0\0\0\x1cftypavif'), bytes('II*\0')].map((picture) => isShowable(picture))).toEqual([false, false, false, false]);
});

test('what moves, or is drawn a thousand times over, can not be shown', () => {
  const scans = (count: number) => Buffer.concat([jpeg(small), ...Array.from({ length: count }, () => Buffer.from([0xff, 0xda, 0, 8]))]);
  const png = (chunk: string) => bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0', small, [0, 0], small, chunk, 'IDAT');
  const webp = (flags: number) => bytes('RIFF\0\0\0\0WEBPVP8X\x0a\0\0\0', [flags, 0, 0, 0, 9, 0, 0, 9, 0, 0]);
  expect([scans(10), png('gAMA'), webp(0x10)].map((picture) => isShowable(picture))).toEqual([true, true, true]);
  expect([scans(3000), png('acTL'), webp(0x12)].map((picture) => isShowable(picture))).toEqual([false, false, false]);
});
