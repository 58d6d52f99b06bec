/*
 * Feeds made-up fixes, camera scenes and routes to the guidance code and checks the answers, often
 * right where one changes into the next. Route cases run in a chain: raw steps become told steps,
 * and the first thing to say is chosen from those. A route from ahead is first led back to the
 * driver, then split into maneuvers.
 */
import { expect, test } from 'vitest';
import { type LngLat, pointAt } from '../../lib/geo.ts';
import { forwardOrigin } from '../../lib/route/reroute-origin.ts';
import type { FeatureStep, RouteFeature } from '../state/route.ts';
import { arrivalPhase } from './arrival-brain.ts';
import { firstInstruction, routeOf } from './drive-control.ts';
import { confidenceIn, phaseAt } from './guidance-brain.ts';
import { estimateLaneCount, laneModel } from './lane-model.ts';
import { toldSteps } from './feature-step.ts';
import { fromDriver } from './lead-in.ts';
import { readHighway } from './highway.ts';
import { maneuverAt, waypointsOf } from './waypoint.ts';

const gps = (accuracy: number | null, speedMph: number) => ({ accuracy, speedMph, heading: null, lat: 42, lng: -71 });

// The last two rows share one poor fix: full trust before still leaves it blocked at 0.2, while a
// scene with a position hint lifts it to 0.3 without any.
test.each([
  [gps(30, 0), null, 0, { score: 0.32, level: 'low' }],
  [gps(30, 10), null, 0.5, { score: 0.6, level: 'medium' }],
  [gps(30, 10), { laneMarkingsVisible: true }, 0, { score: 0.8, level: 'high' }],
  [gps(100, 0), null, 1, { score: 0.2, level: 'blocked' }],
  [gps(100, 0), { visualPositionHint: 'mid_block' }, 0, { score: 0.3, level: 'low' }],
])('%j with the scene %j, trusted %d before', (fix, scene, before, { score, level }) => {
  expect(confidenceIn(fix, scene, before)).toMatchObject({ score: expect.closeTo(score), level });
});

test('guidance goes through its phases as the maneuver comes nearer', () => {
  const timing = { prepM: 100, warnM: 50, executeM: 10 };
  // A limit belongs to the nearer phase: exactly 100 m is already "prepare", and 175 m is still
  // "preview".
  expect([176, 175, 100, 50, 10].map((metres) => phaseAt(metres, timing))).toEqual(['cruise', 'preview', 'prepare', 'commit', 'execute']);
});

// A hint counts only within its own reach: an entrance seen at 400 m changes nothing, at 80 m
// (under 90) it means arrived. The bare limit is strict, so 25 m is not there yet.
test.each([
  [400, 'near_entrance', 'enroute'],
  [80, 'near_entrance', 'arrived'],
  [200, 'near_destination_frontage', 'arrival_zone'],
  [25, undefined, 'arrival_zone'],
  [24, undefined, 'arrived'],
])('%i m before the destination, with the hint %s: %s', (metres, hint, phase) => {
  expect(arrivalPhase(metres, hint)).toBe(phase);
});

test.each([
  [[{ instruction: 'Head north', name: 'Main Street' }], 'Continue on Main Street'],
  [[{ instruction: 'Head north', name: '-' }, { instruction: 'Turn left', name: 'Elm Street' }], 'Turn left onto Elm Street'],
  [[{ instruction: 'Head north' }], 'Continue forward'],
  [[{ instruction: 'Keep left', name: 'Elm Street' }], 'Keep left — Elm Street'],
  [[{ instruction: 'Depart' }, { instruction: '', name: 'Elm Street' }], 'Continue on Elm Street'],
  [[], null],
])('a drive along %j begins with "%s"', (steps, told) => {
  // The steps have no way_points, so each is read as starting at point 0. With four points that is
  // never the line's end, and no step turns into an arrival.
  const line = [0, 1, 2, 3].map((i) => ({ lat: 42, lng: -71 + i / 1000 }));
  expect(firstInstruction(toldSteps(steps, line))).toBe(told);
});

test('a route whose service leaves fields empty is driven like any other', () => {
  // Null fields are dropped and the null step is left out, so "Turn left" becomes the second step.
  // Its empty way_points fall back to 0 and 2, and 2 is held to the last point, 1.
  const steps = [{ instruction: null, name: null, distance: null, type: null, way_points: null }, null, { instruction: 'Turn left', name: 'Elm Street', way_points: [] }];
  const feature = { geometry: { coordinates: [[-71, 42], [-71, 42.1]] }, properties: { summary: null, segments: [{ steps }, { steps: null }] } };
  const route = routeOf(feature as unknown as RouteFeature, { lat: 42.1, lng: -71, name: '' });
  expect(route).toMatchObject({ summary: {}, steps: [{ way_points: [0, 1] }, { name: 'Elm Street', way_points: [0, 1] }] });
  expect(firstInstruction(route.steps)).toBe('Follow the route');
});

test('a route that was asked for from ahead begins at the driver, with the turn into a side road', () => {
  const origin = forwardOrigin({ lat: 42, lng: -71, heading: 90, speed: 30 }, '')!;
  const lead = (bearing: number) => {
    const line = [origin, pointAt(origin.lat, origin.lng, bearing, 500)].map(({ lat, lng }): LngLat => [lng, lat]);
    const steps: FeatureStep[] = [{ instruction: 'Head on', name: 'Elm Street', distance: 500, way_points: [0, 1] }];
    const { geometry, properties } = fromDriver({ geometry: { coordinates: line }, properties: { segments: [{ steps }] } }, origin);
    expect(geometry.coordinates).toEqual([[-71, 42], ...line]);
    const points = geometry.coordinates.map(([lng, lat]) => ({ lat, lng }));
    return waypointsOf(points, properties!.segments![0]!.steps!).map((_, i, all) => maneuverAt(all, i)!.instruction);
  };
  // The lead-in runs east at 90°: going on at 95° bends by only 5° and gives no turn, 180° is a
  // right angle to the right.
  expect(lead(95)).toEqual(['Arrive at destination']);
  expect(lead(180)).toEqual(['Turn right onto Elm Street', 'Arrive at destination']);
});

test('lanes: what the camera counts goes before what the road should have, and a two-way road is shared', () => {
  const exit = { highway: readHighway('Take exit 12 on the right') };
  const count = (scene: object | null, mph: number, on = exit) => estimateLaneCount(on, scene, { speedMph: mph });
  // Five lanes both ways leave 2.5, taken as 3; the one-way 9.6 isn't halved and comes out as 8.
  // Without a scene the speed decides: 2 lanes at 50 mph, 1 at 45.
  expect([count({ laneCount: 5 }, 50), count({ laneCount: 9.6, oneway: 'yes' }, 50), count(null, 50), count(null, 45)]).toEqual([3, 8, 2, 1]);
  expect(laneModel.update(exit, { laneCount: 6, recommendedLaneSide: 'left', laneMarkingsVisible: true }, gps(5, 50), 'center', 'execute')).toMatchObject({
    reason: 'vision',
    preferredIndex: 0,
    confidence: 1,
  });
  // Six lanes shared leave three, numbered 0 to 2 from the left. Without a side from the camera,
  // the exit's right side picks the last.
  expect(laneModel.update(exit, { laneCount: 6 }, gps(5, 50), 'center')).toMatchObject({ reason: 'exit_side', preferredIndex: 2 });
});
