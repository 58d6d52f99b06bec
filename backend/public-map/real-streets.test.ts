/*
 * Puts questions to a whole backend whose public map services are played by a small invented town,
 * and checks both the answers and how many questions reach those services. Each test gets a fresh
 * town and backend, so `town.asked` counts from nothing and no answer is kept from the test
 * before. Through `town.faults` and `town.delayMs` a test makes the services fail or dawdle while
 * it runs.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type LatLng, pointAt } from '../../lib/geo.ts';
import { ownTime, threadName } from '../../test/kit/own-time.ts';
import { type SmallTown, smallTown, startSmallTown } from '../../test/kit/small-town.ts';
import { type Answer, startTestBackend } from '../test-backend.ts';

const { home, townHall, farm } = smallTown;
const here = `lat=${home.lat}&lng=${home.lng}`;
const onMillLane = pointAt(home.lat, home.lng, 0, 300);
const onStationRoad = pointAt(townHall.lat, townHall.lng, 225, 565);
const onUpperStreet = pointAt(townHall.lat, townHall.lng, 0, 150);
const onLangeGasse = pointAt(farm.lat, farm.lng, 270, 500);

let town: SmallTown;
let backend: Awaited<ReturnType<typeof startTestBackend>>;
// The town has to be up first, since the backend is started with its services.
beforeEach(async () => {
  town = await startSmallTown();
  backend = await startTestBackend({ publicServices: town.services, company: true });
});
afterEach(async () => {
  // Comes before the closing, so that neither that nor the next test runs on a clock that stands
  // still.
  vi.useRealTimers();
  await backend.close();
  await town.close();
});

/**
 * A refused question has no result and comes out as an empty list, so `not.toEqual([])` in the
 * tests below means that a route was found.
 */
const route = async (context = {}, destination = farm): Promise<Answer[]> => (await backend.ask('/route', { origin: home, destination, context })).result?.options ?? [];
const limitAt = ({ lat, lng }: { lat: number; lng: number }, heading = 0) => backend.ask(`/road/speed-limit?lat=${lat}&lng=${lng}&heading=${heading}`);

test('limits are those of the signs, in miles; a guess says that it is one', async () => {
  // In whole miles per hour, 30 km/h becomes 19 and 50 km/h becomes 31.
  expect(await limitAt(onMillLane)).toMatchObject({ speed_limit: 19, source: 'osm_maxspeed', road: { name: 'Mill Lane', highway: 'residential' } });
  expect(await limitAt(onStationRoad, 90)).toMatchObject({ speed_limit: 31, road: { name: 'Station Road', ref: 'R 7' } });
  expect(await limitAt(onUpperStreet)).toMatchObject({ speed_limit: 20, source: 'osm_maxspeed' });
  const { lat, lng } = pointAt(farm.lat, farm.lng, 296, 250);
  expect(await limitAt({ lat, lng }, 116)).toMatchObject({ speed_limit: null, road: { name: 'M 1', highway: 'motorway' } });
  // The estimate is marked twice, by its source and by the flag, and the road itself carries no
  // limit, so that a guess can't pass for a sign.
  expect(await limitAt(onLangeGasse, 90)).toMatchObject({ source: 'road_class_estimate', isPostedSpeedLimit: false, road: { speedLimitMph: null } });
  expect((await backend.ask(`/road/traffic-controls?lat=${onStationRoad.lat}&lng=${onStationRoad.lng}`)).controls.map(({ type }: Answer) => type)).toEqual([
    'railroad_crossing',
    'traffic_signals',
  ]);
});

