/*
 * Checks whole routes from routeOptions against the roads of the world and against what the map
 * draws of them. fromDrawnRoad catches the lines that the close-up drawing puts out and measures
 * how far a point of a route lies from them, while nearestRoad tells which name a step should
 * carry. The block for each test place builds its main routes once and shares them; the tests
 * after it look at preferences, maneuvers and long drives.
 */
import { describe, expect, test } from 'vitest';
import { angleBetween, distanceBetween, type LatLng, type LngLat, pointAt } from '../../../lib/geo.ts';
import { drawCloseUp } from '../map/close-up.ts';
import { boundsOf, type TileWriter } from '../map/tile-layers.ts';
import type { RouteRequest } from '../../routing/route-option.ts';
import { testPlaces } from '../../test-places.ts';
import { nearestRoad, project } from '../network.ts';
import { modulo } from '../plan.ts';
import { routeOptions } from './options.ts';

/**
 * A change replaces a whole field, so preferences passed in must be complete. A heading of null
 * lets the route set out either way at no extra cost.
 */
const request = (origin: LatLng, destination: LatLng, changes: Partial<RouteRequest> = {}): RouteRequest => ({
  origin,
  destination,
  heading: null,
  hastyTurnSeconds: 0,
  preferences: { avoidHighways: false, avoidTolls: false },
  types: [{ type: 'fastest' }, { type: 'scenic' }, { type: 'eco' }],
  withInstructions: true,
  ...changes,
});

/** Metres from a point to the nearest road that the map draws there. */
function fromDrawnRoad([lng, lat]: LngLat): number {
  const tiles = 2 ** 16;
  // The Web Mercator row of a latitude: the equator gives half of 65,536, which is row 32,768.
  const y = ((1 - Math.asinh(Math.tan((lat * Math.PI) / 180)) / Math.PI) / 2) * tiles;
  // Route lines may run on past 180 degrees, so the longitude is wrapped first: 190 lies 10 / 360
  // of the way across, in column 1820.
  const bounds = boundsOf({ zoom: 16, x: Math.floor((modulo(lng + 180, 360) / 360) * tiles), y: Math.floor(y) });
  // Stays infinite when no road is drawn in the tile, so that a check for a small distance fails
  // there.
  let nearest = Number.POSITIVE_INFINITY;
  const tile = {
    bounds,
    middle: (bounds.west + bounds.east) / 2,
    line(layer: string, points: LngLat[]) {
      if (layer !== 'transportation') return;
      const found = project({ points } as Parameters<typeof project>[0], { lat, lng }, nearest);
      if (found) nearest = found.away;
    },
    reachesIn: () => false,
    area() {},
    point() {},
  } as unknown as TileWriter;
  drawCloseUp(tile, 16);
  return nearest;
}

