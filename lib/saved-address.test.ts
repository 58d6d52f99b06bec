/*
 * Checks how a written address is matched with the places a search finds, and what is kept and
 * asked about it afterwards. `place` turns a short text into a find north of `HERE`; `placesMeant`
 * weighs such finds against the written words, and its first result feeds the checks of wording
 * and question.
 */
import { expect, test } from 'vitest';
import { askWhether, placesMeant, whereItWas } from './saved-address.ts';

const HERE = { lat: 50, lng: 11 };
/** As in "12 Elm Street, Marlport @3": that many hundredths of a degree away. */
const place = (text: string) => {
  const [, name = '', address, away] = /^(.*?)(?:, (.*))? @(\d+)$/.exec(text)!;
  return { name, address, lat: HERE.lat + Number(away) / 100, lng: HERE.lng };
};

test.each([
  ['12 Elm Street, Marlport', ['12 Elm Street, Marlport @3', '12 Elm Street, Linden @1'], ['12 Elm Street, Marlport'], 'sure'],
  ['12 elm st, marlport', ['12 Elm Street, Marlport @3'], ['12 Elm Street, Marlport'], 'sure'],
  ['Hauptstrasse 7 Koln', ['Hauptstraße 7, Köln @3'], ['Hauptstraße 7, Köln'], 'sure'],
  ['Elm Street, Marlport', ['Elm Street, Marlport @30', 'Elm Street, Marlport @30'], ['Elm Street, Marlport'], 'sure'],
  ['12 Elm Street', ['12 Elm Street, Marlport @3', '12 Elm Street, Linden @9'], ['12 Elm Street, Marlport', '12 Elm Street, Linden'], 'unsure'],
  ['12 Elm Street', ['Elm Street, Linden @1', '12 Elm Street, Marlport @9'], ['12 Elm Street, Marlport', 'Elm Street, Linden'], 'unsure'],
  ['12 Elm Street, Marlport', ['Elm Cafe, 12 Elm Street, Marlport @3', 'Elm Inn, 9 Elm Street, Marlport @5'], ['Elm Cafe, 12 Elm Street, Marlport'], 'sure'],
  ['12 Elm Street, Marlport', ['12 Elm Street, Marlport @90'], ['12 Elm Street, Marlport'], 'unsure'],
  ['12 Elm Street, Marlport', ['12 Elm Street, Linden @1'], ['12 Elm Street, Linden'], 'unsure'],
  ['12 Elm Street, Marlport', ['112 Elm Street, Marlport @1'], ['112 Elm Street, Marlport'], 'hardly'],
  ['12 Elm Street, Marlport', ['12 Elmwood Street, Marlport @3'], ['12 Elmwood Street, Marlport'], 'hardly'],
  ['12 Elm Street', ['Elm Street, Linden @1', 'Elm Inn, 12 Elm Street, Marlport @9'], ['Elm Inn, 12 Elm Street, Marlport', 'Elm Street, Linden'], 'unsure'],
  ['12 Elm Street', ['12 Elm Street, Marlport @3'], ['12 Elm Street, Marlport'], 'unsure'],
  ['12 Elm Street', ['12 Elm Street, Marlport @0'], ['12 Elm Street, Marlport'], 'sure'],
  ['12 Linden Street', ['12 Linden Street, Linden @3'], ['12 Linden Street, Linden'], 'unsure'],
  ['12 Linden Street, Linden', ['12 Linden Street, Linden @3'], ['12 Linden Street, Linden'], 'sure'],
  ['12 Linden Street, Linden', ['12 Linden Street, Marlport @0'], ['12 Linden Street, Marlport'], 'unsure'],
  ['12 Elm Street, Orange', ['12 Elm Street, East Orange @3'], ['12 Elm Street, East Orange'], 'unsure'],
  ['12 Elm Street, Frankfurt', ['12 Elm Street, Frankfurt am Main @3'], ['12 Elm Street, Frankfurt am Main'], 'sure'],
  ['the blue door', ['Door Factory, Linden @1', 'Blue Door Inn, Linden @2'], ['Door Factory, Linden'], 'hardly'],
])('"%s" among %j means %j', (written, found, meant, how) => {
  const places = placesMeant(written, found.map(place), HERE);
  expect(places.map(({ name, address }) => `${name}, ${address}`)).toEqual(meant);
  // Of the first place, "sure" needs both flags, "unsure" only `isNamed`, and "hardly" neither.
  expect(places[0]).toMatchObject({ isSure: how === 'sure', isNamed: how !== 'hardly' });
});

test.each([
  ['472 willow ct', '472 Willow Court, Marlport @3', '472 willow ct, Marlport'],
  ['472 Willow Court, marlport', '472 Willow Court, Marlport @3', '472 Willow Court, marlport'],
  ['472 Willow Court', 'Willow Cafe, 472 Willow Court, Marlport @3', '472 Willow Court, Marlport'],
  ['472 Willow Court', '472 Willow Court @3', '472 Willow Court'],
])('"%s" found as "%s" is kept as "%s"', (written, found, kept) => {
  // The writer's spelling stays, and the town is added only if left out: "472 willow ct" gains ",
  // Marlport".
  expect(placesMeant(written, [place(found)], HERE)[0]!.written).toBe(kept);
});

test('the question names the town, however the search tells it', () => {
  const ask = (text: string) => askWhether('Home', placesMeant('x', [place(text)], HERE)[0]!);
  // Two degrees of latitude, at about 69 miles each, make the 138.
  expect(ask('12 Elm Street, Marlport @200')).toBe('Is Home at 12 Elm Street, Marlport, 138 miles away?');
  expect(ask('North Pier, North Pier, Marlport @200')).toBe('Is Home at North Pier, Marlport, 138 miles away?');
});

test('a place keeps its position as long as its words are the same', () => {
  const before = { name: 'Gym', address: '1 Elm Street', lat: 1, lng: 2 };
  expect(whereItWas({ name: 'Pool', address: '1 Elm Street', lat: null, lng: null }, before)).toMatchObject({ lat: 1, lng: 2 });
  expect(whereItWas({ name: 'Gym', address: '2 Elm Street' }, before)).not.toHaveProperty('lat');
  // Two blank addresses are equal, but that doesn't make them one place.
  expect(whereItWas({ name: 'Pool', address: '' }, { ...before, address: '' })).not.toHaveProperty('lat');
});
