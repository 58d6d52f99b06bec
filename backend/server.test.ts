/*
 * Checks the backend from outside, over HTTP. One instance is started for all tests, on a free
 * port and with a database in memory, so what one test stores is still there for the next. No
 * public services are passed, so streets and places are the invented ones, and the names and
 * coordinates expected here depend on them. Nearly all requests go through `ask`; the tests of
 * packing and tiles call `fetch` themselves, since they need headers, statuses or raw bytes.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { pointAt } from '../lib/geo.ts';
import { overpassQuery } from '../lib/traffic-control.ts';
import { type Backend, startBackend } from './server.ts';

let backend: Backend;
beforeAll(async () => {
  // Requests are kept because the test of planned faults reads the last one from
  // `faults.received`.
  backend = await startBackend({ keepsRequests: true });
});
afterAll(() => backend.close());
// Runs after a failed test as well, so a fault that was still set there doesn't spoil the next
// one.
afterEach(() => backend.faults.clear());

// Replies are judged by the expectations below.
// oxlint-disable-next-line typescript/no-explicit-any
type Reply = any;

/**
 * A body makes it a POST, none a GET; PATCH has to be named. The status is not looked at, so
 * refusals are told by `ok` and `error`. A reply that isn't JSON rejects, which the garbled fault
 * relies on.
 */
async function ask(path: string, body?: unknown, method = body === undefined ? 'GET' : 'POST', headers = {}): Promise<Reply> {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
    method,
    headers: { 'Content-Type': 'application/json', ...headers },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  return response.json();
}

const here = { lat: 42.36, lng: -71.06 };
const around = `lat=${here.lat}&lng=${here.lng}`;
const photo = 'data:image/jpeg;base64,/9j/4AAQ';
/**
 * Several tests store under this id. One that needs an empty device has to take another.
 */
const driver = 'ktd-abcdefgh-12345678';

test.each([
  ['the route picker', { mode: 'best', surface: 'route_picker' }, ['fastest', 'scenic', 'eco']],
  ['its scenic tab', { mode: 'scenic', surface: 'route_picker' }, ['scenic', 'scenic', 'fastest']],
  ['an Open Drive', { routeType: 'recommended', preferences: {} }, ['recommended', 'fastest', 'scenic', 'avoid_tolls']],
  ['a reroute', { heading: 90, forwardOrigin: true }, ['fastest', 'scenic', 'eco']],
])('a route request of %s gets the kinds it looks for', async (_, context, types) => {
  const reply = await ask('/route', { origin: here, destination: pointAt(here.lat, here.lng, 50, 3000), context });
  const { options } = reply.result;
  expect(options.map((option: Reply) => option.routeType)).toEqual(types);
  const [primary, second] = options;
  // An alternate names the route it stands beside, any other second route has null. Only the
  // scenic tab, with scenic twice at the front, expects an alternate.
  expect(second.alternateOf).toBe(second.isAlternate ? primary.routeId : null);
  expect(second.isAlternate).toBe(types[0] === types[1]);
});

test.each([
  ['a little', here, pointAt(here.lat, here.lng, 35, 4500), 90],
  ['more than a minute', { lat: 42.37547, lng: -71.06122 }, { lat: 42.375, lng: -71.058 }, 8],
])('who is driving already isn’t led into a turn right after the start where going on costs %s', async (_, origin, destination, heading) => {
  // The first step reaches as far as the first turn, so its length tells how soon the driver has
  // to turn.
  const metresToTurn = async (context: object) => {
    const reply = await ask('/route', { origin, destination, context: { heading, ...context } });
    return reply.result.options[0].steps[0].distance;
  };
  // The same trip is asked for twice: without the flag the turn comes within 10 m, with it only
  // after more than 70 m. The first request proves that there was an early turn to avoid.
  expect(await metresToTurn({})).toBeLessThan(10);
  expect(await metresToTurn({ suppressImmediateTurn: true })).toBeGreaterThan(70);
});

test('without positions there is no route', async () => {
  expect(await ask('/route', { origin: here, destination: { lat: 'x', lng: 1 } })).toEqual({ ok: false, error: 'invalid_positions' });
});

