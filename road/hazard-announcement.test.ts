/*
 * Pins down the exact words that announcementBuilder produces and how templateIndex picks a
 * template. A builder is created anew wherever its count of named drivers must not carry over, and
 * a fixed time of 0 is passed where the wording has to be predictable. idFor then supplies an id
 * that leads to the wanted template.
 */
import { expect, test } from 'vitest';
import { announcementBuilder, templateIndex } from './hazard-announcement.ts';

/** An id whose template in the first time bucket is the one wanted. */
const idFor = (index: number) => ['a', 'b', 'c'].find((id) => templateIndex(id, 0, 3) === index)!;

// 2_399_999 is the last millisecond of the first 40-minute bucket, so both calls hash the same
// text, 'abc:0'.
test('the template follows id and time bucket, not the moment', () => {
  expect(templateIndex('abc', 0, 3)).toBe(1);
  expect(templateIndex('abc', 2_399_999, 3)).toBe(1);
});

// 'constructor' is a name that plain objects inherit, and it must still get the general wording.
// At 49% its note is dropped too, while 'Driver' counts as no name.
test.each([
  [{ type: 'police', confidence: 85 }, 'Sam', 'Sam, police spotted ahead. Confirmed by users — high confidence, about 85%.'],
  [{ type: 'POLICE ', confidence: 60 }, 'Driver', "Police spotted ahead. About 60% chance it's still there."],
  [
    { type: 'pothole', confidence: 60, note: ' <b>deep</b>\n one ' },
    '',
    "Pothole reported in the road ahead. About 60% chance it's still there. bdeep/b one",
  ],
  [{ type: 'accident', confidence: 70 }, '', "Accident reported ahead. About 70% chance it's still there."],
  [
    { type: 'constructor', confidence: 49, note: 'never said' },
    '',
    'Hazard reported ahead. Low-confidence report, around 49% — may no longer be there, but still marked active.',
  ],
])('%j for "%s"', (hazard, userName, spoken) => {
  const built = announcementBuilder()({ ...hazard, hazardId: idFor(0) }, { userName }, 0);
  expect(built.spokenText).toBe(spoken);
});

// For the indexes 0, 1 and 2 the ids are 'b', 'c' and 'a', so three templates of each type are
// tried.
test.each(['construction', 'disabled', 'police'])('a report of %s that names no lane gets none', (type) => {
  for (const index of [0, 1, 2]) {
    expect(announcementBuilder()({ type, hazardId: idFor(index) }, {}, 0).spokenText).not.toMatch(/lane|shoulder/);
  }
  const withLane = announcementBuilder()({ type: 'construction', lane: 'left lane', hazardId: idFor(2) }, {}, 0);
  expect(withLane.spokenText).toMatch(/^Construction reported ahead in the left lane\./);
});

// At 60% the tier is moderate, so the name depends on the builder's count alone.
test('a name is used for every third moderate hazard', () => {
  const build = announcementBuilder();
  const isNamed = () => build({ type: 'police', confidence: 60 }, { userName: 'Sam' }).spokenText.startsWith('Sam');
  expect([isNamed(), isNamed(), isNamed(), isNamed()]).toEqual([false, false, true, false]);
});

// 2000 m is 1.24 miles and shows as 1.2mi, while 420 m stays in metres. A label that already ends
// in "ahead" doesn't get the word twice.
test('times follow a full stop, and the short text says how far', () => {
  const at = new Date(2026, 5, 1, 15, 27).getTime();
  const built = announcementBuilder()({ type: 'object_in_road', note: 'mattress', distanceMeters: 2000, confidence: 85, createdAt: at });
  expect(built.spokenText).toMatch(/mattress\. Reported at 3:27\sPM\.$/);
  expect(built.hudText).toBe('Object in road ahead — 85% · 1.2mi');
  expect(announcementBuilder()({ label: 'Police ahead', distanceMeters: 420, confidence: 85 }).hudText).toBe('Police ahead — 85% · 420m');
});