describe.each(testPlaces)('routes at %s', (_, origin) => {
  const destination = pointAt(origin.lat, origin.lng, 35, 4500);
  // Runs while the tests are being collected, and the tests below only read the result.
  const options = routeOptions(request(origin, destination));
  const lines = options.map(({ geometry }) => geometry.coordinates as LngLat[]);

  test('three ways lead there, the fastest first, and they differ', () => {
    expect(options.map(({ routeType }) => routeType)).toEqual(['fastest', 'scenic', 'eco']);
    const [fastest] = options;
    for (const [i, option] of options.entries()) {
      expect(option.distanceMeters).toBeLessThan(4500 * 2.2);
      // The plain fastest way is searched without keeping off other ways' roads, so no alternative
      // may take less time.
      expect(option.durationSeconds).toBeGreaterThanOrEqual(fastest!.durationSeconds);
      const others = lines.filter((_, other) => other !== i).flat().map(String);
      // Points are compared as text, since two arrays with equal numbers are not equal to
      // includes. More than 15% of a way's points must occur in no other way.
      const own = lines[i]!.filter((point) => !others.includes(String(point)));
      expect(own.length / lines[i]!.length).toBeGreaterThan(0.15);
      const end = lines[i]!.at(-1)!;
      // The destination need not lie on a road; the line ends at the nearest street instead.
      expect(distanceBetween(end[1], end[0], destination.lat, destination.lng)).toBeLessThan(120);
    }
  });

  test('the line runs on streets that the map draws, without gaps', () => {
    for (const line of lines) {
      for (const [i, point] of line.entries()) {
        // A line that jumped back at the antimeridian would differ by almost 360 degrees here.
        if (i) expect(Math.abs(point[0] - line[i - 1]![0])).toBeLessThan(0.1);
        if (i % 6 === 0) expect(fromDrawnRoad(point)).toBeLessThan(0.5);
      }
    }
  });

  test('unlike ways are named by unlike streets', () => {
    const near = routeOptions(request(origin, pointAt(origin.lat, origin.lng, 35, 1800)));
    const different = (values: unknown[]) => new Set(values).size;
    // Ways of equal length are taken for the same way, which keeps its name, so both counts have
    // to agree.
    expect(different(near.map(({ name }) => name))).toBe(different(near.map(({ distanceMeters }) => distanceMeters)));
  });

  test('steps follow each other on the line and carry the name of the street under them', () => {
    for (const [i, { steps, distanceMeters }] of options.entries()) {
      const points = lines[i]!.map(String);
      expect(steps[0]!.maneuver.type).toBe('depart');
      expect(steps.at(-1)!.maneuver.type).toBe('arrive');
      // A precision of -1 allows a difference of just under 5 metres, which leaves room for steps
      // rounded to 0.1 m and a total rounded to 1 m.
      expect(steps.reduce((sum, step) => sum + step.distance, 0)).toBeCloseTo(distanceMeters, -1);
      let last = -1;
      for (const step of steps) {
        // The search goes on from the last step's point, so a place that is passed twice is found
        // in driving order. A negative start would count from the end of the array, hence the zero
        // for the first step.
        const at = points.indexOf(String(step.maneuver.location), Math.max(0, last));
        expect(at).toBeGreaterThanOrEqual(last);
        last = at;
        const [a, b] = step.geometry.coordinates.slice(0, 2) as [LngLat, LngLat];
        // Halfway along the step's first segment, away from the joint where several roads meet.
        // Very short steps are left out below.
        const middle = { lat: (a[1] + b[1]) / 2, lng: (a[0] + b[0]) / 2 };
        if (step.distance > 30) expect(nearestRoad(middle, step.maneuver.bearing_after)!.edge.road.name).toBe(step.name);
      }
    }
  });

  test('a way to another country runs on drawn roads, too, and phones can store it', () => {
    const away = 1_000_000;
    // At 1,000 km this is well past the 60 km from which routeOptions uses findFarPath.
    const farOptions = routeOptions(request(origin, pointAt(origin.lat, origin.lng, 200, away)));
    expect(farOptions.map(({ routeType }) => routeType)).toEqual(['fastest', 'scenic', 'eco']);
    expect(new Set(farOptions.map(({ distanceMeters }) => distanceMeters)).size).toBe(3);
    expect(JSON.stringify(farOptions).length).toBeLessThan(1_000_000);
    for (const { geometry, steps, distanceMeters } of farOptions) {
      const line = geometry.coordinates as LngLat[];
      const pieces = line.slice(1).map(([lng, lat], i) => distanceBetween(line[i]![1], line[i]![0], lat, lng));
      // Two digits allow the drawn line to be about 0.5% longer or shorter than the stated
      // distance, some 5 km in 1,000 km.
      expect(pieces.reduce((sum, metres) => sum + metres, 0) / distanceMeters).toBeCloseTo(1, 2);
      expect(distanceMeters).toBeLessThan(away * 1.7);
      for (const point of line.filter((_, i) => i % 200 === 0)) expect(fromDrawnRoad(point)).toBeLessThan(0.5);
      for (const { maneuver, name, geometry } of steps.filter(({ distance }, i) => distance > 30 && i % 20 === 0)) {
        const [a, b] = geometry.coordinates.slice(0, 2) as [LngLat, LngLat];
        const middle = { lat: (a[1] + b[1]) / 2, lng: (a[0] + b[0]) / 2 };
        const road = nearestRoad(middle, maneuver.bearing_after)!;
        expect(road.edge.road.name).toBe(name);
        expect(road.away).toBeLessThan(1.5);
      }
    }
  });

  test.each([45, 225])('sets out in the direction of travel: %d', (aim) => {
    const road = nearestRoad(origin, aim)!.edge;
    // The middle of the road's first segment, so that the route starts on the road itself and not
    // at a joint.
    const at = { lat: (road.points[0]![1] + road.points[1]![1]) / 2, lng: (road.points[0]![0] + road.points[1]![0]) / 2 };
    // With a heading, setting out the other way costs 300 felt seconds more, which should keep the
    // first step on this bearing.
    const [option] = routeOptions(request(at, destination, { heading: road.startBearing, types: [{ type: 'fastest' }] }));
    expect(angleBetween(option!.steps[0]!.maneuver.bearing_after, road.startBearing)).toBeLessThan(2);
  });
});

