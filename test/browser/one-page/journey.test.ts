/*
 * Takes whole drives through the page, from search or a stored route to arrival, and compares the
 * page's route state, the spoken lines, the HUD and the stored record. Most tests place the phone,
 * open the page, choose a destination with `goTo` and then drive along the line the page itself
 * reports, or straight on where that line turns. Opening the page again stands for a phone that
 * has ended it: what was stored under `kt_route_state` decides whether the drive goes on. Delayed
 * replies and a lost connection test what happens when a route comes late or not at all.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { expect } from 'vitest';
import { distanceBetween, type LngLat } from '../../../lib/geo.ts';
import type { RouteRecord } from '../../../lib/route/route-record.ts';
import { type App, driveAlong, during, goingStraightAfter, test } from '../../kit/test.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };

/**
 * Copies the route state out of the page at this moment, so two calls can be compared before and
 * after an event. Without a route the line is an empty array.
 */
const route = ({ page }: App) =>
  page.evaluate(() => {
    const { active, destination, routeGeometry, routeSteps, currentStepIndex, remainingDistance, remainingMinutes } = window.KT2!.routeGet!();
    return { active, destination, line: routeGeometry?.coordinates ?? [], steps: routeSteps.length, currentStepIndex, remainingDistance, remainingMinutes };
  });
/**
 * `from` is a count of lines heard earlier; passing `app.heard.length` from before an action
 * leaves just the lines that followed it.
 */
const lines = ({ heard }: App, from = 0) => heard.slice(from).map(({ text }) => text);

/**
 * Searches, takes the result at the given index, counted from zero, and starts the first route
 * offered. The bottom bar has to be visible, so the page must be open and no drive's picker in the
 * way.
 */
async function goTo(app: App, query: string, result: number): Promise<void> {
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.page.fill('[data-search-input]', query);
  await app.until(() => app.page.isVisible('.kt-has-results .kt-search-result'));
  await app.page.tap(`.kt-search-result >> nth=${result}`);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('.kt-rp-start-btn >> nth=0');
  await app.pass(1);
}

test('a touch on the notice that asks for one leaves the drive alone, though End lies below', async ({ app }) => {
  await app.phone.moveTo(HOME);
  // Runs before the page's own scripts. With `speak` doing nothing no speech ever starts, and that
  // brings up the notice asking for a touch.
  await app.page.addInitScript(() => void (window.speechSynthesis.speak = () => {}));
  const there = { name: 'Work', lat: 42.3488, lng: -71.0852 };
  const [selectedRoute] = await app.routes(HOME, there);
  await app.store('kt_route_state', { active: true, destination: there, selectedRoute, startedAt: Date.now() });
  await app.open('/kt2');
  const notice = app.page.getByText('Tap the screen to hear directions.');
  await app.until(() => notice.isVisible());
  await app.pass(1);
  const { x, y, width, height } = (await notice.boundingBox())!;
  // Far to the right on the notice, at the spot under which End lies; a touch that went through
  // would end the drive.
  await app.page.touchscreen.tap(x + width * 0.8, y + height / 2);
  await app.pass(1);
  expect((await route(app)).active).toBe(true);
});

test('a drive that the route picker has just begun is heard from its first line on, one that goes on is not greeted again', async ({ app }) => {
  await app.phone.moveTo(HOME);
  const there = { name: 'Work', lat: 42.3488, lng: -71.0852 };
  const [selectedRoute] = await app.routes(HOME, there);
  // The two calls differ only in the age of the drive, so that alone must decide whether the
  // greeting is spoken.
  const openBegunAt = async (startedAt: number) => {
    await app.store('kt_route_state', { active: true, destination: there, selectedRoute, startedAt });
    await app.open('/kt2?nav=1');
    await app.pass(5);
    return lines(app);
  };
  // Begun a minute ago by the phone's clock, so the drive counts as one that goes on, and nothing
  // is said within five seconds.
  expect(await openBegunAt((await app.phone.now()) - 60_000)).toEqual([]);
  expect(await openBegunAt(await app.phone.now())).toEqual([expect.stringMatching(/^Navigation started\. /)]);
});