test('a place found by its address, by its position and by its category is the same', async () => {
  const [fuel] = (await ask(`/search/nearby?${around}&mode=fuel&q=gas+stations&radius=8000`)).results;
  expect(fuel).toMatchObject({ kind: 'fuel', type: 'fuel', distanceMiles: expect.any(Number) });
  // Comma and space both have to work between the coordinates. The place found there bears the
  // address as its name.
  for (const position of [`${fuel.lat},${fuel.lng}`, `${fuel.lat} ${fuel.lng}`]) {
    const [there] = (await ask(`/search/suggest?q=${position}`)).results;
    expect(there.name).toBe(fuel.address);
  }
  // The search page takes commas out.
  for (const address of [fuel.address.split(',')[0], fuel.address, `${fuel.address.replace(',', '')} 02118`]) {
    const [found] = (await ask(`/search/suggest?q=${encodeURIComponent(address)}&${around}&radius=160000`)).results;
    // Three digits allow a difference of less than 0.0005 degrees, about 55 m of latitude.
    expect(found.lat).toBeCloseTo(fuel.lat, 3);
    expect(found.lng).toBeCloseTo(fuel.lng, 3);
  }
  const typed = (await ask(`/search/suggest?q=${encodeURIComponent(fuel.name)}&${around}`)).results;
  // By name it only has to be among the results, not the first of them.
  expect(typed.map((place: Reply) => place.id)).toContain(fuel.id);
});

// The pattern is what each of the first five results must match; null means that nothing may be
// found.
test.each([
  ['bakeries', / Bakery$/],
  ['school', / School$/],
  ['coffee shop', /Coffee/],
  ['pizza place near me', / Pizza$/],
  ['burger king', /^Burger /],
  ['italian restaurant', /^restaurant$/],
  ['bank street', null],
])('"%s" lists what it names, the nearest first', async (query, named) => {
  const { results } = await ask(`/search/suggest?q=${encodeURIComponent(query)}&${around}&radius=120000&mode=all`);
  const found = results.slice(0, 5);
  expect(found).toHaveLength(named ? 5 : 0);
  // Either the name or the type may match: "italian restaurant" is judged by the type
  // `restaurant`, the others mostly by name. Where null stands, the list is empty and this loop
  // never runs.
  for (const { name, type } of found) expect([name, type]).toContainEqual(expect.stringMatching(named!));
  const miles = found.map(({ distanceMiles }: Reply) => distanceMiles);
  // `toSorted` leaves `miles` as it came, so this compares the order received with the right one.
  // Equal distances pass.
  expect(miles).toEqual(miles.toSorted((a: number, b: number) => a - b));
});

// The second query has two letters swapped and still has to find the market. The last two must
// find nothing, and an empty list gives undefined below.
test.each([
  ['Linden Food', 'Linden Food Market'],
  ['lidnen market', 'Linden Food Market'],
  ['home', undefined],
  ['🚗', undefined],
])('"%s" finds first what is called so', async (query, name) => {
  const { results } = await ask(`/search/suggest?q=${encodeURIComponent(query)}&lat=42.3601&lng=-71.0589&mode=all`);
  expect(results[0]?.name).toBe(name);
});

test('a town that is named is where the search looks, and no other has the address', async () => {
  const find = async (address: string, at: string) => (await ask(`/search/suggest?q=${encodeURIComponent(address)}&${at}`)).results;
  const home = '73 Magnolia Lane, Marlport';
  const [there] = await find(home, 'lat=42.3601&lng=-71.0589');
  // Asked from some 75 km away, the named town still decides. `toMatchObject` also compares the
  // length of an array, so exactly one place may come back.
  expect(await find(home, 'lat=42.9&lng=-71.6')).toMatchObject([{ lat: there.lat, lng: there.lng }]);
  // An address that the named town lacks gives nothing, rather than its like in another town.
  expect(await find('12 Willow Court, Goldbrook', 'lat=42.3601&lng=-71.0589')).toEqual([]);
  // By its name a town is found farther away than other places.
  expect((await find('goldbrook', 'lat=42.3601&lng=-71.0589'))[0]).toMatchObject({ name: 'Goldbrook', kind: 'town' });
  const { results } = await ask(`/search/suggest?q=gas+in+glenford&lat=42.3601&lng=-71.0589&radius=120000&mode=all`);
  // Without this, an empty list would pass the loop below unchecked.
  expect(results.length).toBeGreaterThan(3);
  for (const { kind, address } of results) expect([kind, address]).toEqual(['fuel', expect.stringMatching(/, Glenford$/)]);
});

