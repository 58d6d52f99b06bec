import { expect } from 'vitest';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };
const told = (app: App) => app.page.evaluate(() => document.querySelector('#kt-toast')?.textContent ?? '');
const open = async (app: App, screen: string) => {
  await app.page.tap(`#kt-bottom-nav [data-nav="${screen}"]`);
  await app.pass(1);
};

test('messages open only behind the passphrase, spoken or typed', async ({ app }) => {
  const { page } = app;
  const overlay = page.locator('#kt-msg-auth-overlay');
  const center = page.locator('#kt-message-list a');
  await app.open('/kt2');
  await open(app, 'profile');
  await app.screenshot('one-page-profile');
  await page.getByText('Messaging Center').first().tap();
  await overlay.locator('input').fill('open sesame');
  await overlay.getByText('Continue').tap();
  await overlay.locator('input').fill('open sesame');
  await overlay.getByText('Set Password').tap();
  await center.waitFor();
  await page.tap('[data-action="message-center-close"]');

  await page.getByText('Messaging Center').first().tap();
  await app.pass(4);
  await app.phone.say('close sesame');
  await app.until(() => overlay.locator('input').isVisible());
  expect(await center.isVisible()).toBe(false);
  await overlay.getByText('Cancel').tap();

  await page.getByText('Messaging Center').first().tap();
  await app.pass(4);
  await app.phone.say('Open Sesame');
  await app.until(() => center.isVisible());
  await app.screenshot('one-page-messages');
});

test('each switch does what it says', async ({ app }) => {
  const [route] = await app.routes(HERE, WORK);
  await app.open('/kt2');
  await app.drive(standAt(HERE, 2));
  await open(app, 'settings');
  await app.screenshot('one-page-settings');
  const box = (name: string) => app.page.locator(`.kt-screen input[data-setting="${name}"]`);
  expect(await box('voice_guidance').isChecked()).toBe(true);
  await box('voice_guidance').tap();
  await box('avoid_highways').tap();
  expect(await app.stored('kt2.navigation.settings.v1')).toMatchObject({ avoidHighways: true });
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ avoidHighways: true, voiceGuidance: false });
  await app.open('/kt2');
  await open(app, 'settings');
  expect(await box('voice_guidance').isChecked()).toBe(false);
  expect(await box('avoid_highways').isChecked()).toBe(true);

  await open(app, 'map');
  const asked = app.page.waitForRequest(/korvel-tambo\/route$/);
  await app.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), WORK);
  expect((await asked).postDataJSON().context.preferences).toMatchObject({ avoidHighways: true });
  await app.pass(3);
  const { heard } = await app.drive(driveAlong(route!).slice(0, 60));
  expect(heard.filter(({ text }) => /turn|left|right/i.test(text))).toEqual([]);
});

test('music gives way to a turn, and comes back', async ({ app }) => {
  await app.open('/kt2');
  await app.pass(3);
  const gives = () => app.page.evaluate(() => window.KT2!.audioFocus!.hasFocus('navigation'));
  expect(await gives()).toBe(false);
  await app.page.evaluate(() => window.ktSpeakOnce!('Turn left onto Beacon Street.'));
  await app.until(gives);
  await app.until(async () => !(await gives()), 10);
});

test('a place saved by name alone leads to its route', async ({ app }) => {
  await app.open('/kt2');
  await app.drive(standAt(HERE, 2));
  await open(app, 'profile');
  await app.page.tap('[data-action="profile-edit"]');
  await app.page.fill('#kt-sp-name', 'Tanner Court');
  await app.page.tap('#kt-sp-save');
  await app.screenshot('one-page-saved');
  await app.page.getByText('Tanner Court').first().tap();
  await app.until(() => app.page.isVisible('#kt-route-picker'));
  expect(await told(app)).not.toMatch(/Could not|needs/);
});
