/*
 * Pins down what the driver reads and hears on the way: the rows of the display, the wording of
 * maneuvers, the distances at which calls are made, and which line may be spoken over another.
 * Most routes are drawn by `draw` and most places on them by `at`, so the expected texts can be
 * worked out from the metres given. Tests that need live state write it through `own` or into the
 * shared `waypoints` and `speech` objects before they ask. Such state outlives a test, so a new
 * one has to set what it relies on.
 */
import { expect, test, vi } from 'vitest';
import { type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import { own } from '../state/drive.ts';
import type { ActiveRoute, FeatureStep } from '../state/route.ts';
import { beginFollowing, followFix } from './follower.ts';
import { readHighway } from './highway.ts';
import { hudRows } from './hud-rows.ts';
import { bandAround, bandTold, farthest, isCallDue, isInLastBand } from './nav-tick.ts';
import { mayBeSaid, speech } from './speech.ts';
import { maneuverAt, streetFromInstruction, waypointsOf } from './waypoint.ts';
import { waypoints } from './waypoints.ts';
import { cleanInstruction, iconOf, maneuverText } from './wording.ts';

const start: LatLng = { lat: 42, lng: -71 };

/** A line of straight stretches, a point every 100 m, with a step for each. */
function draw(...stretches: Array<[instruction: string, name: string, bearing: number, metres: number, type?: number]>) {
  const coords = [start];
  const steps: FeatureStep[] = stretches.map(([instruction, name, bearing, distance, type = 4]) => {
    // The last point drawn so far, so neighbouring stretches share their corner. In `town` the
    // steps cover the points 0 to 8, 8 to 10 and 10 to 15.
    const first = coords.length - 1;
    // Each point is set out from the one before it. Lengths should be multiples of 100: a stretch
    // of 250 m would be drawn 300 m long while its step still said 250.
    for (let metres = 0; metres < distance; metres += 100) coords.push(pointAt(coords.at(-1)!.lat, coords.at(-1)!.lng, bearing, 100));
    return { instruction, name, distance, type, way_points: [first, coords.length - 1] };
  });
  const end = coords.length - 1;
  // The arrival is a step of its own without length, from the last point to the last point.
  steps.push({ instruction: 'Arrive at destination', name: '-', distance: 0, type: 4, way_points: [end, end] });
  // The same points twice: `line` puts the longitude first, as the route's geometry has it,
  // `coords` are objects.
  return { coords, line: coords.map(({ lat, lng }): LngLat => [lng, lat]), waypoints: waypointsOf(coords, steps) };
}

/**
 * Waypoint 0 is the stretch on Main Street and its maneuver is the turn at the far end, onto Elm
 * Street. The maneuver of waypoint 2 is therefore the arrival.
 */
const town = draw(
  ['Head north on Main Street', 'Main Street', 0, 800],
  ['Turn right', 'Elm Street', 90, 200, 6],
  ['Turn left onto Oak Street', 'Oak Street', 0, 500, 2],
);

/**
 * `leftM` is 3.0 miles, whatever waypoint is chosen, so the rows can all expect the same arrival
 * text.
 */
const at = (waypoint: number, toWaypointM: number) => ({ waypoint, road: waypoint, alongM: 0, toWaypointM, leftM: 4828, weakSignal: null });

// At 120 m the arrow already turns while the words still say to continue; the words change at 90
// m. Elm Street is 200 m long, under the 305 m for naming a second turn, hence "in 656 ft". Oak
// Street with its 500 m is not, so its name is shown instead.
test.each([
  [0, 400, '0.25 mi', 'Continue on Main Street', 'Then Turn right onto Elm Street', '↑'],
  [0, 120, '394 ft', 'Continue on Main Street', 'Then Turn right onto Elm Street', '↱'],
  [0, 80, '262 ft', 'Turn right onto Elm Street', 'Then Turn left onto Oak Street in 656 ft', '↱'],
  [1, 80, '262 ft', 'Turn left onto Oak Street', 'Onto Oak Street', '↰'],
  [2, 400, '0.25 mi', 'Continue on Oak Street', 'Then Arrive at destination', '↑'],
  [2, 50, '164 ft', 'Arrive at destination', 'Destination ahead', '⚑'],
])('at waypoint %i, %i m before it, the driver reads "%s, %s"', (waypoint, toWaypointM, away, first, second, icon) => {
  // At a speed of 0 the time is reckoned with the slowest pace of 2.2 m/s: 4828 / 2.2 is about
  // 2195 s, or 37 minutes.
  expect(hudRows(town.waypoints, at(waypoint, toWaypointM), 0)).toMatchObject({ away, first, second, icon, etaText: '37 min · 3.0 mi' });
});

test.each([
  [300, 'Continue on Main Street', 'Then Turn right onto Elm Street'],
  [80, 'Turn right onto Elm Street', 'Then Turn left onto Oak Street in 656 ft'],
])('with a weak signal and a turn that is no nearer than %i m, the driver reads "%s, %s" without a distance', (atLeastM, first, second) => {
  // An infinite distance means that nobody knows it. Near or far is then decided by `atLeastM`,
  // and neither `next` nor `distanceText` may name a number.
  const place = { ...at(0, Infinity), weakSignal: { atLeastM, isNextUnsure: false } };
  expect(hudRows(town.waypoints, place, 0)).toMatchObject({ away: 'Weak GPS', first, second, next: second, distanceText: '' });
});

test('a turn that the driver reads stays while positions wander, until it turns out to be far', () => {
  // The last argument says that the turn was being read already. That is why 100 m still shows it,
  // although it lies beyond the 90 m at which it first appears; 160 m is too far to be wandering.
  const firstAt = (metres: number) => hudRows(town.waypoints, at(0, metres), 0, true)!.first;
  expect([100, 160].map(firstAt)).toEqual(['Turn right onto Elm Street', 'Continue on Main Street']);
});

test('who opens the page where a loop begins has all of it ahead', () => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { KT2: {} }));
  // A square of 500 m sides whose last side runs west, back into the start. Points east of the
  // start therefore lie on the last stretch.
  const loop = draw(['', 'Main Street', 0, 500], ['', 'Elm Street', 90, 500], ['', 'Oak Street', 180, 500], ['', 'Main Street', 270, 500]);
  const state = own('gps', 'place');
  const stand = (metres: number) => Object.assign(state.gps, { ...pointAt(start.lat, start.lng, 90, metres), accuracy: 5 });
  // 3 m from the corner fits both the first and the last stretch, and the first has to win, or the
  // route would be over at once. From 200 m along the last side it is waypoint 3.
  stand(3);
  beginFollowing({ feature: {}, geometry: loop.line, steps: [] as ActiveRoute['steps'] } as ActiveRoute, loop.waypoints, true);
  expect([followFix(), state.place!.waypoint]).toEqual([null, 0]);
  stand(200);
  beginFollowing({ feature: {}, geometry: loop.line, steps: [] as ActiveRoute['steps'] } as ActiveRoute, loop.waypoints, true);
  expect([followFix(), state.place!.waypoint]).toEqual([null, 3]);
});

