/*
 * Follows a search from the typed, spoken or tapped wish to the sheet of routes and the started
 * drive, with the replies delayed, the connection cut or the storage refusing to write.
 * `openSearch` brings the page to the search screen with a known position; `choose` then skips the
 * list and hands a place straight to the page. What counts is read from the results, the route
 * sheet, the page's own `KT2` state and the requests that the backend received. The order of fault
 * and action matters throughout, since a delay or a refusal has to be in force before the step
 * that it is meant to hit.
 */
import { expect } from 'vitest';
import { type App, test } from '../../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const NORTH = { name: 'North Pier', address: '1 Pier Road', lat: 42.375, lng: -71.058 };
/**
 * Lies 0.03 degrees of latitude from North Pier, far enough to tell from the end of a route which
 * of the two it leads to.
 */
const SOUTH = { name: 'South Mill', address: '2 Mill Road', lat: 42.345, lng: -71.06 };

/**
 * `void` drops the promise, so the call returns at once and a test can act while the routes are
 * still being fetched.
 */
const choose = ({ page }: App, place: object) => page.evaluate((place) => void window.KT2!.searchSelectPlace!(place), place);
const sheet = ({ page }: App) => page.innerText('#kt-route-picker');
const results = ({ page }: App) => page.locator('#search-results-list .kt-search-result-name').allInnerTexts();

/**
 * The position is given before the page opens, so searches have a place to start from. The test of
 * a phone that doesn't know its position yet goes its own way instead.
 */
async function openSearch(app: App): Promise<void> {
  await app.phone.moveTo(HERE);
  await app.open('/kt2');
  await app.pass(1);
  await app.page.tap('.kt-where-to');
  await app.pass(1);
}

test('the last thing asked for is what shows: results, routes, and nothing after Cancel', async ({ app }) => {
  await openSearch(app);
  await app.phone.delayReplies({ '/search/suggest': 5 });
  await app.page.fill('[data-search-input]', 'pizza');
  await app.pass(1);
  // Lifts the delay for later requests only: "pizza" is still held for 5 when "harbor" is asked
  // for at 1. By the check, at 9, the late answer has had time to arrive and must not have
  // replaced the newer results.
  await app.phone.delayReplies({});
  await app.page.fill('[data-search-input]', 'harbor');
  await app.pass(8);
  expect((await results(app)).filter((name) => !/harbor/i.test(name))).toEqual([]);

  await app.phone.delayReplies({ '/route': 5 });
  await choose(app, NORTH);
  await app.pass(1);
  await app.phone.delayReplies({});
  await choose(app, SOUTH);
  await app.pass(8);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  expect(await sheet(app)).toContain('South Mill');
  // Coordinates are longitude first, so index 1 of the last point is the latitude where the route
  // ends.
  const end = await app.page.evaluate(() => window.KT2!._searchFetchedRoutes![0]!.geometry.coordinates.at(-1)![1]);
  // Two digits allow a difference below 0.005, so a route to North Pier, 0.03 away, would fail.
  expect(end).toBeCloseTo(SOUTH.lat, 2);

  await app.phone.delayReplies({ '/route': 5 });
  await choose(app, NORTH);
  await app.pass(1);
  expect(await sheet(app)).toContain('Finding routes…');
  // Cancelled at 1 while the reply is due at 5; the wait up to 9 gives it the chance to bring the
  // sheet back, which it mustn't.
  await app.page.tap('#kt-rp-cancel');
  await app.pass(8);
  expect(await app.page.isVisible('#kt-route-picker')).toBe(false);
});

test('what is said stands in the field, and a search without a connection says why it finds nothing until it does', async ({ app }) => {
  await openSearch(app);
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('search for pizza'));
  await app.until(async () => (await results(app)).length > 0);
  expect(await app.page.inputValue('[data-search-input]')).toBe('pizza');

  await app.page.context().setOffline(true);
  await app.page.fill('[data-search-input]', 'harbor');
  await app.pass(12);
  expect(await app.page.innerText('#search-results-list')).toContain('No results yet: no connection.');
  // Nothing is typed again from here on, so the results can come only from the page repeating the
  // search by itself.
  await app.page.context().setOffline(false);
  await app.until(async () => (await results(app)).some((name) => /harbor/i.test(name)));

  // The kind of place that is marked is what shows, also after another screen.
  await app.page.fill('[data-search-input]', '');
  await app.page.tap('text=⛽ Gas');
  await app.page.tap('#kt-bottom-nav >> text=Settings');
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.pass(1);
  expect([await app.page.isVisible('.kt-has-results'), (await results(app)).length > 0]).toEqual([true, true]);
  // Each `\d` stands for a digit before the end of the row, so "0.4 mi" fits and a row without a
  // distance, or with a whole number, doesn't.
  expect(await app.page.innerText('#search-results-list .kt-search-result')).toMatch(/\d\.\d mi$/);
  await app.screenshot('one-page-gas');

  await app.page.tap('#search-results-list .kt-search-result');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('.kt-rp-start-btn');
  await app.until(() => app.page.evaluate(() => window.KT2!.routeIsActive!()));
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.pass(1);
  // The Home row is back, so the search that led to this drive no longer fills the screen.
  expect(await app.page.isVisible('[data-place="home"]')).toBe(true);
  await app.page.tap('#kt-bottom-nav >> text=Drive');
  await app.pass(1);
  await app.page.tap('[data-cat="quick"]');
  expect(await app.page.innerText('#od-duration-row .active')).toBe('30 min');
});

