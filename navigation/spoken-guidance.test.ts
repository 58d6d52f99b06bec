/*
 * Checks which lines spoken guidance says, and when it keeps quiet. Whole drives are played
 * through the guidance engine and the announcer, a fix each second, with the state and the record
 * of what was said handed from one second to the next. The later tests skip the engine and give
 * the announcer or the notices single ticks made by hand, with the time set where the pause
 * between two calls matters.
 */
import { expect, test } from 'vitest';
import type { GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import type { RouteStep } from '../lib/route/route-step.ts';
import { guide, idleGuidance } from './guidance-engine.ts';
import { announce, noticeOf, type SaidManeuvers, wordedAnew } from './spoken-guidance.ts';

/**
 * The maneuver is merged last, so a row can change the modifier alone and keep the type. Without
 * that each step bends right, which is why one new name below counts as a corner and the one
 * marked straight doesn't. The distance is the way from this step's maneuver to the next.
 */
const road = (type: string, name: string, distance: number, more: RouteStep = {}): RouteStep => ({
  name,
  distance,
  ...more,
  maneuver: { type, modifier: 'right', ...more.maneuver },
});
const start = (metres: number) => road('depart', 'Mill Lane', metres);
const end = road('arrive', 'Dock Road', 0);

/** Drives a route from its first step to its last, a fix each second. */
function drive(steps: RouteStep[], mph: number | ((metres: number) => number)): string[] {
  const lines: string[] = [];
  let state = idleGuidance();
  let said: SaidManeuvers = new Map();
  let driven = 20;
  // Metres from the start to each maneuver, the sum of all distances before it: steps of 500, 90
  // and 900 metres and the end give 0, 500, 590 and 1490.
  const turns = steps.map((_, i) => steps.slice(0, i).reduce((sum, { distance = 0 }) => sum + distance, 0));
  // The last step's place ends the drive, so the steps need lengths that add up to more than the
  // first 20 metres.
  for (let second = 0; driven < turns.at(-1)!; second += 1) {
    // A maneuver stays the current one until the driver is more than 8 metres past it. As the
    // drive begins at 20 metres, a start at 0 is already behind, and the first turn is the current
    // step.
    const stepIndex = turns.findIndex((turn) => turn + 8 >= driven);
    // A speed given as a function depends on the metres left to the maneuver, so the row with the
    // jam swings between 4 and 14 mph every 50 metres.
    const speed = typeof mph === 'number' ? mph : mph(turns[stepIndex]! - driven);
    // Within the 8 metres behind a maneuver the difference is negative, and the announcer gets 0
    // instead.
    const distanceToManeuverM = Math.max(0, turns[stepIndex]! - driven);
    const nav = { active: true, steps, stepIndex, routeStartedAt: 1, currentInstruction: '', thenInstruction: '', currentArrow: '', thenArrow: '', secsSinceTurn: Infinity, distanceToManeuverM };
    const guided = guide(state, nav, { lat: 0, lng: 0, speed }, second * 1000);
    state = guided.state;
    const announced = announce(guided.tick, said, second * 1000);
    // What was said has to be carried on even when no line was due, because the next call starts
    // from it.
    said = announced.said;
    if (announced.due) lines.push(announced.due.line);
    // Miles per hour divided by 2.237 are metres per second: at 30 mph each fix is about 13.4
    // metres further on.
    driven += speed / 2.237;
  }
  return lines;
}

const elm = road('turn', 'Elm Street', 2000);

// Each row lists all lines of its drive in order, so a line too many fails as surely as one
// missing.
test.each<[string, steps: RouteStep[], mph: Parameters<typeof drive>[1], lines: string[]]>([
  ['three lines for a turn, from afar to near, and a last word at the corner', [start(3000), elm], 30, [
    'In one mile, turn right onto Elm Street.',
    'In 2500 feet, turn right onto Elm Street.',
    'In 500 feet, turn right onto Elm Street.',
    'Now, turn right.',
  ]],
  ['a short way needs one, and a last word', [start(250), elm], 30, ['In 500 feet, turn right onto Elm Street.', 'Now, turn right.']],
  ['in a jam they are not said again', [start(800), elm], (metres) => (metres % 100 < 50 ? 4 : 14), [
    'In 2500 feet, turn right onto Elm Street.',
    'In 1000 feet, turn right onto Elm Street.',
    'In 250 feet, turn right onto Elm Street.',
    'Now, turn right.',
  ]],
  ['two turns close together', [start(500), road('turn', 'Elm Street', 90), road('turn', 'US 101', 900)], 30, [
    'In 1550 feet, turn right onto Elm Street, then turn right.',
    'In 500 feet, turn right onto Elm Street, then turn right.',
    'Now, turn right.',
    'In 250 feet, turn right onto US 101.',
  ]],
  ['two exits soon after each other on a fast road', [start(450), road('off ramp', '', 280, { exits: '12' }), road('off ramp', '', 500, { exits: '13' })], 65, [
    'In 1100 feet, take Exit 12, then take Exit 13.',
    'Now, take Exit 12.',
    'In 800 feet, take Exit 13.',
    'Now, take Exit 13.',
  ]],
  ['a new name is no news', [start(900), road('new name', 'Elm Street', 300, { maneuver: { modifier: 'straight' } }), road('turn', 'Oak Street', 900)], 30, [
    'In 500 feet, turn right onto Oak Street.',
    'Now, turn right.',
  ]],
  ['but a corner is a turn, whatever the service calls it', [start(300), road('new name', 'Elm Street', 900)], 30, [
    'In 500 feet, turn right onto Elm Street.',
    'Now, turn right.',
  ]],
  ['straight on is said once', [start(900), road('continue', 'Elm Street', 900, { maneuver: { modifier: 'straight' } })], 30, [
    'In 500 feet, continue on Elm Street.',
  ]],
  ['a roundabout, and its exit at the exit', [start(300), road('roundabout', 'Circle', 120, { maneuver: { exit: 4 } }), road('exit roundabout', 'Elm Street', 900)], 20, [
    'In 900 feet, enter the roundabout, take the 4th exit onto Elm Street.',
    'In 300 feet, enter the roundabout, take the 4th exit onto Elm Street.',
    'Now, enter the roundabout, take the 4th exit.',
    'Now, exit the roundabout onto Elm Street.',
  ]],
  ['a long way is told at each milestone, and the exit is called all the same', [start(0), road('merge', 'I-90', 12_000), road('off ramp', '', 500, { exits: '12' })], 65, [
    'In 5 miles, take Exit 12.',
    'Halfway. In 3 and three quarters miles, take Exit 12.',
    'In 2 and a quarter miles, take Exit 12.',
    'In one mile, take Exit 12.',
    'In 1100 feet, take Exit 12.',
    'Now, take Exit 12.',
  ]],
  ['after a milestone the next call waits until half of the way is left', [start(0), road('merge', 'I-90', 6000), road('off ramp', '', 500, { exits: '12' })], 53, [
    'In 2 miles, take Exit 12.',
    'In one mile, take Exit 12.',
    'In half a mile, take Exit 12.',
    'In 900 feet, take Exit 12.',
    'Now, take Exit 12.',
  ]],
])('%s', (_, steps, mph, expected) => {
  // The added end gives the last listed step a stretch to be driven. Lines about arriving are
  // dropped, which is why no row mentions them.
  expect(drive([...steps, end], mph).filter((line) => !/arrive/.test(line))).toEqual(expected);
});

/**
 * Unless a test says otherwise, the driver is 100 metres before the maneuver of step 4 at 30 mph.
 */
const tick = (fields: Partial<GuidanceTick>) =>
  ({ ...idleGuidance(), phase: 'action', currentStep: elm, nextStep: end, stepIndex: 4, distanceToManeuverM: 100, speedMph: 30, ...fields }) as GuidanceTick;
/**
 * The empty map means that nothing was said before, so no earlier call can hold the line back.
 */
const lineFor = (fields: Partial<GuidanceTick>) => announce(tick(fields), new Map()).due?.line;
const own = (instruction: string, type = 'turn') => ({ name: 'Elm Street', distance: 900, maneuver: { type, instruction } });

// 100 metres are 328 feet, spoken as 300. With nothing said before, even the last word names the
// street, while a turn announced earlier in a drive gets just "Now, turn right." An undefined line
// means that nothing is due.
test.each<[string, Partial<GuidanceTick>, line: string | undefined]>([
  ['the text of the route service, without its full stop', { currentStep: own('Left at the mill.') }, 'In 300 feet, left at the mill.'],
  ['a text that is not yet true', { currentStep: own('Vous êtes arrivé', 'arrive') }, 'In 300 feet, arrive at Elm Street.'],
  ['the side of the destination', { currentStep: own('Your destination is on the left.', 'arrive') }, 'In 300 feet, your destination is on the left.'],
  ['a step without a maneuver', { currentStep: { name: 'Elm Street' } }, 'In 300 feet, continue on Elm Street.'],
  ['nearly there', { distanceToManeuverM: 49 }, 'Now, turn right onto Elm Street.'],
  ['there already', { distanceToManeuverM: 0 }, undefined],
  ['no step', { currentStep: null, nextStep: null }, undefined],
  ['parked at the start', { routeStartPreview: true }, undefined],
  ['off the route', { phase: 'reroute' }, undefined],
])('%s', (_, fields, line) => {
  expect(lineFor(fields)).toBe(line);
});

test('a line that had to wait says what is true by then, or nothing', () => {
  // 150 metres are 492 feet, hence the 500 in the line. At 40 metres the same call becomes "Now",
  // and once step 5 is the current one the words for step 4 are empty.
  const due = announce(tick({ distanceToManeuverM: 150 }), new Map()).due!;
  expect(due).toMatchObject({ step: 4, line: 'In 500 feet, turn right onto Elm Street.', isUrgent: true });
  expect(wordedAnew(due, tick({ distanceToManeuverM: 40 }))).toBe('Now, turn right onto Elm Street.');
  expect(wordedAnew(due, tick({ stepIndex: 5, currentStep: end, nextStep: null }))).toBe('');
});

// The numbers are the metres at the first call, the seconds since then and the metres now. At 30
// mph 21 metres leave about 1.6 seconds and 19 metres about 1.4, and between the two the last word
// is given up.
test.each<[string, metres: number, ago: number, now: number, line: string | undefined]>([
  ['positions leap over most of the way to the corner', 120, 9, 21, 'Now, turn right.'],
  ['it is too late to act on', 120, 9, 19, undefined],
  ['the call before is still being heard', 120, 3, 25, undefined],
  ['the driver has only just heard of the turn', 80, 5, 25, undefined],
])('the last word when %s', (_, metres, ago, nowM, line) => {
  // This first call only fills the record of what was said; its own line isn't checked.
  const { said } = announce(tick({ distanceToManeuverM: metres }), new Map(), 1e6);
  expect(announce(tick({ distanceToManeuverM: nowM }), said, 1e6 + ago * 1000).due?.line).toBe(line);
});

test('who stood in a tunnel while the way was guessed hears of the turn again where it is', () => {
  const lines: string[] = [];
  // The leap from 10 metres back to 290 is what must make the turn count as new, so the line with
  // 500 feet is expected twice.
  let said: SaidManeuvers = new Map();
  // The guess runs down to the turn, which then lies ahead again.
  for (const metres of [700, 400, 150, 10, 290, 200, 150, 100, 50]) {
    const announced = announce(tick({ distanceToManeuverM: metres }), said);
    said = announced.said;
    if (announced.due) lines.push(announced.due.line);
  }
  expect(lines).toEqual([
    'In 2500 feet, turn right onto Elm Street.',
    'In 500 feet, turn right onto Elm Street.',
    'In 500 feet, turn right onto Elm Street.',
  ]);
});

const hazardOverride = { id: 'a', type: 'police', label: 'Hazard ahead: police', priority: 2, distM: 300 };

// A report is known by its id, or by its type when it has none, and an empty label gets a general
// line. Once the route has been left, a tick without a change of phase tells nothing, not even the
// hazard it carries.
test.each<[string, Partial<GuidanceTick>, key: string | undefined, line?: string]>([
  ['a report, whatever the phase', { hazardOverride }, 'hazard_a', 'Hazard ahead: police'],
  ['a sighting', { hazardOverride: { ...hazardOverride, id: undefined, label: '' } }, 'hazard_police', 'Hazard ahead.'],
  ['leaving the route', { phase: 'reroute', phaseChanged: true }, 'reroute', 'Recalculating route.'],
  ['still off the route', { phase: 'reroute', phaseChanged: false, hazardOverride }, undefined],
  ['nothing', {}, undefined],
])('beside the maneuvers: %s', (_, fields, key, line) => {
  const notice = noticeOf(tick(fields));
  expect(notice?.key).toBe(key);
  expect(notice?.line).toBe(line);
});

test('with a weak signal a turn is called once it may be near, without a distance, with what follows', () => {
  // The distance is unknown here, so it's infinite, and only the least number of metres to the
  // turn is given.
  const weakly = (atLeastM: number, isNextUnsure = false) => tick({ distanceToManeuverM: Infinity, weakSignal: { atLeastM, isNextUnsure }, currentStep: { ...elm, distance: 400 }, nextStep: road('turn', 'Oak Street', 900) });
  const lines: string[] = [];
  let said: SaidManeuvers = new Map();
  // The last tick has a measured distance again, and the turn must not be called a second time.
  for (const one of [weakly(600), weakly(120, true), weakly(120), weakly(0), tick({ distanceToManeuverM: 45, weakSignal: { atLeastM: null, isNextUnsure: false } })]) {
    // The clock leaps by 1000 seconds once a line was said, so the silence afterwards can't come
    // from a call that is still fresh.
    const announced = announce(one, said, 1e6 * (1 + lines.length));
    said = announced.said;
    if (announced.due) lines.push(announced.due.line);
  }
  expect(lines).toEqual(['Next, turn right onto Elm Street, then turn right.']);
});
