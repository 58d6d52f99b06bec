/*
 * Runs placesMeant on written addresses against made-up search results and checks which places it
 * offers, in which order, how sure it is and what text it would keep. The place helper puts each
 * result due north of HERE, so the number after "@" sets the distances on which certainty depends.
 * The last tests cover the question put to the driver and whereItWas, which hands a position on
 * between records with the same words.
 */
import { expect, test } from 'vitest';
import { askWhether, placesMeant, whereItWas } from './saved-address.ts';

const HERE = { lat: 50, lng: 11, ts: Date.now(), accuracy: 10 };
/** As in "12 Elm Street, Marlport @3": that many hundredths of a degree away. */
const place = (text: string) => {
  // The lazy name ends at the first comma and space, so later commas stay in the address; without
  // a comma the address is undefined.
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
  ['12 W Main St', ['12 Main Street, West Haven @3'], ['12 Main Street, West Haven'], 'unsure'],
  ['12 W Main St, West Haven', ['12 Main Street, West Haven @3'], ['12 Main Street, West Haven'], 'unsure'],
  ['12 N Elm Street', ['12 Elm Street, North Adams @0'], ['12 Elm Street, North Adams'], 'unsure'],
  ['12 New Elm Street', ['12 Elm Street, New Haven @3'], ['12 Elm Street, New Haven'], 'unsure'],
  ['12 Elm St, E Orange', ['12 Elm Street, East Orange @3'], ['12 Elm Street, East Orange'], 'sure'],
  ['472 Willow Ct., Marlport, MA 02110', ['472 Willow Court, Marlport @3'], ['472 Willow Court, Marlport'], 'sure'],
  ['472 Willow Ct., Marlport, MA 02110', ['Elm Cafe, 472 Willow Court, Marlport @3'], ['Elm Cafe, 472 Willow Court, Marlport'], 'sure'],
  ['Schulstr. 1, 95463 Bindlach', ['Schulstraße 1, Bindlach @3'], ['Schulstraße 1, Bindlach'], 'sure'],
  ['Schulstraße 1, 95463 Bindlach, Deutschland', ['Schulstraße 1, Bindlach @3'], ['Schulstraße 1, Bindlach'], 'sure'],
  ['1234 Elm Street, Marlport', ['Elm Street, Marlport @3'], ['Elm Street, Marlport'], 'unsure'],
  ['Elm Street 1234, Marlport', ['Elm Street, Marlport @3'], ['Elm Street, Marlport'], 'unsure'],
  ['12 Elm Street, Marlport Heights', ['12 Elm Street, Marlport @3'], ['12 Elm Street, Marlport'], 'unsure'],
  ['Bahnhofstr. 20, Bayreuth', ['Bahnhofstraße 20, Bindlach @1', 'Bahnhofstraße 20, Bayreuth @5'], ['Bahnhofstraße 20, Bayreuth'], 'sure'],
  ['Münchner Str. 5, Bayreuth', ['Münchner Straße 5, Bayreuth @5'], ['Münchner Straße 5, Bayreuth'], 'sure'],
  ['12 Elmm Street, Marlport', ['12 Elm Street, Linden @1', '12 Elm Street, Marlport @3'], ['12 Elm Street, Marlport'], 'hardly'],
  ['the blue door', ['Door Factory, Linden @1', 'Blue Door Inn, Linden @2'], ['Door Factory, Linden'], 'hardly'],
])('"%s" among %j means %j', (written, found, meant, how) => {
  const places = placesMeant(written, found.map(place), HERE);
  expect(places.map(({ name, address }) => `${name}, ${address}`)).toEqual(meant);
  // The first place can stand for the others: isNamed is worked out once for the whole call, and
  // isSure needs a single place to be left.
  expect(places[0]).toMatchObject({ isSure: how === 'sure', isNamed: how !== 'hardly' });
});

// Each row spoils one field of HERE. An undefined ts becomes 0 and an undefined accuracy Infinity,
// so both fail in standsWithin just as an old or rough position does.
test.each([
  ['a day ago', { ts: Date.now() - 86_400_000 }],
  ['within 5 km', { accuracy: 5000 }],
  ['at an unknown time', { ts: undefined }],
  ['somewhere', { accuracy: undefined }],
])('who was seen there %s is asked, unless they wrote the town', (_, seen) => {
  const isSure = (written: string) => placesMeant(written, [place('12 Elm Street, Marlport @0')], { ...HERE, ...seen })[0]!.isSure;
  // With the town written only the distance is tested, 0 m against 50 km, so age and accuracy play
  // no part.
  expect([isSure('12 Elm Street'), isSure('12 Elm Street, Marlport')]).toEqual([false, true]);
});

// The town is added in the search's spelling, and the driver's own words stay. "12 Linden Street"
// still gets its town because the street has used up the one Linden. Bayreuth is left over as a
// word of three letters or more, so it counts as another town and Bindlach isn't added; the single
// W in "12 W Main St" is too short for that.
test.each([
  ['472 willow ct', '472 Willow Court, Marlport @3', '472 willow ct, Marlport'],
  ['472 Willow Court, marlport', '472 Willow Court, Marlport @3', '472 Willow Court, marlport'],
  ['472 Willow Court', 'Willow Cafe, 472 Willow Court, Marlport @3', '472 Willow Court, Marlport'],
  ['472 Willow Court', '472 Willow Court @3', '472 Willow Court'],
  ['12 Linden Street', '12 Linden Street, Linden @3', '12 Linden Street, Linden'],
  ['Bahnhofstr. 20, Bayreuth', 'Bahnhofstraße 20, Bindlach @3', 'Bahnhofstr. 20, Bayreuth'],
  ['12 W Main St', '12 Main Street, West Haven @3', '12 W Main St, West Haven'],
  ['Harsdorf', 'Harsdorf, Harsdorf @3', 'Harsdorf'],
  ['Klinikum Bayreuth', 'Klinikum Bayreuth, Preuschwitzer Straße 101, Bayreuth @3', 'Klinikum Bayreuth'],
])('"%s" found as "%s" is kept as "%s"', (written, found, kept) => {
  expect(placesMeant(written, [place(found)], HERE)[0]!.written).toBe(kept);
});

test('the question names the town, however the search tells it', () => {
  // Nothing matches "x", so placesMeant falls back to the first result, which is enough to build
  // the question.
  const ask = (text: string) => askWhether('Home', placesMeant('x', [place(text)], HERE)[0]!);
  expect(ask('12 Elm Street, Marlport @200')).toBe('Is Home at 12 Elm Street, Marlport, 138 miles away?');
  // The address already contains the name here, so wholeAddress doesn't put it in front a second
  // time.
  expect(ask('North Pier, North Pier, Marlport @200')).toBe('Is Home at North Pier, Marlport, 138 miles away?');
});

test('a place keeps its position as long as its words are the same', () => {
  const before = { name: 'Gym', address: '1 Elm Street', lat: 1, lng: 2 };
  // The names differ, but wordsFor prefers the address, and that is the same.
  expect(whereItWas({ name: 'Pool', address: '1 Elm Street', lat: null, lng: null }, before)).toMatchObject({ lat: 1, lng: 2 });
  expect(whereItWas({ name: 'Gym', address: '2 Elm Street' }, before)).not.toHaveProperty('lat');
  // With both addresses empty the names are compared, and Pool isn't Gym, so no position is handed
  // on.
  expect(whereItWas({ name: 'Pool', address: '' }, { ...before, address: '' })).not.toHaveProperty('lat');
});
