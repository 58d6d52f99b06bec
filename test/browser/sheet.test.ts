import { expect } from 'vitest';
import { test } from '../kit/test.ts';

test('Back closes a sheet, and a sheet closed by hand costs no step back', async ({ app }) => {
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
  await page.goBack();
  expect(page.url()).toContain('profile');
});