const home = { lat: 42.36, lng: -71.06 };
const away = (bearing: number, km: number) => pointAt(home.lat, home.lng, bearing, km * 1000);

test('who prefers scenic roads is recommended them', () => {
  const home = { lat: 42.3601, lng: -71.0589 };
  const parkways = ({ steps }: { steps: { name: string; distance: number }[] }) =>
    steps.reduce((metres, { name, distance }) => metres + (/parkway/i.test(name) ? distance : 0), 0);
  // Metres on parkways are summed over twelve drives, one every 30 degrees, because a single drive
  // may have no parkway within reach.
  const driven = { plain: 0, scenic: 0 };
  for (let bearing = 0; bearing < 360; bearing += 30) {
    const destination = pointAt(home.lat, home.lng, bearing, 5000);
    const recommended = (preferScenic: boolean) =>
      routeOptions(request(home, destination, { types: [{ type: 'recommended' }], preferences: { avoidHighways: false, avoidTolls: false, preferScenic } }))[0]!;
    driven.plain += parkways(recommended(false));
    driven.scenic += parkways(recommended(true));
  }
  expect(driven.scenic).toBeGreaterThan(driven.plain * 1.3);
});

test('highways and tolls are used only by those who want them', () => {
  const tagsWith = (preferences: RouteRequest['preferences']) =>
    routeOptions(request(home, away(45, 40), { preferences, types: [{ type: 'fastest' }] }))[0]!.tags;
  // Tags come in the order highway, toll, scenic. Unwanted roads cost six times as much but are
  // not closed, so the checks below need a drive that has other ways to go.
  expect(tagsWith({ avoidHighways: false, avoidTolls: false })).toEqual(['highway', 'toll']);
  expect(tagsWith({ avoidHighways: false, avoidTolls: true })).not.toContain('toll');
  expect(tagsWith({ avoidHighways: true, avoidTolls: true })).toEqual([]);
});

test('drives out of town meet every kind of maneuver', () => {
  // Six directions with three kinds of route each; the maneuvers of all of them are pooled, so no
  // single drive has to contain every type.
  const types = [0, 60, 120, 180, 240, 300].flatMap((bearing) =>
    routeOptions(request(home, away(bearing, 25))).flatMap(({ steps }) => steps.map(({ maneuver }) => maneuver.type)),
  );
  for (const type of ['turn', 'on ramp', 'merge', 'off ramp', 'new name', 'end of road', 'roundabout', 'exit roundabout']) {
    expect(types).toContain(type);
  }
});

test('a drive across the country has far more than 80 steps', () => {
  const [option] = routeOptions(request(home, away(250, 250), { types: [{ type: 'scenic' }], withInstructions: false }));
  expect(option!.steps.length).toBeGreaterThan(80);
  // Without instructions the field is left out of the maneuver altogether, so it reads as
  // undefined in each step.
  expect(option!.steps.some(({ maneuver }) => maneuver.instruction)).toBe(false);
});
