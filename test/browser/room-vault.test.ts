/*
 * Checks the vault with its notifications and calendar, what logging out removes and keeps, and
 * the pages of channels. Most tests sign in first and then open /vault. Calendar entries live in
 * localStorage, so they are stored before the page opens, and they must stay apart when people
 * share a device. Session tests compare both sides: what is left in the browser, and what the
 * platform still accepts.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

/**
 * Returns once the address has changed, without waiting for cards. Tests that need some wait for
 * them on their own.
 */
async function signIn({ page }: App, name = 'Nora Vale'): Promise<void> {
  await page.goto(new URL('/login', page.url()).href);
  await page.getByText(name).tap();
  await page.waitForURL(/\/feed\?t=/);
}

const notices = ({ page }: App) => page.locator('.notifRow b').allInnerTexts();

test('notifications are sorted into tabs, and told as read only when they are', async ({ app }) => {
  const { page } = app;
  await signIn(app);
  await app.open('/vault');
  await page.waitForSelector('.notifRow');
  const all = (await notices(app)).length;
  // The badge equals the number of rows, so nothing has been read at the start.
  expect(await page.innerText('#notifUnreadBadge')).toBe(String(all));
  await page.locator('.notifTab', { hasText: 'WALLET' }).tap();
  expect(await notices(app)).toEqual(['You earned 25 ZANTO']);
  await app.screenshot('room-vault');

  app.backend.faults.set('/notifications/read', { status: 503 }, 1);
  await page.tap('#notifMarkAllRead');
  await page.getByText('Not marked as read.').waitFor();
  // Just the WALLET row is listed here, and it has to stay unread after the refused request.
  expect(await page.locator('.notifRow.unread').count()).toBe(1);
  await page.tap('#notifMarkAllRead');
  await page.locator('.notifRow.read').waitFor();
  // The badge counted all notifications, so marking them as read reaches beyond the open tab.
  expect(await page.isVisible('#notifUnreadBadge')).toBe(false);

  app.backend.faults.set('/notifications/', { status: 503 });
  // This fault has no limit on its number of requests, so the page meets it when it asks again
  // after half a minute.
  await app.pass(31);
  await page.getByText('Could not load').waitFor();
});

test('the calendar lists the next five entries, the earliest first', async ({ app }) => {
  const { page } = app;
  const dayFrom = (days: number) =>
    page.evaluate((days) => {
      const date = new Date();
      // Days past the end of a month roll over: the 31st plus 1 becomes the 1st of the next.
      date.setDate(date.getDate() + days);
      // The Swedish format is like 2030-03-09, as a date field needs it, and in local time.
      // toISOString would give the UTC day, which can be another one.
      return date.toLocaleDateString('sv');
    }, days);
  // Valid JSON of the wrong shape must count as an empty calendar.
  await app.store('kr_calendar_items_v1', { not: 'a list' });
  await app.open('/vault');
  expect(await page.innerText('#eventItems')).toContain('Clear');
  const entry = async (title: string, days: number, time = '') => ({ title, type: 'Session', date: await dayFrom(days), time });
  const entries = [await entry('late', 1, '18:00'), await entry('yesterday', -1), await entry('<i>whole day</i>', 1), ...(await Promise.all([40, 41, 42, 43].map((day) => entry(`in ${day}`, day))))];
  await app.store('kr_calendar_items_v1', entries);
  await app.open('/vault');
  await page.tap('#addEvent');
  await page.fill('#eventName', 'today');
  await page.fill('#eventDate', await dayFrom(0));
  await page.getByText('Save to Calendar').tap();
  // On the same day an entry without a time comes before the one at 18:00. Yesterday's is left
  // out, and "in 42" and "in 43" fall beyond the five.
  expect(await page.locator('.eventItem b').allInnerTexts()).toEqual(['today', '<i>whole day</i>', 'late', 'in 40', 'in 41']);
  expect(await page.locator('.day.today.hasItem').count()).toBe(1);
  // Seven were stored and one was added. Entries that aren't listed must still be kept.
  expect(await app.stored<unknown[]>('kr_calendar_items_v1')).toHaveLength(8);
});

test('nobody reads the calendar of whoever was signed in before', async ({ app }) => {
  const { page } = app;
  const listed = async () => {
    await app.open('/vault');
    return page.locator('.eventItem b').allInnerTexts();
  };
  // Earlier pages didn't note whose an entry is.
  await app.store('kr_calendar_items_v1', [{ title: 'older', type: 'Event', date: '2998-01-01', time: '' }]);
  // The entry without an owner becomes Nora's, the first to sign in here: at the end she sees it
  // again, while Otis does not.
  await signIn(app);
  await app.open('/vault');
  await page.tap('#addEvent');
  await page.fill('#eventName', 'secret');
  await page.fill('#eventDate', '2999-01-01');
  await page.getByText('Save to Calendar').tap();
  await page.tap('#krLogoutBtn');
  await page.waitForURL(/\/login\?t=/);
  expect(await listed()).toEqual(['Clear']);
  await signIn(app, 'Otis Fern');
  expect(await listed()).toEqual(['Clear']);
  await signIn(app);
  expect(await listed()).toEqual(['older', 'secret']);
});

