/*
 * Checks the rules of the wall without a browser page: the order and choice of items, the media of
 * a record, and its words. Kinds are reduced to their first letters, so that a whole wall reads as
 * a string of h and p.
 */
import { expect, test } from 'vitest';
import { keBuildObservationItems } from './observation-items.ts';
import { hazardMedia, keObservationMedia } from './observation-media.ts';
import { keObservationDateLabelV78L, keObservationLabelV73E, keObservationType } from './observation-words.ts';

const posts = (count: number) => Array.from({ length: count }, (_, index) => ({ postId: index, imageUrl: '/p' }));
const hazards = (count: number) => Array.from({ length: count }, (_, index) => ({ hazardId: index, imageUrl: '/h' }));
const order = (...[postList, hazardList]: Parameters<typeof keBuildObservationItems>) =>
  keBuildObservationItems(postList, hazardList)
    .map(({ kind }) => kind[0])
    .join('');

test('two posts follow each hazard for as long as there are both', () => {
  // Three rounds of hpp use six of the ten posts, and the remaining four follow: 13 tiles.
  expect(order(posts(10), hazards(3))).toBe('hpphpphpppppp');
  expect(order(posts(1), hazards(5))).toBe('hphhhh');
  // However many posts there are, the wall ends at 500 items.
  expect(order(posts(600), hazards(0))).toHaveLength(500);
});

test('the wall shows each record once, and none that is private or has no media', () => {
  const picture = { imageUrl: '/a' };
  // Of the posts, the second repeats an id and the third has no media. The hazard has id 1 as well
  // and still stays, so ids are compared within a kind.
  expect(order([{ id: 1, ...picture }, { id: 1, ...picture }, { id: 2 }], [{ id: 1, ...picture }])).toBe('hp');
  const hidden = [{ visibility: 'Private Folder' }, { korvelEyeOptOut: true }, { folder: 'private_folder' }];
  expect(order(hidden.map((mark) => ({ ...mark, ...picture })), [])).toBe('');
});

test("a hazard's evidence is what its address ends in, and otherwise what its field says", () => {
  // A field named for images holds the video here, and the ending wins. The next record has no
  // endings, so its field names decide.
  expect(hazardMedia({ evidenceImageUrl: '/a.mp4', snapshotUrl: '/b.jpg' })).toEqual({ video: '/a.mp4', image: '', poster: '/b.jpg' });
  expect(hazardMedia({ mediaImageUrl: '/media/1', mediaVideoUrl: '/media/2' })).toEqual({ video: '/media/2', image: '/media/1', poster: '/media/1' });
  expect(keObservationMedia({ mediaUrl: '/media/1', mediaType: 'VIDEO' })).toEqual({ video: '/media/1', image: '', poster: '' });
});

test.each([
  ['car accident', '💥', 'Car on shoulder'],
  ['Black ice', '🌦️', 'Weather condition'],
  ['scope', '🚓', 'Police reported'],
  ['Falling rocks', '⚠️', 'Falling rocks'],
])('a hazard "%s" shows %s and "%s"', (type, emoji, label) => {
  // 'car accident' gets its emoji and its label from different rules, which is why both are
  // checked together.
  expect([keObservationType({ type }, 'hazard'), keObservationLabelV73E({ type }, 'hazard')]).toEqual([emoji, label]);
});

test('long captions are cut, and a date has its year only when that is another one', () => {
  expect(keObservationLabelV73E({ caption: 'a'.repeat(34) }, 'post')).toHaveLength(34);
  expect(keObservationLabelV73E({ caption: 'a'.repeat(40) }, 'post')).toBe(`${'a'.repeat(31)}...`);
  // A fixed now keeps the years comparable. Times without a zone are local, and at noon, so the
  // day is the same wherever the test runs.
  const now = new Date('2026-07-01T12:00:00');
  const label = (createdAt: unknown) => keObservationDateLabelV78L({ createdAt }, now);
  expect([label('2026-06-05T12:00:00'), label('2025-06-05T12:00:00'), label('soon')]).toEqual(['Jun 5', 'Jun 5, 2025', '']);
});
