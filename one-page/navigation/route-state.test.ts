/*
 * Runs the page's route record and its event bus together, through the functions that
 * installRouteState puts on the shared object. One test drives a route from destination to
 * clearing and compares the order of events; the other shows what a throwing listener does to the
 * round and to the record. Console, window and document are stubbed, because the module logs and
 * toggles a class on the body.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { kt2 } from '../../browser/kt2.ts';
import type { DirectionsResponse } from '../../lib/route/directions.ts';
import { installRouteState } from './route-state.ts';

const events: string[] = [];
beforeEach(() => {
  events.length = 0;
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubGlobal('window', {});
  vi.stubGlobal('document', { body: { classList: { add() {}, remove() {} } } });
  installRouteState();
  for (const name of ['loaded', 'started', 'stepAdvanced', 'swapped', 'stopped', 'cleared']) kt2().on!(`route:${name}`, () => events.push(name));
});

const step = (instruction: string, distance: number) => ({ maneuver: { type: 'turn', instruction }, name: '', distance, duration: distance / 10 });
/**
 * One leg with a single step for each word, so the number of words is the number of steps; the
 * route's own 1000 m and 100 s stay the same.
 */
const directions = (...words: string[]): DirectionsResponse => ({
  routes: [
    {
      distance: 1000,
      duration: 100,
      geometry: { type: 'LineString', coordinates: [] },
      legs: words.map((word) => ({ distance: 500, duration: 50, steps: [step(word, 500)] })),
    },
  ],
});

test('a route from its destination to its end, and each change told once', () => {
  const shared = kt2();
  expect(shared.routeStart!()).toBe(false);
  expect(shared.routeSetDestination!({ lat: '42' as unknown as number, lng: 1 })).toBe(false);
  shared.routeSetDestination!({ lat: 42, lng: -71 });
  shared.routeSetRoute!(directions('left', 'right'));
  expect(shared.routeStart!('s1')).toBe(true);
  // Two steps have the indexes 0 and 1: the first call moves to 1, the second finds no step behind
  // it.
  expect([shared.routeAdvanceStep!(), shared.routeAdvanceStep!()]).toEqual([true, false]);
  shared.routeUpdateProgress!(250);
  // Of 1000 m, 750 are left, a share of 0.75; that share of 100 s is 75 s, which rounds up to 2
  // minutes.
  expect(shared.routeGet!()).toMatchObject({ remainingDistance: 750, remainingSeconds: 75, remainingMinutes: 2, currentManeuver: { instruction: 'right' } });
  shared.routeSwapRoute!(directions('straight'), 'test');
  expect(shared.routeGet!()).toMatchObject({ active: true, sessionId: 's1', destination: { name: 'Destination' }, currentStepIndex: 0 });
  shared.routeClear!();
  shared.routeClear!();
  // A swap tells 'swapped' before 'loaded'. The second clear finds no active drive, so it adds
  // 'cleared' without another 'stopped'.
  expect(events).toEqual(['loaded', 'started', 'stepAdvanced', 'swapped', 'loaded', 'stopped', 'cleared', 'cleared']);
});

test('a listener that throws ends the round, and the change stays', () => {
  const shared = kt2();
  const later = vi.fn();
  shared.on!('route:started', () => {
    throw new Error('no');
  });
  shared.on!('route:started', later);
  shared.routeSetDestination!({ lat: 42, lng: -71 });
  expect(() => shared.routeStart!()).toThrow('no');
  expect(later).not.toHaveBeenCalled();
  expect(shared.routeIsActive!()).toBe(true);
});