test('ways are what their names say, also where the server leaves out no highways', async () => {
  const [fastest, scenic] = await route();
  expect(fastest).toMatchObject({ name: 'Via R 7', tags: ['highway'], provider: 'osrm' });
  expect(scenic).toMatchObject({ name: expect.not.stringContaining('R 7'), tags: [] });
  expect(fastest!.steps.map(({ maneuver, name }: Answer) => `${maneuver.type} ${name}`).slice(0, 3)).toEqual(['depart Mill Lane', 'turn Station Road', 'turn Upper Street']);
  const wish = { preferences: { avoidHighways: true } };
  expect((await route(wish))[0]).toMatchObject({ routeType: 'fastest', tags: [] });

  const strict = await startSmallTown({ takesExclude: false });
  const other = await startTestBackend({ publicServices: strict.services });
  // Here the server doesn't take the wish to exclude highways. The first route brings the count to
  // two questions, the second adds just one: what the first has shown about the server is not
  // tried again.
  for (const questions of [2, 3]) {
    const { result } = await other.ask('/route', { origin: home, destination: farm, context: wish });
    expect(result.options[0]).toMatchObject({ tags: [], name: expect.not.stringContaining('highway') });
    expect(strict.asked).toHaveLength(questions);
  }
  await other.close();
  await strict.close();
});

test('who drives begins in their direction; who stands, on the road beside them, though phones then report north', async () => {
  // Reads the bearing from the latest question to the services; undefined means that none was
  // sent.
  const bearings = () => /bearings=\d+/.exec(town.asked.at(-1)!)?.[0];
  await route({ heading: 90 });
  expect(bearings()).toBe('bearings=90');
  await route({ heading: 0 });
  expect(bearings()).toBeUndefined();
});

test('the legs of a way by several places cost one question, unless one leads along roads that nobody wants', async () => {
  const leg = async (origin: LatLng, destination: LatLng, onward?: LatLng[], preferences = {}) =>
    (await backend.ask('/route', { origin, destination, context: { onward, preferences } })).result.options[0];
  const telling = ({ name, distanceMeters, geometry }: Answer) => ({ name, distanceMeters, geometry });
  const places = [home, townHall, farm, home] as const;
  const legsOf = async (preferences = {}) => {
    const legs: Answer[] = [];
    // The places after the leg's end go along as `onward`: the first leg, home to town hall, names
    // farm and home; the second names home; the last names none.
    for (const [i, to] of places.slice(1).entries()) legs.push(telling(await leg(places[i]!, to, places.slice(i + 2), preferences)));
    return legs;
  };
  const legs = await legsOf();
  // Three legs, one question: the answer to the first already covers the other two.
  expect(town.asked).toHaveLength(1);
  expect(legs).toEqual([telling(await leg(home, townHall)), telling(await leg(townHall, farm)), telling(await leg(farm, home))]);

  // Both are replaced in the shared variables, so the old ones are closed here and `afterEach`
  // closes the new ones.
  await town.close();
  town = await startSmallTown({ takesExclude: false });
  await backend.close();
  backend = await startTestBackend({ publicServices: town.services });
  expect((await legsOf({ avoidHighways: true })).map(({ name }) => name)).toEqual(Array(3).fill(expect.not.stringContaining('highway')));
});

test('an answer that is too long costs nobody else their route, and gives this leg all the same', async () => {
  town.faults['by places'] = 'flood';
  const { result } = await backend.ask('/route', { origin: home, destination: townHall, context: { onward: [farm, home] } });
  expect(result.options[0].steps.length).toBeGreaterThan(1);
  expect(await route()).not.toEqual([]);
});

test('a question that the map service does not take costs nobody else their answer', async () => {
  town.faults['overpass'] = 400;
  expect(await limitAt({ lat: 90, lng: 0 })).toMatchObject({ ok: false });
  // No time passes before the next question: a 400 concerns only the question that got it, so the
  // service is asked again at once, unlike after the 429 further down.
  delete town.faults['overpass'];
  expect(await limitAt(onMillLane)).toMatchObject({ speed_limit: 19 });
});

test.each([true, false])('what a drive needs is fetched at its start, whether a notice of that names the way: %s', async (isNamed) => {
  await limitAt(home);
  const [{ routeId, geometry }] = (await route()) as [Answer];
  await backend.ask('/route/start', isNamed ? { routeId } : { destination: farm });
  await limitAt(onMillLane);
  // One question for the surroundings of home and one for the way ahead. Waiting for the second
  // matters, because the service falls silent next.
  await expect.poll(() => town.asked.filter((question) => question.startsWith('overpass')).length).toBe(2);
  town.faults['overpass'] = 'silence';
  for (const [lng, lat] of geometry.coordinates) expect(await limitAt({ lat, lng })).toMatchObject({ ok: true, road: expect.anything() });
  // The two map questions and the one for the route: every point of the way was answered from what
  // had been fetched.
  expect(town.asked).toHaveLength(3);
});

