/*
 * Builds tiny MP4 files box by box and checks that blankNotes overwrites the notes in place while
 * all else keeps its offset.
 */
import { expect, test } from 'vitest';
import { blankNotes } from './video-notes.ts';

/**
 * The size comes first, big-endian, and counts the 8 bytes of the head itself. Latin1 keeps "\xa9"
 * to one byte, so that a type fills exactly four.
 */
const box = (type: string, ...held: (Buffer | string)[]): Buffer => {
  const inside = Buffer.concat(held.map((part) => Buffer.from(part)));
  const head = Buffer.alloc(8);
  head.writeUInt32BE(8 + inside.length);
  head.write(type, 4, 'latin1');
  return Buffer.concat([head, inside]);
};
/**
 * Eight bytes stand before the kind, because kindOfTrack reads it at that offset. The loose text
 * after hdlr is no box: read as a size it runs past the end, so the walk stops there, with hdlr
 * already found.
 */
const track = (kind: string, ...more: Buffer[]) => box('trak', box('mdia', box('hdlr', Buffer.alloc(8), kind), 'the samples'), ...more);

test('picture and sound stay where they are; what the camera noted beside them goes', () => {
  const place = '+42.3601-071.0589/';
  const noted = box('udta', box('\xa9xyz', place));
  const before = Buffer.concat([
    box('ftyp', 'qt  '),
    box('moov', box('mvhd', 'times'), track('vide', noted), track('soun'), box('meta', place), noted),
    box('uuid', place),
    box('mdat', 'the picture'),
  ]);
  // blankNotes writes into the array it is given, so the original is kept for comparing offsets.
  const file = Buffer.from(before);
  blankNotes(file);
  expect(file.includes(place)).toBe(false);
  for (const text of ['mvhd', 'vide', 'soun', 'the samples', 'the picture']) expect(file.indexOf(text)).toBe(before.indexOf(text));

  const positions = Buffer.concat([box('ftyp', 'qt  '), box('moov', track('vide'), track('meta'))]);
  blankNotes(positions);
  expect([positions.includes('vide'), positions.includes('meta')]).toEqual([true, false]);
});

const numbers = (...values: number[]) => {
  const bytes = Buffer.alloc(4 * values.length);
  for (const [i, value] of values.entries()) bytes.writeUInt32BE(value, 4 * i);
  return bytes;
};

test('where a dash camera was all the way goes, too, from amid the pictures', () => {
  const start = box('ftyp', 'qt  ');
  const samples = ['picture', 'place1', 'at2', 'picture', 'place3', 'picture'];
  const at = (i: number) => start.length + 8 + samples.slice(0, i).join('').length;
  // Three samples of 6, 3 and 6 bytes: the first chunk holds two of them, beginning at place1, and
  // the second holds one, at place3. Hence the runs of 9 and 6 zeros below.
  const tables = box('stbl', box('stsz', numbers(0, 0, 3, 6, 3, 6)), box('stsc', numbers(0, 2, 1, 2, 1, 2, 1, 1)), box('stco', numbers(0, 2, at(1), at(4))));
  const places = box('trak', box('mdia', box('hdlr', Buffer.alloc(8), 'meta'), box('minf', tables)));
  const file = Buffer.concat([start, box('mdat', samples.join('')), box('moov', track('vide'), places)]);
  blankNotes(file);
  expect(file.toString('latin1', at(0), at(6))).toBe(`picture${'\0'.repeat(9)}picture${'\0'.repeat(6)}picture`);
});

// The broken file claims a box larger than itself, which ends the walk; the other two have no
// "ftyp" at byte 4.
test.each([['a broken one', Buffer.concat([box('ftyp', 'qt  '), Buffer.from('\xff\xff\xff\xffmoov', 'latin1')])], ['WebM', Buffer.from('\x1aE\xdf\xa3 place')], ['an empty one', Buffer.alloc(0)]])(
  '%s stays as it is',
  (_, file) => {
    const before = Buffer.from(file);
    blankNotes(file);
    expect(file).toEqual(before);
  },
);
