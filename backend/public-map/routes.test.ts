import { expect, test } from 'vitest';
import type { LatLng } from '../../lib/geo.ts';
import { routeFinder } from './routes.ts';

const caller = { network: '', phone: '', isWanted: () => true };

/** A service that knows one road due east, in so many points a leg. */
function finder(pointsOfLeg: number) {
  const asked: string[] = [];
  const ask = (address: string) => {
    asked.push(address);
    const places = /driving\/([^?]+)/.exec(address)![1]!.split(';').map((place) => place.split(',').map(Number) as [number, number]);
    const legs = places.slice(1).map(([lng, lat], i) => {
      const coordinates = Array.from({ length: pointsOfLeg }, (_, point) => [places[i]![0] + ((lng - places[i]![0]) * (point + 1)) / pointsOfLeg, lat]);
      const step = { distance: 1, duration: 1, name: '', maneuver: { type: 'depart' }, intersections: [], geometry: { type: 'LineString', coordinates } };
      return { distance: 1, duration: 1, steps: [step, { ...step, maneuver: { type: 'arrive' }, geometry: { type: 'LineString', coordinates: [] } }] };
    });
    return Promise.resolve({ status: 200, json: { code: 'Ok', routes: [{ distance: 1, duration: 1, legs }] } });
  };
  const ways = routeFinder('', ask, (lines) => lines.map((_, i) => String(i)));
  const go = (origin: LatLng, destination: LatLng, onward: LatLng[] = []) =>
    ways({ origin, destination, onward, heading: null, hastyTurnSeconds: 0, preferences: { avoidHighways: false, avoidTolls: false }, types: [{ type: 'fastest' }], withInstructions: false }, caller);
  return { asked, go };
}

test('legs wait for those who go on, but no more of them than there is room for', async () => {
  const places = Array.from({ length: 12 }, (_, lng) => ({ lat: 50, lng }));
  const go = async (points: number, from: number) => {
    const { asked, go } = finder(points);
    await go(places[0]!, places[1]!, places.slice(2));
    await go(places[from]!, places[from + 1]!);
    return asked.length;
  };
  expect([await go(1000, 1), await go(1000, 10), await go(50_000, 1), await go(50_000, 10)]).toEqual([1, 1, 2, 1]);
});

test('people drive from coast to coast; for the far end of the next continent nobody is asked', async () => {
  const { asked, go } = finder(2);
  const [boston, seattle, lisbon, vladivostok] = [[42.36, -71.06], [47.6, -122.33], [38.72, -9.14], [43.12, 131.89]].map(([lat, lng]) => ({ lat: lat!, lng: lng! })) as [LatLng, LatLng, LatLng, LatLng];
  expect(await go(boston, seattle)).toContain('"ok":true');
  expect(asked).toHaveLength(1);
  expect([await go(lisbon, vladivostok), await go(boston, seattle, [boston, seattle])]).toEqual([null, null]);
  expect(asked).toHaveLength(1);
});