test('whoever asks for all the world keeps no driver waiting', async () => {
  const greedy = backend.phone('ktd-who-asks-for-the-world');
  town.delayMs = 50;
  // Thirty points, each a degree of latitude or some 111 km from the next, so that one fetched
  // area can't answer for another.
  const far = Array.from({ length: 30 }, (_, i) => greedy.ask(`/road/speed-limit?lat=${-40 + i}&lng=10`));
  const answered: string[] = [];
  far.forEach((answer) => void answer.then(() => answered.push('greedy')));
  await expect.poll(() => answered.length).toBeGreaterThan(1);
  await backend.phone('ktd-who-drives-at-home').ask(`/road/speed-limit?${here}`);
  // Had the driver at home waited behind all the others, 30 answers would have come before theirs.
  expect(answered.length).toBeLessThan(10);
  await Promise.all(far);
});

test('words for a kind of place find that, names find names, and talk stays here', async () => {
  const find = async (words: string) => (await backend.ask(`/search/suggest?q=${words}&${here}`)).results.map(({ name, address }: Answer) => `${name}, ${address}`);
  for (const words of ['gas', 'cheapest gas near me']) expect(await find(words)).toEqual(['Tolle Tanke, 9 Upper Street']);
  expect(await find('gasse')).toEqual(['Lange Gasse, Smalltown']);
  expect((await backend.ask(`/search/nearby?mode=fuel&${here}`)).results).toMatchObject([{ kind: 'fuel', hours: '24/7' }]);

  // Every plain object inherits something called "constructor", so a careless lookup by this word
  // would find a thing that is no kind of place.
  expect(await backend.ask(`/search/nearby?mode=constructor&${here}`)).toMatchObject({ ok: true });

  const talk = async (text: string) => (await backend.ask('/korvel-eye/copilot', { text, context: home })).reply;
  const names = () => town.asked.filter((question) => question.startsWith('photon'));
  const before = names();
  for (const text of ['call my wife', 'where is my brother', 'how far is my wife', 'tell anna i am late', 'anna is at the lake']) await talk(text);
  // None of these sentences may reach the name search, as they speak of people and not of places.
  expect(names()).toEqual(before);
  expect(await talk('where is the town hall')).toContain('Town Hall');
});

test('nobody hears that there is no place of a kind while it is still being looked for, or while nobody can tell', async () => {
  const find = (at = here) => backend.ask(`/search/nearby?mode=fuel&${at}`);
  // Slow enough that the second question comes while the first is still under way; both have to
  // get the station.
  town.delayMs = 300;
  const [first, second] = [find(), find()];
  for (const { results } of [await first, await second]) expect(results).toMatchObject([{ name: 'Tolle Tanke' }]);
  town.faults['overpass'] = 503;
  const southwards = (metres: number) => {
    const { lat, lng } = pointAt(home.lat, home.lng, 180, metres);
    return find(`lat=${lat}&lng=${lng}`);
  };
  // After 3 km enough of the surroundings is kept to answer without the service. After 7.5 km it
  // is not, and the answer has to be a failure, not an empty list.
  expect(await southwards(3000)).toMatchObject({ results: [{ name: 'Tolle Tanke' }] });
  expect(await southwards(7500)).toMatchObject({ ok: false });
});