test('what was asked before the phone knew where it is is found once it does', async ({ app }) => {
  // Opens the page without a position, which is why `openSearch` isn't used here.
  await app.open('/kt2');
  await app.page.tap('.kt-where-to');
  await app.pass(1);
  await app.page.fill('[data-search-input]', 'harbor');
  await app.page.getByText('Korvel needs your position to find places.').waitFor();
  // Only the position changes; the word in the field stays untouched and must be searched for now.
  await app.phone.moveTo(HERE);
  await app.pass(2);
  await app.until(async () => (await results(app)).length > 0);
});

test('words that still stand in the field find what is near by now', async ({ app }) => {
  await openSearch(app);
  await app.page.fill('[data-search-input]', 'coffee');
  await app.until(async () => (await results(app)).length > 0);
  const first = () => app.page.innerText('#search-results-list .kt-search-result >> nth=0');
  const before = await first();
  await app.page.tap('#kt-bottom-nav >> text=Map');
  // Some nine miles away, so places found around the first position can't pass for near ones.
  await app.phone.moveTo({ lat: 42.45, lng: -71.2 });
  await app.pass(2);
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.until(async () => (await first()) !== before);
  // The row's last line has to start with "0.", which means less than a mile from the new
  // position.
  expect(await first()).toMatch(/\n0\.\d mi$/);
});

