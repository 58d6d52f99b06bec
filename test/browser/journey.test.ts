/*
 * Browser tests of the way from choosing a route to being guided along it, through the search, the
 * route picker and Open Drive. A start page writes the chosen route to the phone's storage under
 * kt_route_state, and the map page takes it over from there, so many checks look at that record,
 * the path and window.KTNav. Much is about the time in between: a Back, a lost connection or a
 * slow reply must not cost the driver the drive that was under way. Replies are held back, delayed
 * or refused to bring about such moments.
 */
import { expect } from 'vitest';
import { distanceBetween } from '../../lib/geo.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { type App, driveAlong, goingStraightAfter, test } from '../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const THERE = { name: 'Harbor Diner', address: '12 Elm Street', lat: 42.378, lng: -71.04, type: 'restaurant' };
const PICKER = '/korvel-tambo-shell/route-picker';
const OPEN_DRIVE = '/korvel-tambo-shell/open-drive';
const PICKED = 'kt_route_picker_state_v1';
const WAY_TO_WORK = { name: 'The way to work', geometry: { type: 'LineString', coordinates: [[-71.0589, 42.3601], [-71.05, 42.36]] } };
/**
 * The drive that is already stored when some tests tap Start. Its destination and its startedAt of
 * 1 tell it apart from a route picked in the test.
 */
const EARLIER = { active: true, startedAt: 1, destination: { name: 'Work' }, selectedRoute: WAY_TO_WORK };

const standHere = (app: App) => app.phone.moveTo(HERE);
const cards = (app: App) => app.page.locator('.kt-route-what strong').allInnerTexts();
const list = (app: App) => app.page.innerText('#kt-live-routes-list');

/**
 * The picker takes its destination from storage, so it is stored before the page opens. The
 * position comes afterwards, and callers that need the routes wait for the cards themselves.
 */
async function openPicker(app: App): Promise<void> {
  await app.store(PICKED, { destination: THERE });
  await app.open(PICKER);
  await standHere(app);
}

/** The map page guides along the route that was handed over. */
async function expectGuidance(app: App): Promise<void> {
  await app.arrive('/kt');
  await standHere(app);
  // The route is read from storage once guidance is active, and its first 30 readings are driven,
  // enough to get past the first step. The check of heard[0] means the first line since the test
  // began, so nothing may be spoken before the start.
  await app.until(() => app.page.evaluate(() => window.KTNav!.active));
  const { selectedRoute } = (await app.stored<RouteRecord>('kt_route_state'))!;
  await app.drive(driveAlong(selectedRoute!.geometry!.coordinates!).slice(0, 30));
  expect(app.heard[0]!.text).toMatch(/^Route started\. /);
  expect(await app.page.innerText('#ktManeuverText')).not.toBe('');
  expect(await app.page.evaluate(() => window.KTNav!.stepIndex)).toBeGreaterThan(0);
}

test('from an empty phone to a guided drive: search, compare, start', async ({ app }) => {
  await app.open('/kt');
  await standHere(app);
  await app.page.tap('#ktSearchBtn');
  await app.arrive('/korvel-tambo-shell/search-v2');
  await standHere(app);
  await app.page.tap('[data-quick=food]');
  await app.until(() => app.page.isVisible('#ktResultsBody .kt-list-item'));
  // The nearest are next door.
  await app.page.tap('#ktResultsBody .kt-list-item >> nth=-1');

  await app.arrive(PICKER);
  await standHere(app);
  await app.until(async () => (await cards(app)).length > 1);
  await app.screenshot('route-picker');
  const [, second] = await cards(app);
  await app.page.tap('.kt-route-card >> nth=1');
  expect(await app.page.innerText('.kt-route-card.selected')).toContain(second);
  await app.page.tap('#kt-start-route-btn');
  await expectGuidance(app);
  const started = app.backend.faults.received.find(({ path }) => path === '/route/start')!;
  const { selectedRoute } = (await app.stored<RouteRecord>('kt_route_state'))!;
  expect(started.body).toMatchObject({ routeId: selectedRoute!.routeId, context: { calmStart: true } });
  expect(selectedRoute!.name).toBe(second);

  // More Backs may come before the first one is answered.
  for (const by of [-2, -3]) {
    await app.page.evaluate((by) => {
      // The listener is in place before history moves, or the event could be missed. Events
      // without held in their state are passed over, so the promise resolves when the page is back
      // on the entry that it holds.
      const isHeldAgain = new Promise<void>((done) => addEventListener('popstate', ({ state }) => state?.held && done()));
      history.go(by);
      return isHeldAgain;
    }, by);
    expect(await app.page.evaluate(() => [location.pathname, window.KTNav!.active])).toEqual(['/kt', true]);
  }

  // The map came into the picker's own window, and gives it back, also after it was loaded again.
  await app.page.reload();
  await app.arrive('/kt');
  await app.page.tap('#ktEndRouteBtn');
  // Ending the drive lets go of the held entry. Until history.state is null, a Back would not yet
  // lead out of the map.
  await app.until(() => app.page.evaluate(() => history.state === null));
  await app.page.evaluate(() => history.back());
  await app.page.waitForURL(`**${PICKER}*`);
  await app.page.waitForSelector('#kt-start-route-btn');
  await app.arrive(PICKER);
  expect(await app.page.locator('#ktMap').count()).toBe(0);
});