test('what is missing nearby is looked for farther away, with few questions', async () => {
  const { lat, lng } = pointAt(home.lat, home.lng, 180, 60_000);
  const find = async (words: string) => (await backend.ask(`/search/suggest?q=${words}&lat=${lat}&lng=${lng}`)).results;
  // Home is 60 km or 37.3 miles away, and the station lies a little beyond it.
  expect(await find('gas station')).toMatchObject([{ name: 'Tolle Tanke', distanceMiles: expect.closeTo(38, 0) }]);
  expect(await find('gas')).toHaveLength(1);
  // One question for the surroundings, then one for each of the two farther steps: 40 km finds
  // nothing, 120 km finds the station. Asking again adds none.
  expect(town.asked).toHaveLength(3);
  expect(await find('hospital')).toEqual([]);
  // The hospital costs just the two farther steps, since its surroundings are already kept.
  expect(town.asked).toHaveLength(5);
});

test('who waits for a slow service hears in time that nobody knows yet, and what there is when they ask again', async () => {
  // `setImmediate` stays real, so that the connections between backend and town still move while
  // the clock is set by hand.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  town.delayMs = 4000;
  const { lat, lng } = pointAt(home.lat, home.lng, 180, 60_000);
  async function find(): Promise<{ answer: Answer; seconds: number }> {
    const begun = Date.now();
    let isWaiting = true;
    const asked = backend.ask(`/search/suggest?q=gas&lat=${lat}&lng=${lng}`).finally(() => (isWaiting = false));
    const waits = () => isWaiting;
    while (waits()) {
      await vi.advanceTimersByTimeAsync(100);
      // Lets real input and output catch up after each tenth of a second; otherwise the clock
      // would run ahead of answers that have already been sent.
      for (let i = 0; i < 10; i++) await new Promise(setImmediate);
    }
    return { answer: await asked, seconds: (Date.now() - begun) / 1000 };
  }
  const first = await find();
  expect(first.answer.ok).toBe(false);
  expect(first.seconds).toBeLessThan(10);
  expect((await find()).answer.results).toMatchObject([{ name: 'Tolle Tanke' }]);
  // Three questions of 4 seconds, one after the other, take 12, longer than the 9 that a search
  // may last. They go on after the first asker has been told so, and the second gets their answers
  // without a new question.
  expect(town.asked).toHaveLength(3);
});

test('while a service is gone, what is known goes on; the rest fails soon, and works again later', async () => {
  await limitAt(onMillLane);
  const [known] = await route();
  expect(known).toBeDefined();
  town.faults['all'] = 429;
  expect(await limitAt(onMillLane)).toMatchObject({ speed_limit: 19 });
  const unknown = pointAt(farm.lat, farm.lng, 90, 30_000);
  const clock = ownTime([threadName()]);
  const begun = clock();
  expect(await limitAt(unknown)).toMatchObject({ ok: false });
  expect(await backend.ask('/route', { origin: home, destination: farm })).toMatchObject({ ok: false });
  expect(clock() - begun).toBeLessThan(3000);
  const asked = town.asked.length;
  for (let i = 0; i < 20; i++) await limitAt(unknown);
  // After the failures the service is left alone for a while: twenty more askers are refused
  // without a question going out.
  expect(town.asked).toHaveLength(asked);

  delete town.faults['all'];
  // Moves only the date, by ten seconds, so that the pause is over without anybody waiting for it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10_000 });
  // A null road with `ok` says that there is none here, which differs from the failure above, when
  // nobody could tell.
  expect(await limitAt(unknown)).toMatchObject({ ok: true, road: null });
  expect(await route()).not.toEqual([]);
});

test('nothing is invented: no drivers, no road works; the map says whose it is, and is dark by night', async () => {
  expect((await backend.ask('/ride-posts-feed')).posts).toEqual([]);
  expect((await backend.ask(`/road/massdot-nearby?${here}&radius=5000`)).results).toEqual([]);
  const [day, night] = [await backend.ask('/map/day.json'), await backend.ask('/map/night.json')];
  expect(day.sources.land).toMatchObject({ attribution: '© OpenStreetMap contributors', tiles: [town.services.map.replace('style.json', 'tiles/{z}/{x}/{y}.pbf')] });
  expect(night.metadata['kt:dark']).toBe(true);
  // Lets through a lightness of 0 to 19 percent, so a bright background fails.
  expect(night.layers[0].paint['background-color']).toMatch(/^hsla\(\d+,\d+%,1?\d%,1\)$/);
});