test('who parks near the destination is led there no more hours later', () => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { KT2: {} }));
  const state = own('gps', 'reading');
  // 350 m along a road of 500 m, so 150 m short of the destination.
  const spot = pointAt(start.lat, start.lng, 0, 350);
  const now = Date.now();
  Object.assign(state.gps, { ...spot, speedMph: 20, heading: 0, accuracy: 5 });
  state.reading = { ...spot, speed: 20, heading: 0, accuracy: 5, ts: now };
  const road = draw(['', 'Main Street', 0, 500]);
  beginFollowing({ feature: {}, geometry: road.line, steps: [] as ActiveRoute['steps'] } as ActiveRoute, road.waypoints, true);
  // The reading is not renewed, just the clock passed in moves on: after a minute the driver is
  // still being led, after eight hours the answer is `parked`.
  expect([60_000, 8 * 3_600_000].map((ms) => followFix(now + ms))).toEqual([null, 'parked']);
});

test('steps without a text are told by their kind', () => {
  // Elm Street leaves at a right angle, yet type 1 makes it a sharp left: the kind of the step
  // counts, not the drawn bend. The name "-" stands for no street, so that turn is told without
  // "onto".
  const { waypoints } = draw(['', 'Main Street', 0, 300], ['', 'Elm Street', 270, 300, 1], ['', '-', 0, 300, 6], ['', 'Oak Street', 0, 300]);
  const told = waypoints.slice(0, 4).map((_, i) => maneuverAt(waypoints, i)!.instruction);
  expect(told).toEqual(['Turn sharp left onto Elm Street', 'Turn right', 'Continue on Oak Street', 'Arrive at destination']);
});

