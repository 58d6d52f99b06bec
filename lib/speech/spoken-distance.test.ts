/*
 * Checks the wording of distances for a driver. Whole lines go through cleanSpokenDistance, which
 * finds the feet in them and rewords them with feetPhrase; distanceWords starts from metres
 * instead. Its phrases are turned back into metres and compared with what went in.
 */
import { expect, test } from 'vitest';
import { cleanSpokenDistance, distanceWords, feetPhrase } from './spoken-distance.ts';

// "18 17" is joined to 1817, and below 2000 feet the nearest multiple of 50 is 1800. 3800 rounds
// by 500 to 4000, where miles begin. One digit or six don't match the patterns, and 00 has no
// phrase, so those lines keep their feet.
test.each([
  ['In 18 17 ft turn left', 'in 1800 feet turn left'],
  ['in 25 00 feet', 'in 2500 feet'],
  ['in 10 feet', 'in 25 feet'],
  ['in 37 ft', 'in 25 feet'],
  ['in 99 feet', 'in 100 feet'],
  ['in 249 ft', 'in 250 feet'],
  ['in 984 feet', 'in 1000 feet'],
  ['IN 1817FT, keep left', 'in 1800 feet, keep left'],
  ['in 2625 feet, turn right', 'in 2500 feet, turn right'],
  ['in 3800 feet, keep left', 'in one mile, keep left'],
  ['in 6000 feet', 'in one mile'],
  ['In 7000 feet, turn left', 'in 1 and a quarter miles, turn left'],
  ['in 10000 feet', 'in 2 miles'],
  ['in 12000 feet', 'in 2 and a quarter miles'],
  ['in 13200 feet', 'in 2 and a half miles'],
  ['in 15000 feet', 'in 2 and three quarters miles'],
  ['in 60000 feet', 'in 11 miles'],
  ['within 1817 ft', 'within 1800 feet'],
  ['About 60 foot', 'About 50 feet'],
  ['in 300 feet stop, then  in 900 feet turn', 'in 300 feet stop, then in 900 feet turn'],
  ['in 5 feet', 'in 5 feet'],
  ['in 100000 feet', 'in 100000 feet'],
  ['in 00 feet', 'in 00 feet'],
  ['in 300 feetlong', 'in 300 feetlong'],
  ['in half a  mile, turn left ', 'in half a mile, turn left'],
  ['  ', '  '],
])('%j is spoken as %j', (line, spoken) => {
  expect(cleanSpokenDistance(line)).toBe(spoken);
});

test('no line is an empty one, and no distance has no phrase', () => {
  expect(cleanSpokenDistance()).toBe('');
  expect([0, -3, NaN, Infinity].map(feetPhrase)).toEqual([null, null, null, null]);
});

test('a distance ahead is never more than an eighth off, nor 25 m', () => {
  const unit = (words: string) => (/feet/.test(words) ? 0.3048 : 1609.344);
  // The first match wins, so "three quarters" has to stand before "quarter", which matches it too.
  const fractions: Array<[RegExp, number]> = [[/half/, 0.5], [/three quarters/, 0.75], [/quarter/, 0.25]];
  // "Half a mile" has no leading number: parseFloat gives NaN, which becomes 0 before the fraction
  // is added.
  const metresOf = (words: string) =>
    ((Number.parseFloat(words) || (words === 'one mile' ? 1 : 0)) + (fractions.find(([name]) => name.test(words))?.[1] ?? 0)) * unit(words);
  for (let metres = 20; metres < 40_000; metres += 7) {
    const words = distanceWords(metres);
    // The wider limit holds: 25 m up to 200 m, an eighth of the distance beyond.
    expect(Math.abs(metresOf(words) - metres), `${metres}: ${words}`).toBeLessThan(Math.max(25, metres / 8));
  }
  expect([150, 805, 1250, 1600, 3700, 19_000].map(distanceWords)).toEqual([
    '500 feet', 'half a mile', 'three quarters of a mile', 'one mile', '2 and a quarter miles', '12 miles',
  ]);
});
