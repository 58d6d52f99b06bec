/*
 * Checks which places a typed name finds and in what order, with a made-up service answering in
 * place of the real one. Each case lists what the service tells, in its own ranking, and the names
 * and rounded kilometres expected back. Near means within 50 km here.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import type { KeptAnswers } from './kept-answers.ts';
import { placesByName } from './places-by-name.ts';

const HERE = { lat: 50, lng: 11.5 };
/**
 * Passes each question straight on, so no case sees the answer of another.
 */
const keepsNothing = (() => ({ getOr: (_: string, ask: () => unknown) => ask() })) as unknown as KeptAnswers;

/** Places as the service names them: kind, name, kilometres away, town. */
type Told = [kind: string, name: string, km: number, city?: string];

function find(typed: string, told: Told[]): Promise<string[]> {
  const features = told.map(([osm_value, name, km, city], osm_id) => {
    const { lat, lng } = pointAt(HERE.lat, HERE.lng, 180, km * 1000);
    const osm_key = ['city', 'village'].includes(osm_value) ? 'place' : osm_value === 'street' ? 'highway' : 'amenity';
    return { geometry: { coordinates: [lng, lat] }, properties: { osm_type: 'N', osm_id, osm_key, osm_value, name, city } };
  });
  const byName = placesByName('', async () => ({ status: 200, json: { features } }), keepsNothing);
  return byName(typed, HERE, 50_000).then((places) => places.map(({ name, distanceMiles }) => `${name} ${Math.round(distanceMiles * 1.609344)}`));
}

// Harsdorf at 179 km goes because one at 5 km is kept before it. Munich is a city, so just a town
// nearer than half its 205 km could displace it, and a hotel is none. Paris at 8600 km, about 5340
// miles, is beyond a drive of 3000 and moves behind the one at 1900.
test.each<[typed: string, told: Told[], found: string[]]>([
  ['Prague', [['pub', 'Prague Bar', 4], ['city', 'Prague', 205], ['village', 'Prague', 400]], ['Prague 205', 'Prague Bar 4']],
  // The service knows it by a name that it doesn't tell.
  ['München', [['hotel', 'Hotel München', 4], ['city', 'Munich', 205]], ['Munich 205', 'Hotel München 4']],
  ['Hambrug', [['city', 'Hamburg', 411]], ['Hamburg 411']],
  ['Harsdorf', [['village', 'Harsdorf', 5], ['village', 'Harsdorf', 179]], ['Harsdorf 5']],
  ['Costa', [['cafe', 'Costa', 3], ['village', 'Costa', 900]], ['Costa 3']],
  ['Lidl', [['shop', 'Lidl', 7], ['shop', 'Lidl', 3], ['shop', 'Lidl', 300]], ['Lidl 3', 'Lidl 7']],
  ['Eiffel Tower', [['attraction', 'Eiffel Tower', 681]], ['Eiffel Tower 681']],
  ['Main Street in Las Vegas', [['restaurant', 'Las Vegas Grill', 40, 'Tonopah'], ['street', 'Main Street', 250, 'Las Vegas']], ['Main Street 250', 'Las Vegas Grill 40']],
  ['Paris', [['city', 'Paris', 8600], ['city', 'Paris', 1900]], ['Paris 1900', 'Paris 8600']],
])('"%s" finds what is meant, however far away it is', async (typed, told, found) => {
  expect(await find(typed, told)).toEqual(found);
});
