/*
 * Follows route options from the service's shape to what the driver sees: cardsFor picks and
 * labels them for a tab, minutesText and differenceText word their figures, and slimRoute reduces
 * a chosen card for handing over. Options are built with only the fields a case needs, so the
 * fallbacks for missing ones are exercised too.
 */
import { expect, test } from 'vitest';
import { cardsFor, differenceText, minutesText, type PickerTab, type RouteCard, type RouteOption, slimRoute } from './route-option.ts';

const option = (routeId: string, routeType: string, more: Partial<RouteOption> = {}): RouteOption => ({
  routeId,
  routeType,
  name: routeId,
  ...more,
});
const names = (cards: Array<{ name: string }>) => cards.map((card) => card.name);

/**
 * The alternate comes before its primary, to show that the order of the reply doesn't decide the
 * order of cards. "Quick 2" isn't marked as an alternate, and "Other" points to an id that isn't
 * there, so neither may fill a second place.
 */
const options = [
  option('Alternate Leafy', 'scenic', { isAlternate: true, alternateOf: 'Hills' }),
  option('Quick', 'fastest'),
  option('Hills', 'scenic'),
  option('Quick 2', 'fastest'),
  option('Other', 'eco', { isAlternate: true, alternateOf: 'gone' }),
];

test('each tab shows the routes of its kind', () => {
  expect(names(cardsFor('best', options))).toEqual(['Quick', 'Hills']);
  expect(names(cardsFor('scenic', options))).toEqual(['Hills', 'Alternate Leafy']);
  expect(names(cardsFor('fastest', options))).toEqual(['Quick', 'No alternate route available']);
  // Without a primary of the kind the driver still gets routes.
  expect(names(cardsFor('eco', options))).toEqual(['Alternate Leafy', 'Quick', 'Hills']);
  expect(cardsFor('best', [])).toEqual([]);
});

// Sameness is judged by the geometry's JSON text. "Hills" has none and is therefore never dropped
// as a double. A twin of the primary doesn't count as an alternate, so the placeholder takes its
// place.
test('a way that is the best of two kinds is offered once', () => {
  const geometry = { type: 'LineString', coordinates: [[1, 2], [3, 4]] as [number, number][] };
  const same = [option('Quick', 'fastest', { geometry }), option('Hills', 'scenic'), option('Saver', 'eco', { geometry })];
  expect(names(cardsFor('best', same))).toEqual(['Quick', 'Hills']);
  const twin = option('Twin', 'fastest', { geometry, isAlternate: true, alternateOf: 'Quick' });
  expect(names(cardsFor('fastest', [same[0]!, twin]))).toEqual(['Quick', 'No alternate route available']);
});

test('a way is the same on every tab, and its words say only what not all of them are', () => {
  // The minutes also serve as the line's coordinate, so ways with different times differ in
  // geometry and none is dropped as a double.
  const way = (routeId: string, routeType: string, minutes: number, tags?: string[], more = {}) =>
    option(routeId, routeType, { durationSeconds: minutes * 60, tags, geometry: { coordinates: [[minutes, 0]] }, ...more });
  // A placeholder has no `apart`, so the check keeps this usable for both kinds of card.
  const words = (tab: PickerTab, options: RouteOption[]) => cardsFor(tab, options).map((card) => `${card.name}: ${'apart' in card && card.apart}`);
  const ways = [way('Toll road', 'fastest', 10, ['highway', 'toll']), way('Parkway', 'scenic', 14, ['scenic']), way('Lane', 'eco', 12, [])];
  // Having a highway adds no words, while lacking one does if another shown way has it. With
  // scenic and toll it is the other way round: only having them is told.
  expect(words('best', ways)).toEqual(['Toll road: Fastest · Tolls', 'Parkway: Scenic · No highways', 'Lane: No highways']);
  const others = [way('Toll road', 'eco', 10, ['highway', 'toll']), way('Lane', 'eco', 12, [], { isAlternate: true, alternateOf: 'Toll road' })];
  // The third option isn't shown on this tab, but its type tells that the fastest was looked for.
  // The eco way matches its 600 seconds and so may be called the fastest.
  expect(words('eco', [...others, ways[0]!])).toEqual(['Toll road: Fastest · Tolls', 'Alternate Lane: No highways']);
  // The quickest of those without highways isn't the fastest; and a service without tags tells nothing of its roads.
  expect(words('scenic', [way('Parkway', 'scenic', 14)])[0]).toBe('Parkway: ');
});