test('who goes Back before the map is there stays with the routes, and keeps the drive that was under way', async ({ app }) => {
  await openPicker(app);
  await app.store('kt_route_state', EARLIER);
  await app.until(async () => (await cards(app)).length > 0);
  let isAsked = false;
  // Puts the Back between the tap and the reply: the request is held until history.back has been
  // called in the page, and goes on afterwards.
  await app.page.route('**/route/start', (route) => {
    isAsked = true;
    return app.page.evaluate(() => history.back()).then(() => route.continue());
  });
  await app.page.tap('#kt-start-route-btn');
  await app.until(() => isAsked);
  await app.until(() => app.page.isEnabled('#kt-start-route-btn'));
  expect(new URL(app.page.url()).pathname).toBe(PICKER);
  expect(await app.stored('kt_route_state')).toMatchObject(EARLIER);

  // Another tap starts after all.
  await app.page.unroute('**/route/start');
  await app.page.tap('#kt-start-route-btn');
  await expectGuidance(app);
});

test('the drive that was under way comes back with who goes Back until the map guides, and not once it has', async ({ app }) => {
  await openPicker(app);
  await app.store('kt_route_state', EARLIER);
  await app.until(async () => (await cards(app)).length > 0);
  const start = async () => {
    await app.page.tap('#kt-start-route-btn');
    // The map guides as soon as its time goes on.
    await app.phone.attend(true);
    await app.until(() => app.page.isVisible('#ktMap'));
  };
  const goBack = async () => {
    await app.phone.attend(false);
    const isLoaded = app.page.waitForEvent('load');
    await app.page.evaluate(() => history.back());
    await isLoaded;
    await app.arrive(PICKER);
  };
  await start();
  // The map is on screen but doesn't guide yet, so a Back from here still has to restore the
  // earlier drive.
  expect(await app.page.evaluate(() => Boolean(window.KTNav?.active))).toBe(false);
  await goBack();
  expect(await app.stored('kt_route_state')).toMatchObject(EARLIER);

  await standHere(app);
  await app.until(async () => (await cards(app)).length > 0);
  await start();
  await expectGuidance(app);
  await app.page.tap('#ktEndRouteBtn');
  await app.until(() => app.page.evaluate(() => history.state === null));
  await goBack();
  // Once the map has guided and the drive was ended, neither the new route nor EARLIER returns.
  expect(await app.stored('kt_route_state')).toBeNull();
});

