/*
 * Types, taps and waits on the search page as a driver would, and checks what is listed, in which
 * order and what is handed to the route picker. Some tests use the kit's backend. Those that take
 * `service` replace the place search with answers of their own, whose moment they can choose as
 * well, and find the page's queries in `asked`. Most begin with `openSearch`, which gives the
 * position only after the page is open; tests about a missing position call `app.open` themselves.
 */
import { expect } from 'vitest';
import { type App, test as base } from '../kit/test.ts';

const SEARCH = '/korvel-tambo-shell/search-v2';
const PICKER_KEY = 'kt_route_picker_state_v1';
const here = { lat: 42.3601, lng: -71.0589 };

type Item = Record<string, unknown>;
/**
 * `north` is in degrees, so 0.01 is about 1.1 km from `here`. `more` is spread last and can
 * therefore replace the position, even with null.
 */
const place = (name: string, type: string, north: number, more: Item = {}): Item => ({
  name,
  type,
  address: `${name} Road`,
  lat: here.lat + north,
  lng: here.lng,
  ...more,
});

interface PlaceService {
  asked: URLSearchParams[];
  /** What is answered to a search; a promise answers late. */
  answer: (query: URLSearchParams) => Item[] | Promise<Item[]>;
}

/** A place service whose answers, and their order, are the test's. */
const test = base.extend('service', async ({ app }) => {
  // Only tests that name `service` get this route; for the others the requests go on to the
  // backend.
  const service: PlaceService = { asked: [], answer: () => [] };
  await app.page.route('**/api/korvel-tambo/search/**', async (route) => {
    const query = new URL(route.request().url()).searchParams;
    // A request for all places without a search word is not counted as the driver's. It gets an
    // empty list and stays out of `asked`, so `asked.at(-1)` is the latest search that a test
    // caused.
    const isAskedByDriver = query.get('mode') !== 'all' || query.has('q');
    if (isAskedByDriver) service.asked.push(query);
    const results = isAskedByDriver ? await service.answer(query) : [];
    // The page may be gone by then.
    await route.fulfill({ json: { ok: true, results } }).catch(() => {});
  });
  return service;
});

const standHere = ({ phone }: App) => phone.moveTo(here);

async function openSearch(app: App, address = SEARCH): Promise<void> {
  await app.open(address);
  await standHere(app);
}

const results = (app: App) => app.page.locator('#ktResultsBody .kt-list-name').allTextContents();
const text = (app: App, selector: string) => app.page.locator(selector).first().innerText();

/**
 * `fill` replaces the whole text at once. The short wait lets the page react before the caller
 * looks at the list.
 */
async function type(app: App, query: string): Promise<void> {
  await app.page.fill('#ktSearchInput', query);
  await app.pass(0.3);
}

test('a driver types, picks and comes back to a recent place', async ({ app }) => {
  await openSearch(app);
  await app.pass(3);
  const name = await text(app, '#ktNearbyBody .kt-list-name');
  await type(app, name);
  // Takes the latest request, since the page may have asked for suggestions before.
  const { query } = app.backend.faults.received.findLast(({ path }) => path === '/search/suggest')!;
  expect(query).toMatchObject({ radius: '120000', mode: 'all', lat: String(here.lat), lng: String(here.lng) });
  expect((await results(app))[0]).toBe(name);
  expect(await text(app, '#ktResultsBody .kt-list-dist')).toMatch(/^\d+(\.\d)? mi$/);

  await app.page.tap('#ktResultsBody .kt-list-item');
  await app.arrive('/korvel-tambo-shell/route-picker');
  expect(await app.stored(PICKER_KEY)).toMatchObject({ destination: { name, lat: expect.any(Number), lon: expect.any(Number) } });

  await app.page.getByText('← Back').tap();
  await app.arrive(SEARCH);
  // The way back must restore the text and the list, and the picked place must now be among the
  // recent ones.
  expect(await app.page.inputValue('#ktSearchInput')).toBe(name);
  expect((await results(app))[0]).toBe(name);
  expect(await text(app, '#ktRecentBody .kt-list-name')).toBe(name);
  await app.page.tap('#ktRecentClear');
  expect(await text(app, '#ktRecentBody')).toBe('No recent searches yet.');
});

