/*
 * Checks how brands and categories are derived from places, how picks are counted and how they
 * reorder search results.
 */
import { expect, test } from 'vitest';
import { type BrandPreferences, brandOf, categoryOf, matchBrand, splitByPreference, withPick } from './brand-preferences.ts';
import { toPlace } from './place.ts';

// Known chains match as part of a name, hence "shell" for the shack. Other names are cut to four
// words, so "and Bar" goes.
test.each([
  ['Market Basket #12', 'market basket'],
  ["Shaw's", "shaw's"],
  ["McDonald's", 'mcdonald s'],
  ["Joe's Corner Grill and Bar", 'joe s corner grill'],
  ['Shellfish Shack', 'shell'],
  ['Bäckerei Müller', 'bäckerei müller'],
])('the brand of %s is %s', (name, brand) => {
  expect(brandOf({ name })).toBe(brand);
});

// "Market" in the address files the restaurant under grocery, whose rule is tried before the one
// for food. "Town Hall" meets no rule and gets the fallback.
test.each([
  [{ name: 'Shell', type: 'fuel' }, 'fuel'],
  [{ name: 'Casa Lupita', type: 'restaurant', address: '5 Market Street' }, 'grocery'],
  [{ name: 'Town Hall' }, 'place'],
])('%j is filed under %s', (place, category) => {
  expect(categoryOf(place, 'place')).toBe(category);
});

const pick = (preferences: BrandPreferences, name: string, now: number, times = 1) => {
  for (let i = 0; i < times; i++) preferences = withPick(preferences, { name, type: 'fuel' }, 'place', now);
  return preferences;
};

test('picks are counted, with the latest examples', () => {
  expect(pick({}, 'Gulf', 5)['fuel']!['gulf']).toMatchObject({ count: 1, firstSeenAt: 5, lastSeenAt: 5 });
  // One pick and seven more make eight, but only six examples are kept.
  const later = pick(pick({}, 'Gulf', 5), 'Gulf', 9, 7)['fuel']!['gulf']!;
  expect(later).toMatchObject({ count: 8, firstSeenAt: 5, lastSeenAt: 9 });
  expect(later.examples).toHaveLength(6);
  // A brand of one character isn't learned.
  expect(pick({}, 'X', 5)).toEqual({});
});

test('a place named like a part of every object is learned like any other', () => {
  for (const name of ['Constructor', '__proto__', 'toString']) {
    // The trip through JSON imitates storing and reading back, after which the record must still
    // be found.
    const learned = JSON.parse(JSON.stringify(withPick({}, { name }, name, 1))) as BrandPreferences;
    expect(matchBrand(learned, toPlace({ name }), name)).toMatchObject({ count: 1 });
  }
});

test('preferred brands come first, the best score on top, each place once', () => {
  // Gulf scores 2 × 100,000 + 1,000,000 = 1,200,000 and Mobil 100,000 + 1,090,000 = 1,190,000, so
  // the second pick outweighs Mobil's being newer.
  const preferences = pick(pick({}, 'Gulf', 1_000_000, 2), 'Mobil', 1_090_000);
  const places = ['Citgo', 'Mobil', 'Gulf', 'Citgo'].map((name) => toPlace({ name, type: 'fuel' }));
  const { preferred, others } = splitByPreference(preferences, places, 'fuel');
  expect(preferred.map(({ name }) => name)).toEqual(['Gulf', 'Mobil']);
  expect(others.map(({ name }) => name)).toEqual(['Citgo']);
});
