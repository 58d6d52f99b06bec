import { expect, test } from 'vitest';
import { clearMatch } from './clear-match.ts';

test('a place is clear when it is the only one, or the only one of its name', () => {
  const places = (...names: string[]) => names.map((text) => ({ text }));
  expect(clearMatch(places('Mill Pond Grill'), 'mill pond')).toEqual({ text: 'Mill Pond Grill' });
  expect(clearMatch(places('Mill Pond', 'Mill Pond Grill'), 'the mill pond')).toEqual({ text: 'Mill Pond' });
  expect(clearMatch(places('Corner Mug', 'Corner Mug'), 'corner mug')).toBeNull();
  expect(clearMatch(places('Elm Street', 'Elm Court'), 'elm')).toBeNull();
  const [station, town] = ['train_station', 'town'].map((kind) => ({ text: 'Marlport', _korvel: { kind } })) as [object, object];
  expect(clearMatch([station, town], 'Marlport')).toBe(town);
  expect(clearMatch([town, { ...town }], 'Marlport')).toBeNull();
});
