/*
 * Checks how loose items become places and how those are filtered, labelled and matched to a
 * category. The filter and category tests go through toPlace first, so they also depend on the
 * defaults it fills in. The label tests pass bare items, because those functions accept missing
 * fields.
 */
import { expect, test } from 'vitest';
import { toPlace } from './place.ts';
import { isInFilter, placesOfCategory } from './place-filters.ts';
import { distanceText, kindText, placeIcon } from './place-labels.ts';

test('a place is read from map tags', () => {
  const place = toPlace({ properties: { amenity: 'fuel', brand: 'X', 'addr:street': 'Main St' }, center: [2.35, 48.85] }, 'all');
  expect(place).toMatchObject({ name: 'X', type: 'fuel', class: 'fuel', kind: 'all', address: 'Main St' });
  expect(place).toMatchObject({ lat: 48.85, lng: 2.35, lon: 2.35 });
  // A finished place comes through unchanged: its kind is already 'all', so the hint 'food' has no
  // gap to fill.
  expect(toPlace(place, 'food')).toEqual(place);
});

test('a place without anything still has a name and a kind', () => {
  expect(toPlace({})).toMatchObject({ name: 'Result', type: 'place', class: 'place', kind: 'place' });
});

test.each([
  ['fast_food', '🍽️', 'Fast food'],
  ['parking', '🌳', 'Parking'],
  ['all', '📍', ''],
  [undefined, '📍', ''],
])('a place of type %s shows %s "%s"', (type, icon, kind) => {
  expect([placeIcon({ type }), kindText({ type })]).toEqual([icon, kind]);
});

test.each([
  [0.96, '1.0 mi'],
  [0, '0.0 mi'],
  [1.5, '2 mi'],
  ['3.2', ''],
  [undefined, ''],
])('a distance of %s shows as "%s"', (distanceMiles, text) => {
  expect(distanceText({ distanceMiles })).toBe(text);
});

test.each([
  ['addresses', {}, true],
  ['addresses', { type: 'cafe' }, false],
  ['places', { type: 'house_number' }, false],
  ['business', { type: 'Restaurant' }, true],
  ['business', { type: 'river' }, false],
  ['all', { type: 'river' }, true],
])('the filter "%s" keeps %j: %s', (filter, item, isKept) => {
  // The filter's name is also the hint, so the empty item gets the type 'addresses' and matches
  // the word "address".
  expect(isInFilter(toPlace({ name: 'A', ...item }, filter), filter)).toBe(isKept);
});

test('a category keeps what says so itself and what its words say', () => {
  const items = [
    { name: 'No kind of its own' },
    { name: 'A', kind: 'restaurants' },
    { name: "Joe's Pizza", kind: 'shop' },
    { name: 'Tyre Service', kind: 'shop', address: '' },
    null,
  ];
  // The first item takes its kind from the hint, while the pizza place is kept for its words
  // although its kind is 'shop'.
  expect(placesOfCategory(items, 'food').map(({ name }) => name)).toEqual(['No kind of its own', 'A', "Joe's Pizza"]);
  expect(placesOfCategory('no list', 'food')).toEqual([]);
});
