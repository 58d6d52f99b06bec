/*
 * Runs the loop search from end to end: generateLoops and the route adapter work as they are,
 * while a replaced fetch answers from the backend's own routeOptions. The globals are stubbed as
 * the module loads, before the adapter puts itself on window. Each of ten drives then checks its
 * three loops for length, shape and turning places, and finally asks for the first one again from
 * a point off its line.
 */
import { expect, test, vi } from 'vitest';
import { routeOptions } from '../../backend/world/routing/options.ts';
import { testPlaces } from '../../backend/test-places.ts';
import { provide } from '../../browser/kt2.ts';
import { distanceBetween, type LatLng, pointAt } from '../../lib/geo.ts';
import { lineOf } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong, progressOn } from '../../lib/route/route-progress.ts';
import { CATEGORIES, DURATIONS, generateLoops } from './loops.ts';
import { installRouteAdapter } from './route-adapter.ts';

vi.spyOn(console, 'log').mockImplementation(() => {});
vi.stubGlobal('window', globalThis);
// Reads the body that the adapter sends and answers in the shape that it unpacks. The avoid
// settings are fixed here, so preferences in the request change nothing.
vi.stubGlobal('fetch', async (_: string, { body }: { body: string }) => {
  const { origin, destination, context } = JSON.parse(body) as { origin: LatLng; destination: LatLng; context: { heading: number | null } };
  const options = routeOptions({
    origin,
    destination,
    heading: context.heading,
    hastyTurnSeconds: 0,
    preferences: { avoidHighways: false, avoidTolls: false },
    types: [{ type: 'fastest' }, { type: 'scenic' }, { type: 'eco' }],
    withInstructions: false,
  });
  return Response.json({ ok: true, result: { options } });
});
installRouteAdapter();

const metresBetween = (a: LatLng, b: LatLng) => distanceBetween(a.lat, a.lng, b.lat, b.lng);

/** Every direction, kind of loop and sort of place comes up; nobody follows a line past the antimeridian. */
const places = testPlaces.filter(([, { lng }]) => Math.abs(lng) < 170);
/**
 * The directions run from 5 to 329 and never hit 0, which generateLoop would take for no heading
 * and replace.
 */
const drives = Array.from({ length: 10 }, (_, i) => {
  const [place, start] = places[i % places.length]!;
  return { direction: 5 + 36 * i, category: CATEGORIES[i % CATEGORIES.length]!, place, start };
});

test.each(drives)('loops to $direction° at $place lead round by their places, also after a missed turn: $category.name', async ({ direction, category, start }) => {
  provide({ activeHeading: direction, gpsPosition: { ...start, heading: Number.NaN, speed: 0, accuracy: 5, ts: Date.now() } });
  const loops = await generateLoops(start, category, DURATIONS[0]);
  expect(loops).toHaveLength(3);
  for (const { route, durationMins, wp1, wp2 } of loops) {
    // For 30 minutes this lets rounded values from 22 to 40 pass.
    expect(durationMins).toBeGreaterThan(30 * 0.7);
    expect(durationMins).toBeLessThan(30 * 1.35);
    const maneuvers = route.legs.flatMap(({ steps }) => steps.map(({ maneuver }) => `${maneuver!.type} ${maneuver!.modifier}`));
    // One depart and one arrive make the two; a U-turn or a stop at a turning place would add to
    // them.
    expect(maneuvers.filter((maneuver) => /uturn|arrive|depart/.test(maneuver))).toHaveLength(2);

    const line = lineOf(route.geometry.coordinates);
    expect(metresBetween(pointAlong(line, 0), pointAlong(line, lengthOf(line)))).toBeLessThan(50);
    let along = 0;
    for (const [i, place] of [wp1, wp2].entries()) {
      // The sum of the legs so far is where the turning place lies on the line.
      along += route.legs[i]!.distance;
      expect(metresBetween(pointAlong(line, along), place)).toBeLessThan(100);
      // Nobody is led to a place only to come back from there.
      expect(metresBetween(pointAlong(line, along - 400), pointAlong(line, along + 400))).toBeGreaterThan(60);
    }
  }

  const { route, wp1, wp2 } = loops[0]!;
  const { lat, lng, heading } = pointAlong(lineOf(route.geometry.coordinates), route.legs[0]!.distance / 2);
  // The missed turn: half-way to the first place, then 700 m off at 60 degrees to the line.
  const lost = pointAt(lat, lng, heading + 60, 700);
  const { routes } = await window.ktFetchRoute!(lost.lat, lost.lng, start.lat, start.lng, { heading, via: [wp1, wp2] });
  const again = lineOf(routes[0]!.geometry.coordinates);
  expect(metresBetween(pointAlong(again, lengthOf(again)), start)).toBeLessThan(150);
  for (const place of [wp1, wp2]) expect(progressOn(again, place.lat, place.lng)!.distanceM).toBeLessThan(400);
});