test('from nothing stored to the door, by a missed turn, and on to the next place', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'harbor', 2);
  const begun = await route(app);
  expect(begun).toMatchObject({ active: true, currentStepIndex: 0 });
  expect(await app.page.getAttribute('.kt-screen.active', 'data-screen')).toBe('map');
  expect(await app.stored<RouteRecord>('kt_route_state')).toMatchObject({ active: true, destination: { name: begun.destination!.name } });

  // Straight on where the first turn is.
  const turn = await app.page.evaluate(() => window.KT2!.routeGet!().routeSteps[0]!.distance!);
  const { read } = await app.drive(driveAlong(goingStraightAfter(begun.line as LngLat[], turn, 500), { limit: () => 12 }), {
    watch: { card: '[data-hud="maneuver-primary"]' },
    // Drives on until the first point of the line changes, which means a new route has come. The
    // points are compared as text because each `evaluate` returns new arrays, which would never be
    // identical.
    each: async () => String((await route(app)).line[0]) === String(begun.line[0]),
  });
  expect(read.card.at(-1)!.text).toMatch(/^(Turn|Bear) /);
  const after = await route(app);
  expect(after.line).not.toEqual(begun.line);
  // The state alone could be right while the map still draws the old line, so the map's own source
  // is read as well.
  const drawn = await app.page.evaluate(() => window.KT_V2_MAP!.getSource<GeoJSONSource>('kt-active-route')!.getData());
  expect(drawn).toMatchObject({ geometry: { coordinates: after.line } });
  expect(lines(app).filter((text) => text === 'Route updated.').length).toBeGreaterThan(0);

  const weakInParts = during(driveAlong(after.line as LngLat[], { limit: () => 13 }), [10, 40], { accuracy: 60 });
  const onward = await app.drive(weakInParts, { watch: { toward: '[data-hud="maneuver-secondary"]' } });
  expect(onward.read.toward.map(({ text }) => text)).toContain('Weak GPS');
  // The card itself names the place in the end.
  expect(onward.read.toward.at(-1)!.text).toBe('');
  const { name } = begun.destination!;
  expect(lines(app).at(-1)).toBe(`You have arrived at ${name}.`);
  expect(lines(app)[0]).toMatch(/^Navigation started\. Continue on .+ for .+ (?:feet|miles?), then .+\.$/);
  // Whoever puts the phone away now mustn't find the drive again.
  expect(await app.stored('kt_route_state')).toBe(null);
  // The next place may be chosen before the drive has ended.
  await app.page.evaluate((place) => void window.KT2!.searchSelectPlace!(place), { name: 'North Pier', lat: 42.375, lng: -71.058 });
  await app.pass(4);
  // The drive has ended by arrival, and choosing a place only opens the picker: it must neither
  // revive the old drive nor begin a new one.
  expect((await route(app)).active).toBe(false);
  expect(await app.stored('kt_route_state')).toBe(null);
  expect(await app.page.innerText('#kt-route-picker')).toContain('North Pier');
  await app.page.tap('#kt-rp-cancel');

  const before = app.heard.length;
  await goTo(app, 'pizza', 3);
  expect(await route(app)).toMatchObject({ active: true });
  await app.pass(5);
  // One line and no more: nothing of the first journey may be spoken into the second.
  expect(lines(app, before)).toEqual([expect.stringMatching(/^Navigation started\. /)]);
  await app.page.tap('#kt-inline-end-drive');
  // The other page reads the same storage, so a drive ended here must not be taken up there.
  await app.open('/kt');
  expect(await app.page.evaluate(() => (window as { KTNav?: { active: boolean } }).KTNav?.active)).toBe(false);
});

