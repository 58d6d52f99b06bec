/*
 * Asks a running test backend for what the drive page needs, and checks the answers by geometry
 * and not against stored copies. The route test follows each way step by step and compares the
 * spoken turns with the bend of the line. The search test looks for places in a wide box, in a
 * tiny one and without any. Both share one backend, which closes after the last test.
 */
import { afterAll, expect, test } from 'vitest';
import { angleBetween, distanceBetween, type LngLat, pointAt } from '../lib/geo.ts';
import { type Answer, startTestBackend } from './test-backend.ts';

const backend = await startTestBackend();
afterAll(() => backend.close());
const here = { lat: 42.3601, lng: -71.0589 };

test('the AR drive page gets each way once, with steps that lie on its line and turn as they are numbered', async () => {
  const to = pointAt(here.lat, here.lng, 60, 4000);
  const { features } = await backend.ask('/route', { fromLat: here.lat, fromLng: here.lng, toLat: to.lat, toLng: to.lng, mode: 'drive', korvelRoute: true });
  expect(features.length).toBeGreaterThan(1);
  // Compared as text, because a set would take equal objects for different ones.
  expect(new Set(features.map(({ geometry }: Answer) => JSON.stringify(geometry))).size).toBe(features.length);

  // The page recommends the first one.
  const durations = features.map(({ properties }: Answer) => properties.summary.duration);
  expect(durations[0]).toBe(Math.min(...durations));

  let turns = 0;
  for (const { geometry, properties } of features) {
    const line: LngLat[] = geometry.coordinates;
    // Degrees clockwise from north for the stretch after point `a`. A degree of longitude is
    // shorter here, by about 0.74, so equal steps east and north give 36 degrees and not 45.
    const course = (a: number) => (Math.atan2((line[a + 1]![0] - line[a]![0]) * Math.cos((here.lat * Math.PI) / 180), line[a + 1]![1] - line[a]![1]) * 180) / Math.PI;
    const { steps } = properties.segments[0];
    expect(steps.at(-1)).toMatchObject({ instruction: 'Arrive at destination', way_points: [line.length - 1, line.length - 1] });
    for (const [i, step] of steps.slice(0, -1).entries()) {
      const [first, last] = step.way_points;
      // Each step starts at the point where the one before ended, so the steps leave no gap.
      expect(first).toBe(i ? steps[i - 1].way_points[1] : 0);
      // Steps from point 3 to 6 add up three stretches, the last from 5 to 6.
      const metres = line.slice(first, last).reduce((sum, [lng, lat], k) => sum + distanceBetween(lat, lng, line[first + k + 1]![1], line[first + k + 1]![0]), 0);
      expect(Math.abs(metres - step.distance)).toBeLessThan(5 + metres / 50);
      // Out of a roundabout the way bends to the right wherever it leads.
      if ((step.type !== 2 && step.type !== 6) || step.instruction.startsWith('Exit the roundabout')) continue;
      turns += 1;
      expect(step.instruction).toMatch(step.type === 2 ? /left/ : /right/);
      // Coming in at 10 degrees, a left turn should leave near -80; leaving at -60 is 20 off and
      // passes.
      expect(angleBetween(course(first - 1) + (step.type === 2 ? -90 : 90), course(first))).toBeLessThan(50);
    }
  }
  // Without this, routes that have no turns would pass unchecked.
  expect(turns).toBeGreaterThan(2);
});

test('the geocoder finds places within the box that it is given, and none without one', async () => {
  const search = (q: string, box?: number[], bounded = 1) =>
    backend.ask(`/map/geocoder/search?format=json&limit=8&q=${q}${box ? `&viewbox=${box}&bounded=${bounded}` : ''}`);
  const box = [here.lng - 0.65, here.lat + 0.65, here.lng + 0.65, here.lat - 0.65];
  const found = await search('coffee', box);
  expect(found.length).toBeGreaterThan(2);
  expect(found[0]).toMatchObject({ lat: expect.any(String), lon: expect.any(String), display_name: expect.stringMatching(/coffee/i) });
  const [{ lat, lon }] = found;
  expect(await search('coffee', [Number(lon) - 1e-5, Number(lat) + 1e-5, Number(lon) + 1e-5, Number(lat) - 1e-5])).toHaveLength(1);
  expect(await search('coffee')).toEqual([]);
});
