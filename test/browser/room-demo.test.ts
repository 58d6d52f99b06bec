/*
 * Walks through the room demo twice: first with every platform request cut off, to show that its
 * screens live on data of their own, then signed in, to show live data arriving and going away
 * again on sign-out. `nav` changes screens by the bottom bar and `shown` tells which one is
 * active.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

const DEMO = '/korvel-room-ui-v1.1-preview';
const shown = ({ page }: App) => page.locator('.screen.active').getAttribute('id');
const nav = ({ page }: App, name: string) => page.locator('.nav-btn', { hasText: name }).tap();

async function signIn({ page }: App): Promise<void> {
  // The address is built from the page's current one, so the page must already be on the app's
  // origin.
  await page.goto(new URL('/login', page.url()).href);
  await page.getByText('Nora Vale').tap();
  await page.waitForURL(/\/feed\?t=/);
}

test('the demo shows its ten screens without the platform', async ({ app }) => {
  const { page } = app;
  // The route is set before the page opens, so even the first request fails.
  await page.route('**/api/**', (route) => route.abort());
  await app.open(DEMO);
  const screens: Array<string | null> = [];
  // This is called ten times, once at each stop, and the ids must all differ at the end.
  const at = async () => void screens.push(await shown(app));
  await at();
  await page.locator('.mode-tab', { hasText: 'Friends' }).tap();
  expect(await page.locator('.post .who b').allInnerTexts()).toEqual(['Theo Brandt']);
  expect(await page.innerText('.post-mode')).toBe('Friends & Family');
  await page.getByLabel('Notifications').tap();
  await at();
  await page.locator('.screen.active').getByLabel('Back').tap();
  await page.getByLabel('New post').tap();
  await at();
  await page.getByText('Post', { exact: true }).tap();
  expect(app.dialogs.texts).toEqual(['Write something first']);
  await page.fill('#compose-text', 'Mine <b>alone</b>');
  await page.getByText('Post', { exact: true }).tap();
  await page.locator('.mode-tab', { hasText: 'All' }).tap();
  // The tags come back as typed, which shows that a post is written as text and not as markup.
  expect(await page.locator('.post p').first().innerText()).toBe('Mine <b>alone</b>');

  await nav(app, 'Discover');
  await at();
  await page.locator('.creator footer button', { hasText: 'Gift' }).first().tap();
  // Each amount is followed by the amount shown, the fee and what remains: 1000 gives 75 and 925.
  // Number-like keys come first in `Object.entries`, so the empty amount is tried last and has to
  // bring the 1000 back to zeros.
  const quotes = { '': [0, 0, 0], 5: [5, 1, 4], 14: [14, 1, 13], 27: [27, 2, 25], 1000: [1000, 75, 925] };
  for (const [amount, quote] of Object.entries(quotes)) {
    await page.fill('#gift-amount', amount);
    expect(await page.locator('.sheet .row b').allInnerTexts()).toEqual(quote.map((value) => `${value} ZANTO`));
  }
  // A tap near the corner lands outside the sheet and closes it.
  await page.touchscreen.tap(20, 20);
  expect(await page.isVisible('#gift-modal')).toBe(false);
  await page.locator('.creator footer button', { hasText: 'Profile' }).first().tap();
  await at();
  await page.locator('#profile-body').getByText('Wallet').tap();
  await at();

  await nav(app, 'Console');
  await at();
  expect(await page.innerText('#console-body')).toContain('48/50 Winks');
  await page.locator('#screen-console').getByLabel('Settings').tap();
  await at();
  await page.getByText('Radar Visibility').tap();
  expect(await page.getAttribute('#toggle-radar', 'aria-checked')).toBe('false');

  await nav(app, 'Whisper');
  await at();
  await page.locator('.thread', { hasText: 'Ada Quill' }).tap();
  await at();
  await page.fill('#chat-input', 'Here they are');
  await page.press('#chat-input', 'Enter');
  await app.pass(2);
  expect(await page.locator('.chat-bubble').allInnerTexts()).toEqual([expect.stringContaining('Here they are'), expect.stringContaining('Received! (demo reply)')]);
  const inputBottom = await page.locator('#chat-input').evaluate((input) => input.getBoundingClientRect().bottom);
  // The lower edge of the input must lie above the bar, or the bar would cover it.
  expect(inputBottom).toBeLessThan(await page.locator('#bottom').evaluate((bar) => bar.getBoundingClientRect().top));
  expect(new Set(screens).size).toBe(10);
});

test('soon after it opens the demo is live, until one signs out', async ({ app }) => {
  const { page } = app;
  await signIn(app);
  await app.open(DEMO);
  await app.pass(1);
  await page.getByText('Everything shines for ten minutes.').waitFor();
  await app.screenshot('room-demo-live');
  await nav(app, 'Discover');
  expect(await page.locator('.creator > b').count()).toBe(5);
  await nav(app, 'Whisper');
  expect(await page.locator('.thread').count()).toBe(4);
  // The console isn't the active screen here, and a Playwright tap would wait for its button to be
  // visible. A click from within the page works all the same.
  await page.evaluate(() => document.querySelector<HTMLElement>('#screen-console header button')!.click());
  // The wait for the load starts together with the tap, so a quick reload can't be missed.
  await Promise.all([page.waitForEvent('load'), page.getByText('Sign Out').tap()]);
  await app.arrive(DEMO);
  // Live data gets as much time as it had before signing out, so the empty list isn't just an
  // early look.
  await app.pass(1);
  await nav(app, 'Whisper');
  await page.getByText('No whispers yet').waitFor();
  expect(await page.evaluate(() => localStorage.length)).toBe(0);
});