test('times read as a person would say them', () => {
  // Whole hours drop the minutes, and negative or unreadable values count as 0.
  expect([125, 60, 1, 0, -3, Number.NaN].map(minutesText)).toEqual([
    '2 hours 5 minutes',
    '1 hour',
    '1 minute',
    '0 minutes',
    '0 minutes',
    '0 minutes',
  ]);
});

test('the shortest way still takes a minute', () => {
  // 25 seconds would round to 0 minutes, which is kept for a time that isn't known; any positive
  // time is lifted to 1.
  const [card] = cardsFor('best', [option('a', 'fastest', { durationSeconds: 25, distanceMeters: 320 })]) as RouteCard[];
  expect(minutesText(card!.duration)).toBe('1 minute');
});

test('a card says what sets it apart from the first', () => {
  // The second option uses the other field names, still in seconds and metres: 900 becomes 15
  // minutes and 6437 becomes 4.0 miles.
  const [first, second] = cardsFor('best', [
    option('a', 'fastest', { durationSeconds: 600, distanceMeters: 8047 }),
    option('b', 'scenic', { duration: 900, distance: 6437 }),
  ]) as RouteCard[];
  expect(second).toMatchObject({ duration: 15, distance: 4, provider: 'osrm' });
  expect(differenceText(second!, first!)).toBe('+5 min, −1 mi');
  // 166 minutes split into 2 × 60 + 46. The distance keeps its own sign, a true minus and not a
  // hyphen.
  expect(differenceText({ ...second!, duration: first!.duration + 166 }, first!)).toBe('+2 h 46 min, −1 mi');
});

test('a handed-over route keeps its whole line and every step, the first ones with their junctions', () => {
  // `weight` and the junction's `x` stand for fields to be left out, and `turn:lanes` has to
  // arrive as `turn_lanes`.
  const step = { name: 'Elm', 'turn:lanes': 'left|through', weight: 7, distance: 3, intersections: [{ location: [1, 2], in: 0, x: 1 }] };
  const line = { type: 'LineString', coordinates: Array.from({ length: 500 }, (_, i): [number, number] => [i / 1e4, 0]) };
  const [card] = cardsFor('best', [
    option('long', 'fastest', { steps: Array.from({ length: 81 }, () => step), geometry: line, durationSeconds: 90 }),
  ]) as RouteCard[];
  const slim = slimRoute(card!);
  expect(slim.steps).toHaveLength(81);
  expect(slim.geometry?.coordinates).toHaveLength(500);
  // The exact seconds come from the raw option; the card's own duration is already rounded to 2
  // minutes.
  expect(slim.durationSeconds).toBe(90);
  expect(slim.steps![0]).toMatchObject({ maneuver: null, name: 'Elm', turn_lanes: 'left|through', lanes: null });
  expect(slim.steps![0]).not.toHaveProperty('weight');
  // toEqual passes over undefined properties, so bearings, entry and out needn't be listed;
  // missing lanes become an empty list.
  expect(slim.steps![0]!.intersections).toEqual([{ location: [1, 2], in: 0, lanes: [] }]);
  // Index 80 is the first step past the limit: it loses its junctions but keeps name and distance.
  expect(slim.steps![80]).toMatchObject({ name: 'Elm', distance: 3, geometry: null, intersections: [] });
});