test('whoever logs out is unknown to every page, and keeps what is theirs', async ({ app }) => {
  const { page } = app;
  await signIn(app);
  // These two must survive the logout, while the three old identity keys stored with them must go.
  const own = { kr_calendar_items_v1: '[]', kt_user_profile: '{}' };
  for (const [key, text] of Object.entries({ ...own, jwt: 'old', viewerUserId: 'old', displayName: 'old' })) await app.store(key, text);
  await app.open('/vault?mode=work');
  // The id has 24 hex digits, so it can't be the "old" one that was put into storage.
  expect(await page.locator('a.tile').first().getAttribute('href')).toMatch(/^\/profile\?mode=work&userId=[0-9a-f]{24}&t=\d+$/);

  // First no answer, then a 502: both have to give the same message and leave the button usable
  // for the third try.
  app.backend.faults.set('/auth/logout', { hang: true }, 1);
  await page.tap('#krLogoutBtn');
  await app.until(() => app.dialogs.texts.length === 1);
  app.backend.faults.set('/auth/logout', { status: 502 }, 1);
  await page.tap('#krLogoutBtn');
  await app.until(() => app.dialogs.texts.length === 2);
  expect(new Set(app.dialogs.texts)).toEqual(new Set(["Couldn't sign you out: the platform isn't answering. Try again."]));
  await page.tap('#krLogoutBtn');
  await page.waitForURL(/\/login\?t=/);
  // The version is taken out because it belongs to the device and not to a person. The vault's
  // mode comes from the address opened above.
  const { kr_app_version: _, ...left } = await page.evaluate(() => ({ ...localStorage }) as Record<string, string>);
  expect(left).toEqual({ ...own, korvelVaultMode: 'work' });
  await app.open('/original-feed-preview');
  await page.waitForSelector('.postcard');
  expect(await page.locator('[data-can-manage="1"]').count()).toBe(0);
  // Clearing the browser isn't enough: the platform must no longer know the session either.
  expect(await page.evaluate(async () => (await fetch('/api/whoami')).status)).toBe(401);
});

test('one step back leaves the vault; a session that has ended leaves nobody’s tools, and leads to the sign-in', async ({ app }) => {
  const { page } = app;
  await signIn(app);
  await page.waitForSelector('[data-can-manage="1"]');
  await app.open('/vault');
  await page.waitForSelector('.notifRow');
  // Brings every frame into view so that it loads. A navigation inside a frame could add a step to
  // the history, and one Back would then not leave the vault.
  for (const frame of await page.locator('iframe').all()) await frame.scrollIntoViewIfNeeded();
  await app.pass(2);
  await page.goBack();
  await page.waitForSelector('[data-can-manage="1"]');
  expect(new URL(page.url()).pathname).toBe('/feed');

  // Another page signs out, and Back finds this one as it was.
  const session = await page.evaluate(async () => {
    // Copied before the clearing, so that the ended session can be put back further down.
    const kept = { ...localStorage } as Record<string, string>;
    await fetch('/auth/logout', { method: 'POST', headers: { Authorization: `Bearer ${kept['token']}` } });
    localStorage.clear();
    return kept;
  });
  const loadedAgain = page.waitForEvent('load');
  // `persisted` marks a page restored from the back/forward cache, whose scripts don't start over.
  // The page must load itself again to drop the tools of whoever left.
  await page.evaluate(() => window.dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
  await loadedAgain;
  await page.waitForSelector('.postcard');
  expect(await page.locator('[data-can-manage="1"]').count()).toBe(0);

  // The token is back in storage but has ended on the platform, so the vault must lead to the
  // sign-in rather than trust it.
  for (const [key, text] of Object.entries(session)) await app.store(key, text);
  await page.goto(new URL('/vault', page.url()).href);
  await page.waitForURL(/\/login\?t=/);
});

test('a channel shows what its creator posted and reshared', async ({ app }) => {
  const { page } = app;
  await app.open('/feed');
  const author = await page.locator('.postcard-author', { hasText: 'Ines Hart' }).first().getAttribute('href');
  const userId = new URL(author!, page.url()).searchParams.get('userId')!;
  await app.open(`/channel/${userId}?mode=social`);
  expect(new URL(page.url()).pathname).toBe('/channel');
  await page.waitForSelector('.channelPost');
  expect(await page.innerText('#topTitle')).toBe('Ines Hart (invented) Channel');
  const [tiles, cards] = [await page.locator('.mediaTile').allInnerTexts(), await page.locator('.channelPost p').allInnerTexts()];
  expect(cards).toContain('Going there next week.');
  // A reshare gets no media tile of its own, so the picture is listed once, under the original's
  // title.
  expect(tiles).not.toContain('Reshared: above the fog');
  expect(tiles).toContain('Above the fog');
  await app.screenshot('room-channel');
  await app.open('/channel');
  expect(await page.innerText('#channelFeed')).toBe('Missing channel user.');
  expect(await page.innerText('h1')).toBe("This channel doesn't exist.");
  // A missing id and an unknown one give different messages but the same heading.
  await app.open(`/channel?userId=nobody`);
  await page.getByText('Channel load failed: channel_not_found').waitFor();
  expect(await page.innerText('h1')).toBe("This channel doesn't exist.");
  await page.getByText('Back to the feed').tap();
  await page.waitForURL(/\/feed$/);
});
