import { expect } from 'vitest';
import { test } from '../kit/test.ts';

test('every link of the sister platform leads to a page', async ({ app }) => {
  const { page } = app;
  // These addresses are checked whether or not a page links to them. The set keeps an address that
  // several pages share from being requested twice.
  const found = new Set(['/vault.build', '/post-edit?mode=social', '/korvel-clips?clip=post-01', '/korvel-room', '/login']);
  for (const path of ['/feed', '/vault', '/channel?userId=65a1c0de0000000000000001', '/korvel-room-ui-v1.1-preview', '/radar']) {
    await app.open(path);
    if (path === '/feed') await page.waitForSelector('.postcard');
    // A frame has no href, so its src is taken instead. Both properties give full addresses even
    // where the markup has relative ones.
    const addresses = await page.locator('a[href], iframe[src]').evaluateAll((links) => links.map((link) => (link as HTMLAnchorElement).href || (link as HTMLIFrameElement).src));
    // Drops the changing time stamp, or one page would count many times: "/feed?t=17&mode=work"
    // becomes "/feed?&mode=work".
    for (const address of addresses) found.add(address.replace(/([?&])t=\d+/, '$1'));
  }
  // Without enough links the list of dead ones would be empty for the wrong reason.
  expect(found.size).toBeGreaterThan(30);
  const dead: string[] = [];
  for (const address of found) {
    const reply = await page.request.get(new URL(address, page.url()).href, { headers: { Accept: 'text/html' } });
    // A reply that succeeds but isn't HTML counts as dead too, since a link has to lead to a page.
    if (!reply.ok() || !reply.headers()['content-type']!.startsWith('text/html')) dead.push(`${reply.status()} ${address}`);
  }
  expect(dead).toEqual([]);
});

test("the platform's pages share header, navigation and notices", async ({ app }) => {
  const { page } = app;
  await app.open('/wallet?mode=social');
  expect(await page.innerText('.header-title')).toBe('Wallet');
  expect(await page.getByLabel('Back').count()).toBe(1);
  expect(await page.innerText('.kr-nav-item.active .nav-label')).toBe('Vault');
  const badge = (count: number) =>
    page.evaluate((count) => {
      window.KRNav!.setBadge!('vault', count);
      const { hidden, textContent } = document.getElementById('nav-badge-vault')!;
      return hidden ? 'hidden' : textContent;
    }, count);
  // The calls run one after another on the same badge: 150 is capped to "99+", 7 is shown as it
  // is, and 0 hides the badge.
  expect([await badge(150), await badge(7), await badge(0)]).toEqual(['99+', '7', 'hidden']);
  await page.evaluate(() => {
    window.KRNav!.toast!('first');
    window.KRNav!.toast!('<b>second</b>');
  });
  // The second notice takes the place of the first, and its tags are shown as text.
  expect(await page.locator('.kr-toast').allInnerTexts()).toEqual(['<b>second</b>']);
  await app.pass(3);
  expect(await page.locator('.kr-toast').count()).toBe(0);
});

test('something stands in for broken pictures, however early they fail', async ({ app }) => {
  const { page } = app;
  // The pictures stand before the script, so they may have failed before it can listen for errors.
  const pictures = '<img class="avatar" alt="maya" src="/gone.png"><img id="heroBanner" src="/gone.png">';
  const body = `<!doctype html><body>${pictures}<script src="/js/kr-bootstrap.js"></script>`;
  await page.route('**/work-page', (route) => route.fulfill({ contentType: 'text/html', body }));
  await app.open('/work-page');
  await page.waitForSelector('main.kr-page-content .kr-avatar');
  expect(await page.innerText('.kr-avatar')).toBe('M');
  expect(await page.isVisible('#heroBanner')).toBe(false);
  // The markup sets no mode, so the script must have added it.
  expect(await page.getAttribute('body', 'data-mode')).toBe('work');
});

test('a clean path leads to its page file, and other paths stay', async ({ app }) => {
  const { page } = app;
  await page.route('**/original-surfaces/*', (route) => route.fulfill({ contentType: 'text/html', body: 'the page file' }));
  await app.open('/korvel-clips');
  await page.addScriptTag({ url: '/js/kr-routes.js' });
  expect(await page.evaluate(() => window.KR_ROUTES!.current)).toBe('/korvel-clips');
  await app.open('/radar?mode=work#near');
  // The script leaves the page at once, which can cut off the wait for its tag. That error is
  // expected, and the address below is the real check, with query and hash kept.
  await page.addScriptTag({ url: '/js/kr-routes.js' }).catch(() => {});
  await page.waitForURL(/\/original-surfaces\/radar\?mode=work#near$/);
});

test('a push subscription is told as what it is, and its worker outlives the map page', async ({ app }) => {
  const { page, backend } = app;
  // Stands in for the browser's push service. Its state is in localStorage so that a subscription
  // is still there when the page is opened again.
  await page.addInitScript(() => {
    const endpoint = 'https://push.example/1';
    const subscription = { endpoint, toJSON: () => ({ endpoint }), unsubscribe: async () => (localStorage.removeItem(endpoint), true) };
    const manager = {
      getSubscription: async () => (localStorage.getItem(endpoint) ? subscription : null),
      subscribe: async () => (localStorage.setItem(endpoint, 'on'), subscription),
    };
    Object.defineProperty(ServiceWorkerRegistration.prototype, 'pushManager', { get: () => manager });
  });
  await app.open('/radar');
  const button = page.locator('#pushSwitch');
  await button.waitFor();
  backend.faults.set('/api/push/subscribe', { status: 503 }, 1);
  await button.tap();
  // The browser has subscribed by now but the platform refused, so the button must not claim that
  // notifications are on.
  await page.getByText('Not changed: http_503').waitFor();
  expect(await button.innerText()).toBe('Turn notifications on');
  await button.tap();
  await page.getByText('Turn notifications off').waitFor();
  await app.open('/radar');
  await button.waitFor();
  expect(await button.innerText()).toBe('Turn notifications off');
  const workers = () => page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).map(({ scope }) => new URL(scope).pathname));
  expect(await workers()).toEqual(['/room/']);
  for (const path of ['/kt', '/korvel-tambo-shell/search-v2']) {
    await app.open(path);
    expect(await workers()).toEqual(['/room/']);
  }
});

test('a new version is announced, and loaded by itself only where that can end', async ({ app }) => {
  const { page } = app;
  // The route reads this on every request, so assigning 42 acts as a release.
  let version = 41;
  await page.route('**/api/version?*', (route) => route.fulfill({ json: { build: version } }));
  await app.open('/radar');
  await expect.poll(() => page.evaluate(() => localStorage.getItem('kr_app_version'))).toBe('41');
  version = 42;
  await app.pass(301);
  await page.getByText('There is a new version.').waitFor();
  // An announced version isn't noted yet: 41 stays until the page has been loaded anew.
  expect(await page.evaluate(() => localStorage.getItem('kr_app_version'))).toBe('41');

  // A full device can't keep the version: it would be new again after each reload.
  await app.store('kr_auto_update', 'true');
  await app.phone.refuseToStore('*');
  // A reload would wipe this mark from the window, so finding it later proves that there was none.
  await page.evaluate(() => Object.assign(window, { isSamePage: true }));
  await page.evaluate(() => window.KRVersionWatch!.checkNow());
  await app.pass(1);
  expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true);
  // Called without a key, it lets storage accept writes again, and the next load can note 42.
  await app.phone.refuseToStore();
  await page.reload();
  await expect.poll(() => page.evaluate(() => localStorage.getItem('kr_app_version'))).toBe('42');
});