test('a page that the phone has ended goes on where the drive was, without another greeting', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'harbor', 2);
  const track = driveAlong((await route(app)).line as LngLat[], { limit: () => 13 });
  await app.drive(track.slice(0, 12));
  const before = await route(app);
  const heard = app.heard.length;
  const begun = (await app.stored<RouteRecord>('kt_route_state'))!;
  // What the driver chose for this drive, and then changed.
  await app.store('kt_route_state', { ...begun, preferences: { avoidHighways: false } });
  // The stored drive says false and the settings now say true. The route asked for further down
  // must carry true, so the later choice has to win over the one saved with the drive.
  await app.store('kt_nav_settings_v1', { avoidHighways: true });
  await app.open('/kt2');
  await app.drive(track.slice(12, 22));
  expect(await app.stored('kt_route_state')).toMatchObject({ startedAt: begun.startedAt });
  const after = await route(app);
  // The same line, point by point: the stored route was taken up and no new one put in its place.
  expect(after).toMatchObject({ active: true, destination: before.destination, line: before.line });
  expect(await app.page.evaluate(() => window.KT2!.navCam!.getMode())).toBe('route');
  expect(after.remainingDistance).toBeLessThan(before.remainingDistance);
  expect(lines(app, heard).filter((text) => text.startsWith('Navigation started'))).toEqual([]);
  // Going back in the history must not end the drive either.
  await app.page.evaluate(() => history.back());
  await app.pass(1);
  expect((await route(app)).active).toBe(true);

  // In a tunnel the way to the turn gets shorter all the same, and the driver goes on over the map.
  const toTurn = () => app.page.evaluate(() => window.KT2!._distanceToManeuverM!);
  const shown = () => app.page.evaluate(() => ({ ...window.KT2!.displayPosition! }));
  const [known, at] = [await toTurn(), await shown()];
  // No reading is fed during these four seconds, so the progress checked below can only be the
  // page's own estimate.
  await app.pass(4);
  const { lat, lng } = await shown();
  expect(known - (await toTurn())).toBeGreaterThan(30);
  expect(distanceBetween(at.lat, at.lng, lat, lng)).toBeGreaterThan(30);
  // Nobody knows how fast, though.
  await app.pass(12);
  // Sixteen seconds after the last reading the position may still be estimated, but no speed is
  // shown any more.
  expect(await app.page.innerText('#ktSpeedVal')).toBe('--');

  // Whoever looks for another place, reads or writes meanwhile still sees the next turn, and taps it to be back.
  for (const [screen, panel] of [['search'], ['profile', 'message-center-open'], ['settings', 'setting-privacy']]) {
    await app.page.tap(`#kt-bottom-nav [data-nav="${screen}"]`);
    if (panel) await app.page.tap(`.kt-screen.active [data-action="${panel}"]`);
    else await app.page.evaluate((place) => void window.KT2!.searchSelectPlace!(place), { name: 'North Pier', lat: 42.375, lng: -71.058 });
    // `track[21]` is the last reading driven above, so the phone reports a position again without
    // having moved on.
    await app.phone.moveTo(track[21]!);
    await app.pass(2);
    await app.screenshot(`next-turn-over-${screen}`);
    // An arrow, a distance and an instruction, in this order, such as "0.3 mi" followed by "Turn
    // ...".
    expect(await app.page.innerText('#kt-next-turn')).toMatch(/^\S+\s+[\d.]+ (mi|ft)\s+(Bear|Turn|Continue) /);
    await app.page.tap('#kt-next-turn');
    await app.pass(1);
    expect(await app.page.isVisible('#kt-next-turn')).toBe(false);
    expect(await route(app)).toMatchObject({ active: true, destination: before.destination });
  }

  // The wait is set up before the call that causes the request; the other way round the request
  // could be over before anybody listens.
  const asked = app.page.waitForRequest(/korvel-tambo\/route$/);
  await app.page.evaluate(() => void window.KT2!.rerouteController!.silentRerouteFromGps(window.KT2!.gpsPosition!, 'DRIVER_ASKED', 0));
  expect((await asked).postDataJSON().context.preferences).toMatchObject({ avoidHighways: true });
  await app.pass(1);

  // Whoever parked round the corner in the morning isn't led there again on the way home.
  await app.drive(track.slice(-40, -20));
  // Nine hours in milliseconds. Both the start of the drive and the last position are moved back
  // by as much, which stands for a long stay without waiting for it.
  const HOURS = 9 * 3_600_000;
  const drive = (await app.stored<RouteRecord>('kt_route_state'))!;
  const parked = (await app.stored<{ ts: number }>('kt_last_gps'))!;
  await app.store('kt_route_state', { ...drive, startedAt: Number(drive.startedAt) - HOURS });
  await app.store('kt_last_gps', { ...parked, ts: parked.ts - HOURS });
  await app.open('/kt2');
  expect((await route(app)).active).toBe(false);
});

test('a drive next door begins before it ends, and its end is told whole', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await app.pass(1);
  const name = 'The Old Harbor House of the Boatbuilders and Sailmakers of North Pier';
  // 0.0001 degrees of latitude are about 11 m, so the driver is at the destination from the
  // beginning.
  await app.page.evaluate((place) => void window.KT2!.searchSelectPlace!(place), { name, lat: HOME.lat + 0.0001, lng: HOME.lng });
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('.kt-rp-start-btn');
  for (let second = 0; second < 20; second += 1) {
    // The same position is reported once a second, as by a phone that stands still; without fresh
    // readings the page would only have an old one to judge by.
    await app.phone.moveTo(HOME);
    await app.pass(1);
  }
  // Exactly two lines, and the long second one is spoken to its end: closing the drive must not
  // cut it off.
  expect(app.heard).toMatchObject([{ text: expect.stringMatching(/^Navigation started\./) }, { text: `You have arrived at ${name}.`, cut: false }]);
  expect((await route(app)).active).toBe(false);
});