test('a street is found by its short form', async () => {
  const find = async (street: string) => (await ask(`/search/suggest?q=12+willow+${street}&${around}&radius=160000`)).results;
  expect((await find('court'))[0]).toMatchObject({ name: 'Willow Court' });
  // Compares the whole lists, so the short form may neither lose nor add a place.
  expect(await find('ct')).toEqual(await find('court'));
});

test.each([[26.0086, -116.8822], [31.1553, -115.4206], [31.6016, -113.1182]])('among all food around %f, %f is some of each kind', async (lat, lng) => {
  const { results } = await ask(`/search/nearby?lat=${lat}&lng=${lng}&mode=food&q=restaurants&radius=8000`);
  // Joined into one text, so each kind may turn up in any of the names.
  const names = results.map(({ name }: Reply) => name).join();
  for (const kind of ['Burger', 'Taco', 'Pizza', 'Coffee', 'Bakery']) expect(names).toContain(kind);
  const miles = results.map(({ distanceMiles }: Reply) => distanceMiles);
  expect(miles).toEqual(miles.toSorted((a: number, b: number) => a - b));
});

test('who goes to the first place found gets none that only resembles what was asked for', async () => {
  // The same words find places called "Burger …" further up, where `mode=all` asks for a list.
  // Without that mode, a mere resemblance must not be returned.
  expect((await ask(`/search/suggest?q=burger+king&${around}`)).results).toEqual([]);
});

test('a report may bring any word', async () => {
  // Every plain object inherits a property called `constructor`, so a lookup by type in such an
  // object would find something that was never put there.
  const report = { type: 'constructor', ...here };
  expect(await ask('/road/traffic-controls/report', report, 'POST', { 'X-Device-Id': driver })).toEqual({ ok: true });
});

test('limits are those of the street under the driver; some are estimated, some unknown', async () => {
  const sources = new Set<string>();
  const { result } = await ask('/route', { origin: here, destination: pointAt(here.lat, here.lng, 20, 12_000), context: { mode: 'scenic' } });
  for (const step of result.options.flatMap((option: Reply) => option.steps)) {
    // Takes the middle of the first stretch, away from the crossing where the step begins. Each
    // step needs two points here, even a short one, since its length is checked only afterwards.
    const [[fromLng, fromLat], [toLng, toLat]] = [step.geometry.coordinates[0], step.geometry.coordinates[1]];
    const heading = step.maneuver.bearing_after;
    if (step.distance < 30) continue;
    const reply = await ask(`/road/speed-limit?lat=${(fromLat + toLat) / 2}&lng=${(fromLng + toLng) / 2}&speed=20&heading=${heading}&accuracy=5`);
    expect(reply.road.name).toBe(step.name);
    sources.add(reply.source);
  }
  // Forty positions, 100 m apart and without a heading, add sources that the route alone may not
  // meet.
  for (let metres = 0; metres < 4000; metres += 100) {
    const at = pointAt(here.lat, here.lng, 0, metres);
    sources.add((await ask(`/road/speed-limit?lat=${at.lat}&lng=${at.lng}`)).source);
  }
  // All three have to occur and no other may. The empty one stands for an unknown limit.
  expect([...sources].sort()).toEqual(['', 'osm_maxspeed', 'road_class_estimate']);
});

test('a position that may lie on any road around gets no limit, a place on the route does', async () => {
  const limit = (query: string) => ask(`/road/speed-limit?${around}&${query}`);
  expect(await limit('accuracy=50')).toMatchObject({ ok: true });
  expect(await limit('accuracy=100')).toEqual({ ok: false, error: 'vague_position' });
  // The accuracy that was refused a line above passes with this reason.
  expect(await limit('accuracy=100&reason=speed_change_ahead_v29')).toMatchObject({ ok: true });
});