test('a category shows what is known at once, chosen brands and the typed word first, and in that order again', async ({ app, service }) => {
  service.answer = (query) => (query.get('mode') === 'fuel' ? [place('Corner Gas', 'fuel', 0.01), place('Gulf', 'fuel', 0.02)] : []);
  await openSearch(app);
  await app.page.tap('[data-quick=fuel]');
  await app.pass(0.5);
  // Nothing has been chosen yet, so the nearer place comes first. Picking the second one, Gulf, is
  // what changes the order on the next visit.
  expect(await results(app)).toEqual(['Corner Gas', 'Gulf']);
  await app.page.tap('#ktResultsBody .kt-list-item >> nth=1');
  await app.arrive('/korvel-tambo-shell/route-picker');

  let answer!: (items: Item[]) => void;
  // This answer is held back until the test calls `answer`, so the list can be checked while the
  // search is still running.
  const late = new Promise<Item[]>((resolve) => (answer = resolve));
  service.answer = () => late;
  await openSearch(app);
  await app.page.tap('[data-quick=fuel]');
  await app.pass(0.5);
  expect(await results(app)).toEqual(['Gulf', 'Corner Gas']);
  answer([place('Next Door Fuel', 'fuel', 0.001)]);
  await app.until(async () => (await results(app)).length === 3);
  // Gulf leads although it is the farthest at 0.02, because it was chosen before. The other two
  // follow by distance, 0.001 before 0.01.
  expect(await results(app)).toEqual(['Gulf', 'Next Door Fuel', 'Corner Gas']);
  expect(await text(app, '#ktResultsBody')).toContain('Preferred: gulf · chosen 1x');

  for (const filter of ['all', 'all', 'places', 'business']) {
    // The pizza place is ten times nearer, but the coffee matches the typed word and must lead.
    // With the filter `all` the pizza is left out altogether.
    service.answer = () => [place(`Pizza, ${filter}`, 'restaurant', 0.001), place(`Coffee, ${filter}`, 'cafe', 0.01)];
    await app.page.tap(`.kt-filter[data-mode=${filter}]`);
    await type(app, 'coffee');
    await app.until(async () => (await results(app)).includes(`Coffee, ${filter}`));
    expect(await results(app)).toEqual([`Coffee, ${filter}`, ...(filter === 'all' ? [] : [`Pizza, ${filter}`])]);
  }

  // Only a search through all places finds anything, so the page must widen its search by itself
  // when the category gives nothing.
  service.answer = (query) => (query.get('mode') === 'all' ? [place('The Only One', 'supermarket', 0.4)] : []);
  await app.page.tap('.kt-filter[data-mode=all]');
  await type(app, 'supermarket');
  await app.until(async () => (await results(app)).includes('The Only One'));
});

test('a category that has nothing nearby shows what is farther away', async ({ app, service }) => {
  // 0.9 degrees is about 100 km away. The category itself stays empty, so this place can only come
  // from the wider search.
  service.answer = (query) => (query.get('mode') === 'all' ? [place('Far Clinic', 'hospital', 0.9)] : []);
  await openSearch(app);
  await type(app, 'hospitals');
  await app.until(async () => (await results(app)).includes('Far Clinic'));
});

test('the chosen filter is still chosen after a look at the routes, and no place is listed twice nearby', async ({ app }) => {
  await openSearch(app);
  await app.pass(12);
  const nearby = await app.page.locator('#ktNearbyCategorySnapshotV102 .kt-list-item, #ktNearbyBody .kt-list-item').allInnerTexts();
  // A list with hardly anything in it would pass the check for duplicates below without meaning
  // much.
  expect(nearby.length).toBeGreaterThan(8);
  expect(new Set(nearby).size).toBe(nearby.length);

  await app.page.tap('.kt-filter[data-mode=business]');
  await type(app, 'bank');
  await app.until(async () => (await results(app)).length > 0);
  await app.page.tap('#ktResultsBody .kt-list-item');
  await app.arrive('/korvel-tambo-shell/route-picker');
  await app.page.getByText('← Back').tap();
  await app.arrive(SEARCH);
  expect(await app.page.locator('.kt-filter.active').getAttribute('data-mode')).toBe('business');
});

