import { expect, test } from 'vitest';
import { pointAt } from '../geo.ts';
import { hazardWarnings } from './warnings.ts';

const at = (metres: number, type: string, isConfirmed = false) => ({ id: `${type} ${metres}`, type, isConfirmed, ...pointAt(42, -71, 0, metres) });

test('of ten invented reports in a mile two are told, the gravest; what others have seen is always told', () => {
  const warnings = hazardWarnings();
  const ahead = [...Array.from({ length: 10 }, (_, i) => at(150 * (i + 1), i === 7 ? 'accident' : 'police')), at(800, 'pothole', true), at(3500, 'police')];
  const told = ahead.filter((hazard) => {
    const isTold = warnings.isWorthSaying(hazard, () => ahead);
    if (isTold) warnings.say(hazard);
    return isTold;
  });
  expect(told.map(({ id }) => id)).toEqual(['police 150', 'accident 1200', 'pothole 800', 'police 3500']);
  // Each position asks anew.
  expect(warnings.isWorthSaying(told[0]!, () => ahead)).toBe(true);
});

test('a second report of a hazard is the first one, but not for those who go the other way', () => {
  const { known } = hazardWarnings();
  const [tapped, spoken] = [at(500, 'flooding'), at(560, 'flood')];
  known({ ...tapped, headingDeg: 0 });
  expect(known({ ...spoken, headingDeg: 10 }).id).toBe(tapped.id);
  expect(known({ ...spoken, headingDeg: 180 }).id).toBe(spoken.id);
});
