/*
 * Checks the generated world around each test place by rules that should hold anywhere, not by
 * stored results. The place is turned into plan coordinates once, and the tests use them to gather
 * nearby cells and whatever roads, railways or places those hold. What is found is then measured
 * against `nearestRoad`, `project` or `addressAt`, so that separately made parts have to agree
 * with each other.
 */
import { describe, expect, test } from 'vitest';
import { distanceBetween, type LngLat } from '../../lib/geo.ts';
import { testPlaces } from '../test-places.ts';
import { controlsAround } from './controls.ts';
import { bearing, bigEdges, type Edge, nearestRoad, project } from './network.ts';
import { addressAt, placesOf } from './places.ts';
import { cellsAround, toPlan, toWorld } from './plan.ts';
import { layOut, quarter } from './town.ts';

describe.each(testPlaces)('the world at %s', (_, at) => {
  const { u, v } = toPlan(at.lat, at.lng);

  test('the plan leads back to the same position, and the same cell is always laid out the same way', () => {
    const [lng, lat] = toWorld(u, v);
    expect(distanceBetween(lat, lng, at.lat, at.lng)).toBeLessThan(0.2);
    const [cell] = cellsAround(u, v, 1);
    const { streets, park } = layOut(cell!);
    // `layOut` works anew while `quarter` remembers, so a layout that depended on anything but the
    // cell would show here.
    expect({ streets, park }).toEqual({ streets: quarter(cell!).streets, park: quarter(cell!).park });
  });

  test('neighbouring streets keep a believable distance', () => {
    const names = new Set<string>();
    // 75 positions on a line due north, 20 m apart; a degree of latitude is about 111,195 m.
    for (let metres = 0; metres < 1500; metres += 20) {
      const road = nearestRoad({ lat: at.lat + metres / 111_195, lng: at.lng }, null);
      expect(road!.away).toBeLessThan(260);
      names.add(road!.edge.road.name);
    }
    expect(names.size).toBeGreaterThan(3);
  });

  test('whoever is on a ramp is not taken for a driver on the highway beside it', () => {
    const ramps = cellsAround(u, v, 6000).flatMap(bigEdges).filter(({ road }) => road.ramp);
    expect(ramps.length).toBeGreaterThan(3);
    for (const { points, road } of ramps) {
      // The middle piece of the ramp: of 6 points, the third and fourth. Its bearing goes along,
      // as position alone may not tell the ramp from the highway.
      const [[fromLng, fromLat], [lng, lat]] = points.slice(points.length / 2 - 1, points.length / 2 + 1) as [LngLat, LngLat];
      expect(nearestRoad({ lat: (fromLat + lat) / 2, lng: (fromLng + lng) / 2 }, bearing([fromLng, fromLat], [lng, lat]))!.edge.road).toEqual(road);
    }
  });

  test('railway crossings lie where a street and the railway meet', () => {
    const crossings = controlsAround(at, 9000).filter(({ type }) => type === 'railroad_crossing');
    expect(crossings.length).toBeGreaterThan(3);
    // Looks farther than the 9,000 for the crossings, so that the railway at a crossing near the
    // rim is included.
    const railways = cellsAround(u, v, 11_000).flatMap((cell) => quarter(cell).railway ?? []) as LngLat[];
    for (const crossing of crossings.slice(0, 40)) {
      expect(nearestRoad(crossing, null)!.away).toBeLessThan(0.5);
      // Dropping one point leaves as many rounds as there are pieces: piece i runs from point i to
      // i + 1.
      const offRailway = Math.min(...railways.slice(1).map((_, i) => {
        const piece = { points: railways.slice(i, i + 2) } as Edge;
        // A piece without a projection counts as 1000 away, so it can't be the nearest by mistake.
        return project(piece, crossing, 1000)?.away ?? 1000;
      }));
      expect(offRailway).toBeLessThan(2);
    }
  });

  test('places of every category stand beside a street, at the address that is found there', () => {
    const places = cellsAround(u, v, 8000).flatMap(placesOf);
    for (const kind of ['food', 'fuel', 'hotels', 'hospital', 'grocery', 'parks']) {
      // The first of its kind stands for all; a kind that is missing nearby makes the test fail on
      // the next line.
      const place = places.find((one) => one.kind === kind)!;
      expect(nearestRoad(place, null)!.away).toBeLessThan(35);
      expect(addressAt(place)).toBe(place.address);
    }
  });
});
