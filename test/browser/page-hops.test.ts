/*
 * Walks the links between the pages and checks that they lead somewhere, with and without a
 * connection, and that a running drive isn't forgotten on the way. The first test asks for
 * addresses by plain requests and reads the served HTML; the others tap in a real page. A way that
 * fails offline must leave the driver where they are and work at a second tap.
 */
import { expect } from 'vitest';
import { UNLINKED_PAGES } from '../../gateway/unlinked-pages.ts';
import { standAt, test } from '../kit/test.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const WORK = { name: 'Work', lat: 42.3488, lng: -71.0852 };
const SHELL = ['music-v2', 'garage', 'wallet', 'achievements', 'road-feed', 'messages', 'profile', 'settings', 'search-v2', 'open-drive'];
const TOOLS = ['paste-core', 'recover-chunked', 'recover-core', 'recover', 'upload-simple', 'tactical-hud'];

test('every page is there, and so is every page that it leads to', async ({ app }) => {
  const pages = [...SHELL.map((name) => `/korvel-tambo-shell/${name}`), ...TOOLS.map((name) => `/${name}`), ...Object.values(UNLINKED_PAGES).flat()];
  const answers = new Map<string, number>();
  // Remembers the status of an address, so pages that many others link to are requested here only
  // once.
  const ask = async (address: string) => {
    if (!answers.has(address)) answers.set(address, (await app.page.request.get(address)).status());
  };
  for (const page of pages) {
    const address = new URL(page, app.page.url()).href;
    await ask(address);
    const html = await (await app.page.request.get(address)).text();
    // Looks at the opening tags in the HTML as served, so links that a script adds later aren't
    // followed.
    for (const [tag] of html.matchAll(/<(a|button)\b[^>]*>/g)) {
      const [, link] = /\b(?:href|data-page)="([^"]+)"/.exec(tag) ?? [];
      const [, target] = /\bdata-target="([^"]+)"/.exec(tag) ?? [];
      // A link counts from the page it stands on, a target from the shell's folder: "profile"
      // becomes /korvel-tambo-shell/profile, while "/kt" stays /kt.
      if (link) await ask(new URL(link, address).href);
      else if (target) await ask(new URL(target, new URL('/korvel-tambo-shell/', address)).href);
    }
  }
  // Keeps the failing addresses with their status, so a failure names the broken links.
  expect([...answers].filter(([, status]) => status !== 200)).toEqual([]);
});

test('without a connection the ways to other pages say so and stay', async ({ app }) => {
  // Turned on its side, the page of the routes has a bar of its own.
  await app.page.setViewportSize({ width: 844, height: 390 });
  await app.store('kt_route_picker_state_v1', { destination: WORK });
  for (const [name, way] of [
    ['search-v2', '[data-target="profile"]'],
    ['route-picker', '[data-page="map"]'],
    ['route-picker', '.kt-back'],
    ['settings', '[data-target="profile"]'],
    ['settings', 'a[href*="signin"]'],
    ['messages', '.kt-shell-nav-item >> text=Search'],
    ['signin', '#signInCreate'],
    ['signup', '#signUpSkip'],
  ] as const) {
    await app.open(`/korvel-tambo-shell/${name}`);
    // Cut only after the page has loaded, so it is the way onwards that fails.
    await app.page.context().setOffline(true);
    app.faults.allow(/ERR_INTERNET_DISCONNECTED/);
    await app.page.tap(way);
    await app.page.getByText('No connection. Tap again').waitFor();
    expect(app.page.url()).toContain(name);
    await app.page.context().setOffline(false);
  }
  // The loop ends on the sign-up page with the connection back, and the same button now has to
  // lead on.
  await app.page.tap('#signUpSkip');
  await app.arrive('/korvel-tambo-shell/profile');
});

test('a driver who is being guided reads on other pages that guidance is paused, and finds the way back', async ({ app }) => {
  const [route] = await app.routes(HOME, WORK);
  // The whole route is stored, with geometry and steps, so there is a drive that can be taken up
  // again.
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route });
  await app.open('/kt2');
  await app.drive(standAt(HOME, 2));
  await app.open('/korvel-tambo-shell/messages');
  const back = app.page.getByText('Guidance is paused · Back to the map');

  await app.page.context().setOffline(true);
  app.faults.allow(/ERR_INTERNET_DISCONNECTED/);
  await back.tap();
  await app.page.getByText('No connection. Tap again').waitFor();
  await app.page.context().setOffline(false);
  await back.tap();
  await app.arrive('/kt2');

  // All that a full phone has kept of it.
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: { ...route, geometry: null, steps: [] } });
  await app.open('/korvel-tambo-shell/search-v2');
  expect(await back.count()).toBe(0);
  // A drive of which nobody has heard for a week is over.
  const weeksAgo = (await app.phone.now()) - 8 * 86_400_000;
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route, startedAt: weeksAgo });
  await app.store('kt_last_gps', { ...HOME, ts: weeksAgo });
  await app.open('/korvel-tambo-shell/search-v2');
  expect(await back.count()).toBe(0);
  await app.page.tap('[data-target="/kt"]');
  await app.arrive('/kt2');
});