// The drawn road bends 45 degrees to the right in each row, but type 3 is still told as left. A
// side is added to the text for type 3 and not for type 9. A side in the text beats the type,
// while "Right Street" and "Left Bank Road" are names and give no side.
test.each([
  [3, 'Take the ramp toward US-8 East, Fairbrook', 'Take the ramp on the left toward US-8 East', '↰'],
  [3, 'Take exit 21 toward Docks', 'Take Exit 21 on the left toward Docks', '↰'],
  [9, 'Take exit 21 toward Docks', 'Take exit 21 toward Docks', '↱'],
  [9, 'Take the ramp on the left onto Right Street', 'Take the ramp on the left onto Right Street', '↰'],
  [4, 'Continue on Left Bank Road', 'Continue on Left Bank Road', '↑'],
  [8, 'At the roundabout, take the second exit', 'At the roundabout, take the second exit', '↺'],
])('a maneuver of type %i, "%s", is told as "%s"', (type, instruction, told, icon) => {
  const { waypoints } = draw(['', 'Main Street', 0, 300], [instruction, '-', 45, 300, type], ['', 'Oak Street', 0, 300]);
  const maneuver = maneuverAt(waypoints, 0)!;
  expect([maneuverText(maneuver), iconOf(maneuver)]).toEqual([told, icon]);
});

test('where one turns left into a roundabout, traffic goes round it with the clock', () => {
  // The bearing of 300 after 0 is a bend of 60 degrees to the left. The roundabout in the table
  // above bends to the right and gets the opposite arrow.
  const { waypoints } = draw(['', 'Main Street', 0, 300], ['Enter the roundabout', '-', 300, 300, 8], ['', 'Oak Street', 0, 300]);
  expect(iconOf(maneuverAt(waypoints, 0)!)).toBe('↻');
});

test('a route without steps turns where its line bends', () => {
  const { coords } = draw(['', '', 0, 300], ['', '', 90, 300], ['', '', 95, 300]);
  // Without steps the shape of the line has to do: the corner from 0 to 90 degrees is a turn, the
  // change from 90 to 95 is not told as one.
  const bends = waypointsOf(coords, []);
  expect(bends.map((_, i) => maneuverAt(bends, i)!.instruction)).toEqual(['Turn right', 'Continue', 'Arrive at destination']);
});

// A compass direction is of no use on the move and becomes "Continue". The street is added to a
// turn that lacks it, but not to "Keep left", and not a second time when the text has it in
// another spelling.
test.each([
  ['Head north on Main Street', undefined, 'Continue on Main Street'],
  ['Head southwest', '', 'Continue'],
  ['Head east', 'Elm Street', 'Continue on Elm Street'],
  ['Turn left', 'Elm Street', 'Turn left onto Elm Street'],
  ['Keep left', 'Elm Street', 'Keep left'],
  ['Turn right onto Main Street/US 1', 'Main Street (US 1)', 'Turn right onto Main Street/US 1'],
])('"%s" with the street "%s" is told as "%s"', (instruction, street, told) => {
  expect(cleanInstruction(instruction, street)).toBe(told);
});

// "Route 9" is written with the US prefix. With two shields in one text the interstate wins, even
// though US 1 comes first. Just the fields listed are compared.
test.each([
  ['Take exit 12A toward I-95 North', { kind: 'exit', exitNumber: '12A', routeShield: 'I-95', side: null }],
  ['Keep left to stay on I-93 S', { kind: 'merge', routeShield: 'I-93', side: 'left' }],
  ['Turn right onto Route 9', { kind: 'highway', routeShield: 'US-9', side: 'right' }],
  ['US 1 toward I-95', { routeShield: 'I-95' }],
  ['Turn left onto Main Street', { kind: 'road', isHighway: false, routeShield: '', side: 'left' }],
])('%s', (text, meta) => {
  expect(readHighway(text)).toMatchObject(meta);
});

test('the nearest call that still holds is the one to make', () => {
  // The smallest band that still holds the distance is chosen: 153 m is just outside 152 and falls
  // to 305, while 900 m is outside them all.
  expect([900, 800, 290, 153, 100, 10].map((metres) => bandAround(metres)?.[0])).toEqual([undefined, 800, 305, 305, 152, 61]);
});

// Wandering positions count against being near, speed counts for it. With 25 m of wander, 60 m
// fails at 5 m/s and passes at 14 m/s.
test.each([
  [60, 5, 5, true],
  [60, 5, 25, false],
  [35, 5, 25, true],
  [60, 14, 25, true],
])('%i m before a turn, at %i m/s and with positions that wander by %i m, the driver is surely near: %s', (metres, mps, accuracy, isNear) => {
  expect(isInLastBand(farthest({ metres, mps }, accuracy))).toBe(isNear);
});