// Thirty places make the list long enough to be scrolled down before the phone moves. The next
// search must then ask from the new position and show its first entry near the top of the screen
// again.
test('who types on a page that has been open for long sees the best places around them now', async ({ app, service }) => {
  service.answer = () => Array.from({ length: 30 }, (_, i) => place(`Harbor ${i}`, 'cafe', 0.01));
  await openSearch(app);
  await type(app, 'harbor');
  await app.page.locator('#ktResultsBody .kt-list-item').last().scrollIntoViewIfNeeded();
  await app.phone.moveTo({ lat: 43, lng: here.lng });
  await app.pass(31);
  await type(app, 'harbor mall');
  expect(service.asked.at(-1)!.get('lat')).toBe('43');
  const { y } = (await app.page.locator('#ktResultsBody .kt-list-item').first().boundingBox())!;
  expect(y).toBeGreaterThan(60);
  expect(y).toBeLessThan(200);

  // Or who takes the phone out of a pocket there.
  const lookAway = (isAway: boolean) =>
    app.page.evaluate((isAway) => {
      Object.defineProperty(document, 'hidden', { value: isAway, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }, isAway);
  await lookAway(true);
  await app.phone.moveTo({ lat: 44, lng: here.lng });
  await lookAway(false);
  // Nothing is typed this time: being looked at again is enough for the page to repeat the search
  // from latitude 44.
  await app.until(() => service.asked.at(-1)!.get('lat') === '44');
});

test('only the newest search writes the list, and never under a finger', async ({ app, service }) => {
  // Keeps the means to answer each query under its text, so that the test decides in which order
  // the answers arrive.
  const answers = new Map<string, (items: Item[]) => void>();
  service.answer = (query) => new Promise((resolve) => answers.set(query.get('q')!, resolve));
  const typeAndAsk = async (query: string) => {
    await type(app, query);
    // The request must have arrived first, or there would be nothing under this text to answer.
    await app.until(() => answers.has(query));
  };
  await openSearch(app);
  await typeAndAsk('harbor');
  await typeAndAsk('harbor mall');
  answers.get('harbor mall')!([place('Harbor Mall', 'mall', 0.01)]);
  await app.until(async () => (await results(app)).length > 0);
  // The older search is answered last. Its place must not replace what the newer one has listed.
  answers.get('harbor')!([place('Late Harbor', 'cafe', 0.01)]);
  await app.pass(1);
  expect(await results(app)).toEqual(['Harbor Mall']);

  await typeAndAsk('harbor mal');
  // As long as a finger is down, the answer waits, or an entry could change just as it is tapped.
  // The list stays empty until `touchend`.
  await app.page.dispatchEvent('#ktResultsBody', 'touchstart');
  answers.get('harbor mal')!([place('Another Mall', 'mall', 0.01)]);
  await app.pass(1);
  expect(await results(app)).toEqual([]);
  await app.page.dispatchEvent('#ktResultsBody', 'touchend');
  await app.pass(1);
  expect(await results(app)).toEqual(['Another Mall']);
});

test('a full phone leads to the place all the same, and one that keeps nothing says so', async ({ app, service }) => {
  service.answer = () => [place('Harbor Cafe', 'cafe', 0.01)];
  // An earlier destination is in the storage. If the new one can't be kept, going on in silence
  // could lead the driver to this old place.
  await app.store(PICKER_KEY, { destination: { name: 'Old Place', ...here } });
  await openSearch(app, `${SEARCH}?q=harbor`);
  await app.phone.refuseToStore('*');
  await app.pass(1);
  await app.page.tap('#ktResultsBody .kt-list-item');
  expect(await text(app, '#ktToast')).toContain('out of storage');
  await app.phone.refuseToStore();
  await app.page.evaluate(() => {
    // Both storages share this prototype. Only the local one is made to fail, the session storage
    // still works, and the chosen place must reach the picker. A plain `function` is needed
    // because `this` tells which storage was called.
    const { setItem } = Storage.prototype;
    Storage.prototype.setItem = function (key, value) {
      if (this === localStorage) throw new DOMException('full', 'QuotaExceededError');
      setItem.call(this, key, value);
    };
  });
  await app.page.tap('#ktResultsBody .kt-list-item');
  await app.arrive('/korvel-tambo-shell/route-picker');
  await app.until(async () => (await text(app, '#kt-route-dest-name')) === 'Harbor Cafe');
});

test('a place is driven to by any of its positions, and not at all without one', async ({ app, service }) => {
  const nowhere = { lat: null, lng: null };
  // The first place has no position at all. The second has one only in `center`, with longitude
  // first, and must arrive at the picker as the right latitude and longitude.
  service.answer = () => [place('Nowhere', 'cafe', 0, nowhere), place('Center', 'cafe', 0, { ...nowhere, center: [here.lng, here.lat] })];
  await openSearch(app, `${SEARCH}?q=harbor`);
  await app.pass(1);
  await app.page.tap('#ktResultsBody .kt-list-item >> nth=0');
  await app.pass(1);
  expect(await text(app, '#ktToast')).toContain('exactly where this place is');
  await app.page.tap('#ktResultsBody .kt-list-item >> nth=1');
  await app.arrive('/korvel-tambo-shell/route-picker');
  expect(await app.stored(PICKER_KEY)).toMatchObject({ destination: { name: 'Center', ...here } });
});

test('what waited for the position comes once there is one, but no cleared place comes back', async ({ app }) => {
  await app.store('kt_recent_searches_v2', [place('Harbor Cafe', 'cafe', 0.01)]);
  // Opened without a position, so that the search has to wait. The recent places need none and are
  // shown at once.
  await app.open(SEARCH);
  expect(await text(app, '#ktRecentBody .kt-list-name')).toBe('Harbor Cafe');
  await app.page.tap('#ktRecentClear');
  await type(app, 'coffee');
  await app.until(async () => (await text(app, '#ktResultsBody')).includes('Waiting for GPS'));
  await standHere(app);
  await app.until(async () => (await results(app)).length > 0 && (await app.page.isVisible('#ktNearbyBody .kt-list-item')));
  // Gives whatever was waiting for the position time to finish, since a late redraw could bring
  // the cleared place back.
  await app.pass(5);
  expect(await text(app, '#ktRecentBody')).toBe('No recent searches yet.');
  expect(await app.stored('kt_recent_searches_v2')).toEqual([]);
});

test.for<[name: string, prepare: (app: App) => unknown, words: string, wayOn: string]>([
  ['nothing found', () => {}, 'No matching global result found.', 'try fewer words'],
  ['no position', ({ phone }) => phone.refuse('position'), 'Waiting for GPS so I can search near you.', 'Open Map'],
  ['no network', ({ page }) => page.route('**/search/suggest*', (route) => route.abort()), 'No connection', 'Try again'],
  ['a failing service', ({ backend }) => backend.faults.set('/search/suggest', { status: 502 }), 'has a problem', 'Try again'],
  [
    'an error in place of places',
    ({ page }) => page.route('**/search/suggest*', (route) => route.fulfill({ json: {} })),
    'has a problem',
    'Try again',
  ],
  ['a slow network', ({ phone }) => phone.delayReplies({ '/suggest': 60 }), 'too slow', 'Try again'],
])('%s has its own words and a way on', async ([, prepare, words, wayOn], { app }) => {
  await app.open(SEARCH);
  // The trouble starts only after the page has loaded, so it strikes the search and not the page
  // itself.
  await prepare(app);
  await standHere(app);
  await type(app, 'xyzzy');
  // Far less than the delay of 60 in the slow case, so there the page must give up by itself and
  // not wait for the reply.
  await app.pass(12);
  const said = await text(app, '#ktResultsBody');
  expect(said).toContain(words);
  expect(said).toContain(wayOn);
  // Nobody knows that who couldn't look.
  if (wayOn === 'Try again') expect(said).not.toContain('found');
});