test('both sources of traffic controls name the same ones', async () => {
  // Overpass is asked for signals within 3000 m, the same radius as in the second request, or the
  // two lists couldn't agree.
  const query = `[out:json];(node["highway"="traffic_signals"](around:3000,${here.lat},${here.lng}););out body;`;
  const { elements } = await ask(`/map/overpass?data=${encodeURIComponent(query)}`);
  const { ok, controls } = await ask(`/road/traffic-controls?${around}&radius=3000`);
  expect(ok).toBe(true);
  const signals = controls.filter(({ type }: Reply) => type === 'traffic_signals').map(({ id }: Reply) => id);
  expect(elements.length).toBeGreaterThan(2);
  // The ids differ only by the prefix `osm_`. Both lists are sorted, as their order doesn't
  // matter.
  expect(elements.map(({ id }: Reply) => `osm_${id}`).sort()).toEqual(signals.sort());

  const asPagesAsk = await ask(`/map/overpass?data=${encodeURIComponent(overpassQuery(here, 3000))}`);
  // The query that pages use may bring more than signals, so it only has to contain them.
  expect(asPagesAsk.elements).toEqual(expect.arrayContaining(elements));
});

test('a post keeps its media; without a device it is refused', async () => {
  const post = { mediaImage: photo, caption: 'Sunset', ...here, destinationEnabled: false, deviceId: driver };
  expect(await ask('/ride-posts', post)).toEqual({ ok: true, postId: expect.any(String) });
  // `JSON.stringify` drops an undefined field, so here `ownerId` alone names the device.
  expect(await ask('/captures', { ...post, deviceId: undefined, ownerId: driver })).toMatchObject({ ok: true });
  expect(await ask('/ride-posts', { ...post, deviceId: '' })).toMatchObject({ ok: false, error: 'device_required' });
});

test('settings are merged field by field and belong to one device', async () => {
  await ask('/profile/settings', { deviceId: driver, navSettings: { allowTolls: true, voiceGuidance: true } });
  await ask('/profile/settings', { deviceId: driver, navSettings: { voiceGuidance: false }, eyeSettings: { personality: 'calm' } }, 'PATCH');
  // `allowTolls` from the first request outlives the second, which sent only `voiceGuidance`. POST
  // and PATCH are both used.
  expect(await ask(`/profile/settings?deviceId=${driver}`)).toEqual({
    ok: true,
    navSettings: { allowTolls: true, voiceGuidance: false },
    eyeSettings: { personality: 'calm' },
  });
  expect(await ask('/profile/settings?deviceId=ktd-abcdefgh-87654321')).toEqual({ ok: true });

  // Nor may they grow for ever.
  const replies = [];
  // Each request brings 60,000 characters. The first fits and the second doesn't, though it is no
  // larger, so what counts is the sum of what is stored. This comes last because it leaves a
  // further field in the settings.
  for (const name of ['one', 'two']) replies.push(await ask('/profile/settings', { deviceId: driver, navSettings: { [name]: 'x'.repeat(60_000) } }));
  expect(replies).toMatchObject([{ ok: true }, { error: 'too_large' }]);
});

test('a profile opens to its device, and by e-mail only with the code that was sent there', async () => {
  // The code is written to the console, so the spy is how the test gets it, and it keeps the
  // output quiet.
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  await ask('/driver-profile', { deviceId: driver, displayName: 'Ada', email: 'Ada@example.com', signedUp: true });
  // Leaves out the name, which must still be there afterwards.
  await ask('/driver-profile', { deviceId: driver, bio: 'Slowly' });
  expect(await ask(`/driver-profile?deviceId=${driver}`)).toMatchObject({ found: true, profile: { displayName: 'Ada', bio: 'Slowly' } });
  expect(await ask('/driver-profile?deviceId=ktd-abcdefgh-00000000')).toEqual({ ok: true, found: false });

  // Asks in small letters for an address that was saved with a capital.
  const byEmail = (code?: string) =>
    ask('/driver-profile/by-email?email=ada%40example.com', undefined, 'GET', code ? { 'X-Email-Code': code } : {});
  expect(await byEmail()).toEqual({ ok: false, error: 'code_required' });
  const [line] = log.mock.calls.at(-1) as [string];
  // The code is the last word of the line.
  const code = /\S+$/.exec(line)![0];
  expect(line).not.toContain('ada');
  // A wrong code must not use up the right one, which is accepted next and then only once.
  expect(await byEmail('AAAAAAAA')).toEqual({ ok: false, error: 'code_wrong' });
  expect(await byEmail(code)).toMatchObject({ ok: true, found: true, profile: { displayName: 'Ada' } });
  expect(await byEmail(code)).toEqual({ ok: false, error: 'code_wrong' });
  log.mockRestore();
});

