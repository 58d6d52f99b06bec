/*
 * Checks the pure steps from what is known of the road to what is drawn: nextView carries a view
 * from frame to frame, stepView reads a route's step, and asTold decides what may show yet. No
 * canvas is needed, as fittingName takes its measuring function as an argument.
 */
import { expect, test } from 'vitest';
import { fittingName } from './mission-drawing.ts';
import { asTold, emptyRoad, nextView, stepView, turnCurve } from './mission-view.ts';

const onRoute = { mph: 30, routeActive: true };

test('the road bends towards the turn as it nears', () => {
  const before = { ...emptyRoad(), routeActive: true, turnType: 'slight left' };
  expect(nextView(before, { ...onRoute, metres: 300 }).curve).toBe(0);
  // At 100 m nearness is 1 - 100 / 200 = 0.5, so the curve goes half way to -0.25, which is
  // -0.125. The second frame starts from 95% of that and reaches about -0.184.
  const near = nextView(before, { ...onRoute, metres: 100 });
  expect(nextView(near, { ...onRoute, metres: 100 }).curve).toBeLessThan(-0.12);
  expect(['sharp left', 'uturn', 'right', 'slight right', 'straight'].map(turnCurve)).toEqual([-1, -1, 0.6, 0.25, 0]);
});

test('lanes come from the road, and on a route from its next step', () => {
  const road = { laneCount: 8, turnLanes: 'left|none||through;right' };
  // Eight lanes are cut to six; "none" and the empty mark drop out, but the other lanes keep their
  // index.
  expect(nextView(emptyRoad(), { road, mph: 0, routeActive: false })).toMatchObject({ laneCount: 6, activeLanes: [0, 3] });
  const lanes = [{ valid: false }, { valid: true }, { valid: true }];
  const step = { maneuver: { type: 'turn', modifier: 'right' }, intersections: [{ lanes }] };
  expect(stepView(step)).toEqual({ turnType: 'right', laneCount: 3, activeLanes: [1, 2] });
  // Without lanes there is no laneCount key, so merging the step leaves the earlier count
  // standing.
  expect(stepView({ maneuver: { type: 'turn', modifier: 'left' } })).toEqual({ turnType: 'left', activeLanes: [] });
  // The place lies on the right; nobody turns there.
  expect(turnCurve(stepView({ maneuver: { type: 'arrive', modifier: 'right' } }).turnType!)).toBe(0);
});

test('the drawing turns where the words do, and until then shows the road to stay on', () => {
  const turning = { ...emptyRoad(), routeActive: true, turnType: 'left', activeLanes: [0] };
  const drawn = (metres: number, isNextPast = false) => asTold({ ...turning, metres }, isNextPast);
  expect(drawn(801)).toMatchObject({ turnType: 'straight', activeLanes: [], metres: 801 });
  // The limit itself already counts as near.
  expect(drawn(800)).toEqual({ ...turning, metres: 800 });
  expect(drawn(20, true)).toMatchObject({ turnType: 'straight', routeActive: false });
});

test('a road is named until nobody knows any more which one it is', () => {
  const names = ['Elm Street', ' ', undefined];
  let view = emptyRoad();
  // Each call continues from the view before: a blank name keeps Elm Street, an undefined one
  // clears it.
  expect(names.map((roadName) => (view = nextView(view, { ...onRoute, roadName })).roadName)).toEqual(['Elm Street', 'Elm Street', '']);
});

test('a long name loses its end', () => {
  // The ellipsis counts towards the eight characters.
  expect(fittingName('Massachusetts Avenue', (text) => text.length <= 8)).toBe('Massach…');
  expect(fittingName('Long', () => false)).toBe('Long');
});