test('Home is set by choosing a place, and is where the Eye looks for it; avoided tolls are asked for', async ({ app }) => {
  await openSearch(app);
  await app.page.tap('[data-place="home"]');
  expect(await app.page.getAttribute('[data-search-input]', 'placeholder')).toBe('Search for your Home address…');
  // With Home being asked for, one choice does two things: it stores the place as Home and opens
  // the routes to it.
  await choose(app, NORTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('#kt-rp-cancel');
  expect(await app.page.innerText('[data-place="home"]')).toContain('North Pier, 1 Pier Road');
  expect(await app.page.evaluate(() => window.KT2!.store!.getHome())).toMatchObject({ type: 'home', lat: NORTH.lat });

  await app.page.tap('#kt-bottom-nav >> text=Settings');
  await app.page.tap('text=Avoid tolls');
  await choose(app, SOUTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  // Takes the last request, because the route to North Pier was asked for before tolls were
  // switched off.
  const asked = app.backend.faults.received.findLast(({ path }) => path === '/route')!;
  expect(asked.body).toMatchObject({ context: { preferences: { avoidTolls: true } } });
});

test('a Home that is only an address is found; who asks for Work and goes away without choosing hasn’t set it', async ({ app }) => {
  await openSearch(app);
  // Saved without coordinates, so the address must be looked up before there can be a route.
  await app.page.evaluate(() => void window.KT2!.store!.saveHome({ address: '12 Depot Road' }));
  app.dialogs.answer(true);
  // Who has said once that it is the right one isn't asked again.
  for (let i = 0; i < 2; i++) {
    await app.page.tap('[data-place="home"]');
    await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
    expect(await sheet(app)).toContain('Home');
    await app.page.tap('#kt-rp-cancel');
  }

  await app.page.tap('[data-place="work"]');
  // Leaving for the map drops the question for Work, so the place chosen next is only a
  // destination.
  await app.page.tap('#kt-bottom-nav >> text=Map');
  await app.pass(1);
  await choose(app, NORTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  expect(await app.page.evaluate(() => window.KT2!.store!.getWork())).toBe(null);
  expect(await app.page.getAttribute('[data-search-input]', 'placeholder')).toBe('Search destination');

  // Nor who asks by accident, and goes somewhere near.
  await app.page.tap('#kt-rp-cancel');
  await openSearch(app);
  await app.page.tap('[data-place="work"]');
  await app.page.tap('[data-results="nearby"] .kt-search-result >> nth=0');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  // Exactly two questions in this order: one for Home although its row was tapped twice, and one
  // for Work when a nearby place was tapped.
  expect(app.dialogs.texts).toEqual([expect.stringMatching(/^Is Home at 12 Depot Road, /), expect.stringMatching(/^Save .* as your work address\?$/)]);
  expect(await app.page.evaluate(() => window.KT2!.store!.getWork())).toBe(null);
});

test('who walks is told that roads and times are those of a car, also on a full phone', async ({ app }) => {
  await openSearch(app);
  // Only this one key can't be written, so the mode has to hold in the running page.
  await app.phone.refuseToStore('kt_transport_mode');
  await app.page.tap('#tb-walk');
  expect(await app.page.evaluate(() => [window.KT2!.transportMode, window.KT2!.travelMode])).toEqual(['walk', 'walk']);
  await choose(app, NORTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  expect(await sheet(app)).toContain('are for cars');
  await app.screenshot('kt2-routes-walking');
});

test('a phone without room says so of Home and other places, and after a start the search begins anew', async ({ app }) => {
  await openSearch(app);
  // Refuses every key from here on, so the page has opened normally and only later writes fail.
  await app.phone.refuseToStore('*');
  await app.page.tap('[data-place="home"]');
  await app.page.fill('[data-search-input]', 'harbor');
  await app.until(() => app.page.isVisible('.kt-has-results .kt-search-result'));
  await app.page.tap('.kt-search-result >> nth=0');
  // Failing to save Home doesn't end the way there: the message shows, and the routes still open.
  await app.page.getByText('Your phone has no space left to save Home.').waitFor();
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('#kt-rp-cancel');
  expect(await app.page.isVisible('.kt-has-results .kt-search-result')).toBe(true);
  await app.page.tap('.kt-search-result >> nth=0');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('.kt-rp-start-btn >> nth=0');
  await app.pass(1);
  // What was found doesn't even flash up.
  expect(await app.page.locator('.kt-has-results').count()).toBe(0);
  await app.page.tap('#kt-bottom-nav >> text=Search');
  await app.pass(1);
  expect(await app.page.inputValue('[data-search-input]')).toBe('');
  expect(await app.page.isVisible('[data-place="home"]')).toBe(true);

  await app.page.tap('#kt-bottom-nav >> text=Profile');
  await app.page.tap('[data-action="profile-edit"]');
  await app.page.fill('#kt-sp-name', 'Gym');
  await app.page.tap('#kt-sp-save');
  expect(await app.page.innerText('#kt-sp-err')).toBe("Your phone couldn't save the place.");
  await app.page.tap('#kt-sp-cancel');
  await app.page.tap('#kt-bottom-nav >> text=Settings');
  await app.page.tap('text=Avoid tolls');
  expect(await app.page.textContent('#kt-toast')).toBe("Your phone couldn't save that setting.");
});

test('looking at another place on the way changes nothing of the drive', async ({ app }) => {
  await openSearch(app);
  await choose(app, NORTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('.kt-rp-start-btn');
  await app.pass(2);
  // Opens the sheet for a second place while the drive to North Pier is running; cancelling it
  // must leave both the active state and the destination alone.
  await choose(app, SOUTH);
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  await app.page.tap('#kt-rp-cancel');
  expect(await app.page.evaluate(() => window.KT2!.routeGet!())).toMatchObject({ active: true, destination: { name: 'North Pier' } });
});

test('a spoken wish that finds no route leaves the driver the routes that they are choosing from', async ({ app }) => {
  await openSearch(app);
  // Turns a rejection into the word "failed" inside the page, so a wish without a route becomes a
  // value to compare instead of ending the test.
  const wish = () => app.page.evaluate((place) => window.KT2!.searchExecuteAutoNav!(place).catch(() => 'failed'), SOUTH);
  await app.phone.delayReplies({ '/route': 5 });
  await choose(app, NORTH);
  await app.pass(1);
  await app.phone.delayReplies({});
  // Goes offline only after the request for North Pier has left. The first wish thus fails while
  // those routes are still on their way, the second once they are on the sheet, and neither may
  // take them away.
  await app.page.context().setOffline(true);
  expect(await wish()).toBe('failed');
  await app.until(() => app.page.isVisible('.kt-rp-start-btn'));
  expect(await wish()).toBe('failed');
  await app.page.context().setOffline(false);
  await app.page.tap('.kt-rp-start-btn');
  await app.pass(1);
  expect(await app.page.evaluate(() => window.KT2!.routeGet!())).toMatchObject({ active: true, destination: { name: 'North Pier' } });
});
