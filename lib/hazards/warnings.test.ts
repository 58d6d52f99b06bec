/*
 * Plays a drive through hazardWarnings: each hazard is put to isWorthSaying in turn, and say is
 * called only for those it accepts, because later answers depend on what was said before. Each run
 * has its own instance, so nothing told in one counts in another. The last test covers known,
 * which gives reports of one hazard a common id.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../geo.ts';
import { hazardWarnings, WEIGHT } from './warnings.ts';

/**
 * Without a weight, a report counts as a newcomer's.
 */
const at = (metres: number, type: string, isConfirmed = false) => ({ id: `${type} ${metres}`, type, isConfirmed, ...pointAt(42, -71, 0, metres) });

test('of ten invented reports in a mile two are told, the gravest; what others have seen is always told', () => {
  const warnings = hazardWarnings();
  // Gravity is weight times danger. The first police report (1) passes, since only the accident
  // ahead (3) counts against it. The one at 300 m has one told and one graver, which reaches the
  // limit of two. The last is 2300 m past the accident, more than a mile from all that was told.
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

test('what is graver comes through after two lesser ones, and an honest report after a liar\'s two', () => {
  const { further, newcomer, known } = WEIGHT;
  const told = (...ahead: Array<[type: string, weight: number]>) => {
    const warnings = hazardWarnings();
    // Each comes into sight when the driver has heard of those before.
    return ahead.flatMap(([type, weight], i) => {
      const hazard = { ...at(100 * i, type), weight };
      const isTold = warnings.isWorthSaying(hazard, () => [hazard]);
      if (isTold) warnings.say(hazard);
      return isTold ? [i] : [];
    });
  };
  expect(told(['police', newcomer], ['pothole', newcomer], ['accident', newcomer], ['police', newcomer])).toEqual([0, 1, 2]);
  // The first ice weighs 0, so it isn't deadly, but there is still room for a second report. The
  // newcomer's ice finds its kind told already and passes by gravity: only the accident equals its
  // 3.
  expect(told(['accident', newcomer], ['ice', further], ['fire', further], ['ice', newcomer], ['flood', further])).toEqual([0, 1, 3]);
  expect(told(['police', newcomer], ['hazard', newcomer], ['pothole', newcomer], ['pothole', known])).toEqual([0, 1, 3]);
});

test('whoever invents danger from many networks silences no other danger, and is heard once of each kind', () => {
  const warnings = hazardWarnings();
  const invented = ['accident', 'fire', 'debris', 'flood'].flatMap((type, i) => [at(300 * i, type), at(300 * i + 150, type)]);
  const ahead = [...invented, at(1300, 'ice'), at(1400, 'construction')];
  const told = ahead.flatMap((hazard) => {
    if (!warnings.isWorthSaying(hazard, () => ahead)) return [];
    const isBrief = warnings.isOneOfMany(hazard);
    warnings.say(hazard);
    return `${hazard.type}${isBrief ? ', briefly' : ''}`;
  });
  expect(told).toEqual(['accident', 'accident', 'fire, briefly', 'debris, briefly', 'flood, briefly', 'ice, briefly']);
});

test('a second report of a hazard is the first one, but not for those who go the other way', () => {
  const { known } = hazardWarnings();
  const [tapped, spoken] = [at(500, 'flooding'), at(560, 'flood')];
  known({ ...tapped, headingDeg: 0 });
  expect(known({ ...spoken, headingDeg: 10 }).id).toBe(tapped.id);
  expect(known({ ...spoken, headingDeg: 180 }).id).toBe(spoken.id);
});