test('planned faults hit their path only, for as many calls as asked', async () => {
  const { faults } = backend;
  // The 1 is the number of calls: the first is refused, the second answered as usual. The faults
  // below have no number and are replaced by the next one set.
  faults.set('/mapbox-token', { refuse: 'no_luck' }, 1);
  expect(await ask('/mapbox-token')).toEqual({ ok: false, error: 'no_luck' });
  expect(await ask('/mapbox-token')).toMatchObject({ hasToken: false });

  faults.set('/mapbox-token', { garbled: true });
  await expect(ask('/mapbox-token')).rejects.toThrow('JSON');
  expect(await ask('/route/stop', {})).toEqual({ ok: true });

  faults.set('/mapbox-token', { hang: true });
  // No answer within 80 ms counts as hanging. The `catch` also takes the rejection that comes when
  // the connection is closed later, after the race is over.
  const answered = await Promise.race([ask('/mapbox-token').catch(() => 'closed'), new Promise((done) => setTimeout(done, 80, 'waiting'))]);
  expect(answered).toBe('waiting');

  faults.set('/mapbox-token', { slow: 60 });
  const start = performance.now();
  await ask('/mapbox-token');
  // A little less than 60, as timers aren't exact to the millisecond.
  expect(performance.now() - start).toBeGreaterThan(55);

  await ask('/route/start?t=1', { routeId: 'r1' });
  // The path is kept without the common prefix and without the query, which is kept apart.
  expect(faults.received.at(-1)).toMatchObject({ method: 'POST', path: '/route/start', query: { t: '1' }, body: { routeId: 'r1' } });
});

test('what travels to phones is packed', async () => {
  const destination = pointAt(here.lat, here.lng, 200, 60_000);
  const packing = async (path: string, body?: string) => {
    const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json' },
      body,
    });
    await response.arrayBuffer();
    return response.headers.get('Content-Encoding');
  };
  expect(await packing('/route', JSON.stringify({ origin: here, destination }))).toMatch(/gzip|br/);
  expect(await packing('/map/tiles/14/4957/6060.pbf')).toMatch(/gzip|br/);

  const tileFor = async (packing: string) => {
    const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/map/tiles/14/4957/6060.pbf`, { headers: { 'Accept-Encoding': packing } });
    // `fetch` unpacks the body but leaves the header, so the length is that of the unpacked text.
    return [response.headers.get('Content-Encoding'), (await response.text()).length];
  };
  const [, length] = await tileFor('identity');
  // Equal lengths show that nothing is lost in packing. Unpacked tiles carry no such header, hence
  // null.
  expect(await Promise.all(['br', 'gzip', 'identity'].map(tileFor))).toEqual([['br', length], ['gzip', length], [null, length]]);
});

test('every tile of the globe has something to show, and none exist beyond it', async () => {
  const tile = (path: string) => fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/map/tiles/${path}.pbf`);
  // On zoom z both numbers run from 0 to 2^z - 1, so 10/1023/512 lies on the last column. Below,
  // 2/4/0 is just outside, as zoom 2 ends at 3.
  for (const path of ['0/0/0', '2/3/3', '7/0/63', '10/1023/512', '14/4957/6060', '16/19830/24241']) {
    expect((await (await tile(path)).arrayBuffer()).byteLength).toBeGreaterThan(200);
  }
  for (const path of ['2/4/0', '30/0/0', '2/-1/0', 'a/b/c']) expect((await tile(path)).status).toBe(404);
});

test('what is at a position has a name where a place is, and a street and a town everywhere', async () => {
  const [fuel] = (await ask(`/search/nearby?${around}&mode=fuel&radius=8000`)).results;
  // Takes off the house number: "12 Willow Court, Marlport" gives "Willow Court" and "Marlport".
  const [street, town] = fuel.address.replace(/^\d+ /, '').split(', ');
  const found = await ask(`/map/geocoder/reverse?format=jsonv2&lat=${fuel.lat}&lon=${fuel.lng}`);
  expect(found).toMatchObject({ name: fuel.name, address: { amenity: fuel.name, road: street, town } });
  // Failures have no `ok` field here, unlike those of the other endpoints tested above.
  expect(await ask('/map/geocoder/reverse?lat=x')).toEqual({ error: 'Unable to geocode' });
});