test.for<[path: string, button: string]>([
  [PICKER, '#kt-start-route-btn'],
  [OPEN_DRIVE, '#start-btn'],
])('%s stays where the network dies after the tap, waits for a slow one, and keeps the earlier drive meanwhile', async ([path, button], { app }) => {
  await app.store(PICKED, { destination: THERE });
  await app.store('kt_route_state', EARLIER);
  await app.open(path);
  await standHere(app);
  await app.pass(3);
  const words = await app.page.innerText(button);
  const expectStay = async () => {
    await app.until(() => app.page.isEnabled(button), 1);
    expect([new URL(app.page.url()).pathname, await app.page.innerText(button)]).toEqual([path, words]);
    expect(await app.stored('kt_route_state')).toMatchObject(EARLIER);
  };
  // The connection goes down at the very request for the map, so the start is already under way
  // when it fails.
  await app.page.route('**/kt?*', (route) => app.page.context().setOffline(true).then(() => route.abort()));
  await app.page.tap(button);
  await app.page.getByText('No connection. Tap Start').waitFor();
  await expectStay();

  await app.page.unroute('**/kt?*');
  await app.page.context().setOffline(false);
  // The map's reply takes 15 seconds: after 12 the page has to be waiting still, and a Back then
  // must call the start off. The later tap gets 30, which is more than the delay.
  await app.phone.delayReplies({ '/kt': 15 });
  await app.page.tap(button);
  await app.pass(12);
  expect(await app.page.innerText(button)).toBe('Loading the map…');
  await app.screenshot(`loading-map${path.replaceAll('/', '-')}`);
  await app.page.evaluate(() => history.back());
  await expectStay();

  await app.page.tap(button);
  await app.pass(30);
  await app.phone.delayReplies({});
  await app.arrive('/kt');
  await app.until(() => app.page.evaluate(() => window.KTNav!.active));
  // The voice would have stayed behind.
  expect(app.leftFor).toEqual([]);
});

test('Open Drive finds a way of its own', async ({ app }) => {
  await app.open(OPEN_DRIVE);
  await standHere(app);
  await app.page.tap('[data-value=scenic]');
  await app.page.tap('[data-value="15"]');
  // The text that the phone enlarges here is large on the map, too.
  await app.page.evaluate(() => document.body.style.setProperty('-webkit-text-size-adjust', '150%'));
  await app.page.tap('#start-btn');
  await expectGuidance(app);
  // At 150 percent, 260 pixels of layout fill what 390 would at normal size, so the map page has
  // taken over the enlargement.
  expect(await app.page.evaluate(() => innerWidth)).toBe(260);
  expect(await app.stored('kt_route_state')).toMatchObject({ isOpenDrive: true, destination: { name: 'Scenic Route' } });
});

test('a loop of Open Drive leads back to where it began, also after a missed turn', async ({ app }) => {
  await app.open(OPEN_DRIVE);
  await standHere(app);
  // Into a direction in which a missed turn leads onto the way home.
  await app.page.evaluate(() => {
    // The same window goes on to the map, and this replacement with it. So the path is looked at
    // on each call: before the map the value is fixed, on the map the real random is used.
    const { random } = Math;
    Math.random = () => (location.pathname === '/kt' ? random() : 0.125);
  });
  await app.page.tap('[data-value=loop]');
  await app.page.tap('[data-value="15"]');
  await app.page.tap('#start-btn');
  await app.arrive('/kt');
  await standHere(app);
  const loop = (await app.stored<RouteRecord>('kt_route_state'))!;
  const { geometry, steps, durationSeconds } = loop.selectedRoute!;
  // A loop of 15 minutes may take from just over 10 to just under 20. The one maneuver that
  // matches below is the final arrival, so the loop has no U-turn and no arrival at a point in
  // between.
  expect(Math.abs(durationSeconds! / 60 - 15)).toBeLessThan(5);
  expect(steps!.filter(({ maneuver }) => /arrive|uturn/.test(`${maneuver!.type} ${maneuver!.modifier}`))).toHaveLength(1);

  // Standing at its end is no arrival, and neither is coming back to the page.
  await app.pass(40);
  await app.open('/kt');
  await app.pass(5);
  expect(await app.page.evaluate(() => window.KT2!.routeGet!().active)).toBe(true);

  // Drives straight on past the first maneuver instead of turning, without the last twelve
  // readings of that track. The app has to answer with a new line.
  await app.drive(driveAlong(goingStraightAfter(geometry!.coordinates!, steps![0]!.distance!, 500), { limit: () => 12 }).slice(0, -12));
  const again = (await app.stored<RouteRecord>('kt_route_state'))!;
  const line = again.selectedRoute!.geometry!.coordinates!;
  expect(line).not.toEqual(geometry!.coordinates);
  // The new line must still come within 400 metres of each via point, or it would be a short cut
  // home instead of the loop. Its points are longitude first, while distanceBetween wants latitude
  // first.
  for (const { lat, lng } of loop.via!) {
    expect(Math.min(...line.map((at) => distanceBetween(at[1], at[0], lat, lng)))).toBeLessThan(400);
  }
  // Most of the way the phone tells no position.
  const home = driveAlong(line, { limit: () => 20 });
  await app.drive(home.slice(0, 20));
  await app.pass(130);
  await app.drive(home.slice(-40));
  expect(app.heard.at(-1)!.text).toBe('You have arrived.');
  expect(await app.page.textContent('#ktManeuverText')).toBe('You have arrived at your starting point');
  const [lng, lat] = line.at(-1)!;
  expect(distanceBetween(lat, lng, HERE.lat, HERE.lng)).toBeLessThan(100);
});

