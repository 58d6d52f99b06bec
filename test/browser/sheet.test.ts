/*
 * Checks how a sheet fits into the browser's history and the focus order, and that it opens at its
 * top. An open sheet holds a history step of its own, marked by history.state.sheet, and closing
 * it has to take that step back. The first test walks through one history from start to end, so a
 * step left behind early on would spoil the last Back.
 */
import { expect } from 'vitest';
import { test } from '../kit/test.ts';

test('Back and Escape close a sheet, and a sheet closed by hand costs no step back', async ({ app }) => {
  const { page } = app;
  const sheet = page.locator('#editProfileModal');
  const open = () => page.getByText('Edit Profile').first().tap();
  await app.open('/korvel-tambo-shell/profile');
  await app.open('/korvel-tambo-shell/settings');

  await open();
  await page.goBack();
  await sheet.waitFor({ state: 'hidden' });
  expect(page.url()).toContain('settings');

  await open();
  await page.tap('#editProfileModal [data-close]');
  await sheet.waitFor({ state: 'hidden' });
  await page.waitForFunction(() => !history.state?.sheet);

  await open();
  // More than the sheet and the bar have to stop at.
  for (let i = 0; i < 15; i += 1) {
    await page.keyboard.press('Tab');
    expect(await page.evaluate(() => document.activeElement!.closest('.kt-section')), 'the page behind the sheet').toBe(null);
  }
  // Tabbing may have left the page for the browser's bar, so focus goes back into the sheet for
  // Escape to reach it.
  await page.locator('#epFirstName').focus();
  await page.keyboard.press('Escape');
  await sheet.waitFor({ state: 'hidden' });
  await page.waitForFunction(() => document.activeElement!.id === 'openEditProfile' && !history.state?.sheet);

  // Loaded again, the page has no sheet open that Back could close.
  await open();
  // history.state outlives a reload while the open sheet does not, so the page has to clear the
  // mark itself.
  await page.reload();
  await page.waitForFunction(() => !history.state?.sheet);

  // Nor does one that was open when the driver went on to another page stand in the way, Back or Forward.
  await open();
  await app.open('/korvel-tambo-shell/garage');
  await page.goBack();
  await page.waitForFunction(() => location.pathname.endsWith('settings') && !history.state?.sheet);
  await page.evaluate(() => history.forward());
  await page.waitForURL('**/garage');
  await page.goBack();
  await page.waitForFunction(() => location.pathname.endsWith('settings') && !history.state?.sheet);

  await page.goBack();
  expect(page.url()).toContain('profile');
});

test('a sheet opens at its top, however far it was scrolled before', async ({ app }) => {
  await app.open('/korvel-tambo-shell/garage');
  const scrolled = () => app.page.evaluate(() => document.querySelector('dialog[open] > *')!.scrollTop);
  await app.page.tap('text=Add Your First Vehicle');
  await app.page.locator('text=Save Vehicle').scrollIntoViewIfNeeded();
  // Without a real scroll first, the 0 at the end would prove nothing.
  expect(await scrolled()).toBeGreaterThan(100);
  await app.page.keyboard.press('Escape');
  await app.page.tap('text=Add Your First Vehicle');
  expect(await scrolled()).toBe(0);
});
