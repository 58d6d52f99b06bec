/*
 * Overfills a small in-memory database, one transaction per answer, to see the oldest go first.
 */
import { expect, test } from 'vitest';
import { openDatabase } from '../database.ts';
import { keptAnswers } from './kept-answers.ts';

test('whoever asks for the streets of all the world leaves drivers room for their own records', () => {
  const records = openDatabase(':memory:', 12_000_000);
  const answers = keptAnswers(records)<string>('roads', 1000);
  const asked = Array.from({ length: 100 }, (_, i) => String(i));
  for (const place of asked) answers.set([[place, 'x'.repeat(90_000)]]);
  // Quoted as JSON, each takes 90,002 bytes: eleven fit into the map's share, a twelfth doesn't.
  expect(asked.filter((place) => answers.get(place))).toEqual(asked.slice(-11));
  records.close();
});