test('Open Drive that can not begin says why and lets the driver try again', async ({ app }) => {
  await app.open(OPEN_DRIVE);
  await standHere(app);
  // The 1 limits the refusal to one request, so the second try gets a route and fails at storing
  // it instead. The two failures have different words.
  app.backend.faults.set('/route', { refuse: 'no_route' }, 1);
  await app.page.tap('#start-btn');
  await app.until(() => app.dialogs.texts.length === 1);
  await app.phone.refuseToStore('*');
  await app.until(() => app.page.isEnabled('#start-btn'));
  await app.page.tap('#start-btn');
  await app.until(() => app.dialogs.texts.length === 2);
  expect(app.dialogs.texts).toEqual([
    'Could not generate an Open Drive route right now. Please try again.',
    'Could not save the route. Please try again.',
  ]);
  expect(await app.stored('kt_route_state')).toBeNull();
});

test('only the routes of the latest choice are shown, however late others come', async ({ app }) => {
  await openPicker(app);
  await app.until(async () => (await cards(app)).length > 0);
  // Each request for routes parks its resolver here, so the test decides when and in what order
  // the replies come.
  const answers: Array<() => void> = [];
  await app.page.route('**/api/korvel-tambo/route', async (route) => {
    await new Promise<void>((resolve) => answers.push(resolve));
    await route.continue();
  });
  await app.page.getByText('Scenic', { exact: false }).first().tap();
  await app.until(() => answers.length === 1);
  await app.page.getByText('Fastest', { exact: false }).first().tap();
  await app.until(() => answers.length === 2);
  // The later choice is answered first. When the reply for Scenic follows, the list must stay as
  // it is.
  answers[1]!();
  await app.until(async () => (await cards(app)).length > 0);
  const shown = await list(app);
  answers[0]!();
  await app.pass(2);
  expect(await list(app)).toBe(shown);
  expect(shown).toMatch(/fastest/i);

  // Start, too, means where the driver is by now and what they tapped last.
  await app.phone.moveTo({ lat: HERE.lat + 0.01, lng: HERE.lng });
  await app.page.tap('#kt-start-route-btn');
  // The tap on Start asks a third time because the driver has moved, and the toggle tapped while
  // that request is open brings a fourth. The stored drive has to carry both the new origin and
  // the new preference.
  await app.until(() => answers.length === 3);
  await app.page.tap('.kt-toggle >> nth=0');
  answers[2]!();
  await app.until(() => answers.length === 4);
  answers[3]!();
  await app.arrive('/kt');
  expect(await app.stored('kt_route_state')).toMatchObject({ origin: { lat: HERE.lat + 0.01 }, preferences: { avoidHighways: true } });
});

test.for<[name: string, prepare: (app: App) => unknown, words: RegExp]>([
  ['refuses', ({ backend }) => backend.faults.set('/route', { refuse: 'no_route' }, 1), /No route found/],
  ['fails', ({ backend }) => backend.faults.set('/route', { garbled: true }, 1), /Route request failed/],
  ['has a fault', ({ backend }) => backend.faults.set('/route', { status: 500 }, 1), /Route request failed: the service has a problem/],
  ['never answers', ({ phone }) => phone.delayReplies({ '/route': 60 }), /Route request failed: no answer in time/],
])('a route service that %s gets its own words and a way on', async ([, prepare, words], { app }) => {
  await app.store(PICKED, { destination: THERE });
  await app.open(PICKER);
  // Has to be set before the position comes, because the position brings on the request. A fault
  // with a 1 is used up by it, so the retry succeeds; the delay lasts until it is lifted below.
  await prepare(app);
  await standHere(app);
  await app.until(async () => words.test(await list(app)), 40);
  await app.phone.delayReplies({});
  await app.page.getByText(/tap to retry/i).tap();
  await app.until(async () => (await cards(app)).length > 0);
});

