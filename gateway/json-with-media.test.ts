/*
 * Checks that cutting media out of a JSON text and putting them back changes nothing, and that the
 * limit counts only what is left.
 */
import { expect, test } from 'vitest';
import { readJsonWithMedia } from './json-with-media.ts';

/**
 * 22 + 4 × 50,000 = 200,022 characters, above the 100,000 from which media are cut out.
 */
const photo = `data:image/png;base64,${'QUJD'.repeat(50_000)}`;

test.each<[string, unknown]>([
  ['photos beside other texts', { text: 'é "data:image/png', photos: [photo, photo.replace('QUJD', 'REVG')], after: [1, null] }],
  ['a text that quotes one', { text: `See "${photo}"` }],
  ['one that is no base64', { photo: `${photo}\nü` }],
])('%s are read as they were written', (_, value) => {
  expect(readJsonWithMedia(Buffer.from(JSON.stringify(value)), 1_000_000)).toEqual({ value });
});

test('only photos and videos may be large, and a broken text is none', () => {
  // Each é takes two bytes, so 4000 are left beside the photo's mark.
  expect(readJsonWithMedia(Buffer.from(JSON.stringify([photo, 'é'.repeat(2000)])), 3000)).toBeNull();
  expect(() => readJsonWithMedia(Buffer.from(`{"photo":"${photo}"`), 3000)).toThrow(SyntaxError);
  // Without a closing quote nothing is cut out, so the limit has to let the whole text through to
  // the parser.
  expect(() => readJsonWithMedia(Buffer.from(`{"photo":"${photo}`), 300_000)).toThrow(SyntaxError);
});