test('who has just heard how far it is needs no call that is due at once', () => {
  // 160 m still lies in the 305 m band, but the call at 152 m is so close that it counts as told
  // already.
  expect([228, 160, 63, 40].map(bandTold)).toEqual([152, 152, 61, 61]);
});

// "On the left" and "on the right" are sides, not streets, and what follows "towards" is a
// direction rather than the road one enters.
test.each([
  ['Take the ramp on the left towards US 101 South', ''],
  ['Take the exit on the right onto Paul Avenue', 'Paul Avenue'],
  ['Head east on Elm Street', 'Elm Street'],
])('"%s" leads onto "%s"', (instruction, street) => {
  expect(streetFromInstruction(instruction)).toBe(street);
});

const HEARD = { safetyMode: false, audioEnabled: true, eyeMuted: false };
/**
 * The state after a line that began `ago` ms before the moment 100,000. With 4000 it ended at
 * 98,000 and is over; with 1000 it runs until 101,000 and is still being spoken. A negative `ago`
 * puts it in the future, as when the clock is put back.
 */
const said = (category: string, text: string, ago: number, lasts = 2000) => ({
  _lastAt: { [category]: 100_000 - ago },
  _lastText: { [category]: text },
  _activeOwner: category,
  _activeUntil: 100_000 - ago + lasts,
});

// Another line of the same kind is refused after 4 s and passes after 6, the same text is refused
// even then. Force gets past the repeat, but neither past missing sound for a turn nor past safety
// mode for a hazard.
test.each([
  ['another line of its kind too soon', 'NAV', 'b', {}, HEARD, said('NAV', 'a', 4000), false],
  ['another line of its kind later', 'NAV', 'b', {}, HEARD, said('NAV', 'a', 6000), true],
  ['the same line again', 'NAV', 'a', {}, HEARD, said('NAV', 'a', 6000), false],
  ['the Eye into a turn', 'EYE', 'b', {}, HEARD, said('NAV', 'a', 1000), false],
  ['a turn into the Eye', 'NAV', 'b', {}, HEARD, said('EYE', 'a', 1000), true],
  ['a turn after the clock was put back', 'NAV', 'b', {}, HEARD, said('NAV', 'a', -3_600_000), true],
  ['and the Eye', 'EYE', 'b', {}, HEARD, said('NAV', 'a', -3_600_000), true],
  ['whatever is forced', 'NAV', 'a', { force: true }, HEARD, said('NAV', 'a', 10), true],
  ['a hazard without sound', 'HAZARD', 'b', {}, { ...HEARD, audioEnabled: false }, said('NAV', 'a', 9000), true],
  ['a turn without sound', 'NAV', 'b', { force: true }, { ...HEARD, audioEnabled: false }, said('NAV', 'a', 9000), false],
  ['a hazard in safety mode', 'HAZARD', 'b', { force: true }, { ...HEARD, safetyMode: true }, said('NAV', 'a', 9000), false],
])('%s', (_, category, text, options, settings, before, isSaid) => {
  expect(mayBeSaid(text, category, options, settings, before, 100_000)).toBe(isSaid);
});

test('of two answers that wait for a turn to be called the driver hears the newer one', () => {
  // Has to come before `Date.now()` below, so that the turn's end and the timers run on the same
  // clock.
  vi.useFakeTimers();
  const said: string[] = [];
  vi.stubGlobal('window', { KorvelEye: { _rawSpeak: (line: string) => void said.push(line) } });
  Object.assign(speech, { _activeOwner: 'NAV', _activeUntil: Date.now() + 3000, _lastAt: { NAV: Date.now() } });
  speech.eye('You are on Elm Street.', { isAsked: true });
  // Still within the 3 s of the turn, so the second answer finds the first one waiting and takes
  // its place.
  vi.advanceTimersByTime(500);
  speech.eye('About five minutes.', { isAsked: true });
  vi.advanceTimersByTime(10_000);
  expect(said).toEqual(['About five minutes.']);
  // `speech` is one object for all tests here; its state and timers must not reach the next one.
  speech.reset();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('nobody is offered anything on the last stretch to a turn', () => {
  const state = own('navigating', 'place');
  Object.assign(waypoints, { _wps: town.waypoints, _idx: 0 });
  const isDueAt = (metres: number) => {
    Object.assign(state, { navigating: true, place: at(0, metres) });
    return isCallDue(10);
  };
  // 340 m is outside the 305 m call but close enough to it to count as due; at 700 m there is time
  // for something else.
  expect([15, 200, 340, 700].map(isDueAt)).toEqual([true, true, true, false]);
  Object.assign(state, { navigating: false, place: null });
});