test('a start that the backend never hears of still becomes a drive, one that can not be stored does not', async ({ app }) => {
  await openPicker(app);
  await app.until(async () => (await cards(app)).length > 0);
  // Without a connection the driver would lose the routes for an empty page.
  await app.page.context().setOffline(true);
  await app.page.tap('#kt-start-route-btn');
  await app.page.getByText('No connection. Tap Start Route again').waitFor();
  await app.page.context().setOffline(false);
  await app.until(() => app.page.isEnabled('#kt-start-route-btn'));
  await app.store('kt_route_state', { selectedRoute: { name: 'An old route' } });
  await app.phone.refuseToStore('*');
  await app.page.tap('#kt-start-route-btn');
  await app.until(() => app.dialogs.texts.length === 1);
  expect(app.dialogs.texts).toEqual(['Could not save the route. Please try again.']);
  // The old route was in storage before the failed start. It must be gone, or the map could guide
  // along a way that wasn't chosen.
  expect(await app.stored('kt_route_state')).toBeNull();

  await app.phone.refuseToStore();
  // Nor does anybody wait long for a way that they changed their mind about.
  await app.phone.delayReplies({ '/api/korvel-tambo/route': 60 });
  await app.page.tap('.kt-toggle >> nth=0');
  // Taken from the phone's clock, as startedAt is, which may differ from the clock of the test.
  const tappedAt = await app.phone.now();
  await app.page.tap('#kt-start-route-btn');
  await app.pass(14);
  await app.arrive('/kt');
  const { startedAt, preferences } = (await app.stored<RouteRecord>('kt_route_state'))!;
  expect(preferences).toMatchObject({ avoidHighways: true });
  expect(Number(startedAt) - tappedAt).toBeLessThan(15_000);
});

test('the preview shows the ways while the map below them still loads', async ({ app }) => {
  // Leaves the tiles without an answer, so a drawing that waited for them would never complete.
  await app.page.route('**/map/tiles/**', () => {});
  await openPicker(app);
  await app.until(async () => /draw\(\) completed/.test((await app.page.textContent('#ktDebugOverlay'))!));
});

test('the toll choice outlives the trip, on the phone and at the backend', async ({ app }) => {
  await app.store('kt_device_id', 'ktd-abcdefgh-12345678');
  await openPicker(app);
  await app.until(async () => (await cards(app)).length > 0);
  await app.page.tap('#kt-allow-tolls-toggle');
  const sent = () => app.backend.faults.received.filter(({ path }) => path === '/profile/settings');
  await app.until(() => sent().length > 0);
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ allowTolls: true, avoidTolls: false });
  // Nothing else: the backend may know more than a new phone.
  expect(sent().map(({ body }) => body)).toEqual([{ deviceId: 'ktd-abcdefgh-12345678', navSettings: { allowTolls: true }, unsentFor: { navSettings: { allowTolls: expect.any(Number) } } }]);

  // Back from the settings page, where tolls were forbidden again.
  await app.store('kt_nav_settings_v1', { allowTolls: false });
  // Imitates a page that the browser brings back from memory without a new load, where start-up
  // code doesn't run again. Only allowTolls was stored, so avoidTolls has to be derived from it.
  await app.page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await app.until(async () => (await app.stored<{ avoidTolls?: boolean }>('kt_nav_settings_v1'))!.avoidTolls);
});

test.for<[path: string, button: string]>([
  [PICKER, '#kt-start-route-btn'],
  [OPEN_DRIVE, '#start-btn'],
])('%s can start again when the driver comes back to it', async ([path, button], { app }) => {
  await app.store(PICKED, { destination: THERE });
  await app.open(path);
  await standHere(app);
  await app.pass(3);
  // Nothing to show there: the page stays.
  await app.page.route('**/kt?*', (route) => route.fulfill({ status: 204 }));
  await app.page.tap(button);
  await app.until(() => app.leftFor.length > 0);
  // The page has set out for the map and keeps the button disabled, so that a second tap can't
  // start twice. Coming back has to enable it again.
  expect(await app.page.isEnabled(button)).toBe(false);
  // As the web view does with a page that it kept.
  await app.page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  expect(await app.page.isEnabled(button)).toBe(true);
});