test('a late answer for one place leads nobody there who has set out for another, and the way begins ahead of the driver', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'harbor', 2);
  const track = driveAlong((await route(app)).line as LngLat[], { limit: () => 13 });
  await app.drive(track.slice(0, 60));
  // The change to the bike asks for a route whose answer takes 6 seconds. The delay is lifted
  // before the next request, so the answer for the new place overtakes the older one.
  await app.phone.delayReplies({ '/korvel-tambo/route': 6 });
  await app.page.evaluate(() => window.KT2!.setTransportMode!('bike'));
  await app.pass(1);
  await app.phone.delayReplies({});
  const asked = app.page.waitForRequest(/korvel-tambo\/route$/);
  const place = { name: 'South Mill', address: '', lat: 42.345, lng: -71.06 };
  await app.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!(place), place);
  // A precision of -1 allows a difference of up to 5 degrees from the heading of the last reading
  // driven.
  expect((await asked).postDataJSON().context.heading).toBeCloseTo(track[59]!.heading!, -1);
  // Longer than the delay of 6 seconds, so the late answer for the first place has come by now and
  // had its chance to replace the route.
  await app.pass(10);
  const { line } = await route(app);
  expect(line.at(-1)![1]).toBeCloseTo(place.lat, 2);

  // Who chooses while driving on is led off from where they are by then.
  await app.page.evaluate((place) => void window.KT2!.searchSelectPlace!(place), { name: 'North Pier', lat: 42.375, lng: -71.058 });
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  const onward = driveAlong(line as LngLat[], { limit: () => 13 }).slice(0, 60);
  await app.drive(onward);
  await app.page.tap('.kt-rp-start-btn >> nth=0');
  await app.until(async () => (await route(app)).destination?.name === 'North Pier');
  const [[lng, lat]] = (await route(app)).line as [LngLat];
  // The picker was opened 60 readings ago. A route that still began where the choice was made
  // would lie far behind the last reading.
  expect(distanceBetween(onward[59]!.lat, onward[59]!.lng, lat, lng)).toBeLessThan(100);
});

test('whoever drives on past the turn of a late new route isn’t told to take it', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'pizza', 3);
  const { line } = await route(app);
  // The turn that is missed comes at the end of the second step, so its distance from the start is
  // the sum of both.
  const [first, second] = await app.page.evaluate(() => window.KT2!.routeGet!().routeSteps.map(({ distance }) => distance!));
  await app.phone.delayReplies({ '/korvel-tambo/route': 5 });
  const { heard } = await app.drive(driveAlong(goingStraightAfter(line as LngLat[], first! + second!, 450), { limit: () => 13 }));
  // From 40 m past the turn onwards, lines that name a road to turn into are checked; earlier ones
  // could rightly speak of the missed turn.
  const missed = heard.findIndex(({ metres }) => metres > first! + second! + 40);
  for (const { text, position } of heard.slice(missed)) {
    const [, road] = /turn (?:left|right) onto ([^,.]+)/.exec(text) ?? [];
    if (!road) continue;
    const ahead = await app.page.evaluate((name) => window.KT2!.routeGet!().routeSteps.find((step) => step.name === name)?.maneuver?.location, road);
    // The location holds longitude first, hence the swapped indices. A road that is not in the
    // current steps gives undefined, and that fails as well.
    expect(ahead && distanceBetween(position.lat, position.lng, ahead[1], ahead[0])).toBeLessThan(400);
  }
});

test('without a connection a driver who has missed a turn hears and reads so, not of the turn', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'harbor', 2);
  const { line } = await route(app);
  const turn = await app.page.evaluate(() => window.KT2!.routeGet!().routeSteps[0]!.distance!);
  // The route is loaded already and stays known; only the request for a new one finds no
  // connection.
  await app.page.context().setOffline(true);
  const { heard, read } = await app.drive(driveAlong(goingStraightAfter(line as LngLat[], turn, 400), { limit: () => 13 }), {
    watch: { card: '#kt-clean-maneuver-hud' },
  });
  await app.screenshot('one-page-no-connection');
  await app.page.context().setOffline(false);
  expect(heard.at(-1)!.text).toBe("You've left the route.");
  expect(read.card.at(-1)!.text).toMatch(/Off route No connection/);
});

test('without a connection the driver isn’t told of a road left long ago', async ({ app }) => {
  await app.phone.moveTo(HOME);
  await app.open('/kt2');
  await goTo(app, 'harbor', 2);
  const track = driveAlong((await route(app)).line as LngLat[], { limit: () => 13 });
  await app.drive(track.slice(0, 60));
  await app.page.context().setOffline(true);
  // Seventy readings offline along the route itself. The steps have to advance on the phone alone,
  // or the card would still name a road from before the connection was lost.
  const { read } = await app.drive(track.slice(60, 130), { watch: { card: '[data-hud="maneuver-primary"]' } });
  await app.page.context().setOffline(false);
  expect(read.card.at(-1)!.text).toMatch(/^Continue on Depot Road /);
});
