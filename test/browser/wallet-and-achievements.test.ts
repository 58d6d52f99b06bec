/*
 * Checks that the wallet and the achievements show known figures and say so when a figure is
 * unknown. Answers are put in place at the browser's network layer, and the page is opened again
 * or brought back into view to make it ask for them. What matters is the difference between a true
 * zero, a missing value and a failed request.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

const PHONE = 'ktd-abcdefgh-12345678';
const balances = async ({ page }: App) => [
  await page.innerText('#zantoBalance'),
  await page.innerText('#zantoStatus'),
  await page.innerText('#zantoLifetime'),
  await page.innerText('#roadBalance'),
];
/**
 * Matches just the requests for this device id. A later route for the same address goes before an
 * earlier one, so calling this again changes the answer.
 */
const answer = (app: App, path: string, body: object) =>
  app.page.route(`**/api/korvel-tambo/${path}/balance?deviceId=${PHONE}`, (route) => route.fulfill({ json: body }));

test('the wallet shows each balance, or why there is none', async ({ app }) => {
  await app.open('/korvel-tambo-shell/wallet');
  expect(await balances(app)).toEqual(['0', 'Sign in to see your balance.', '--', '0']);

  // An id of blanks counts as none, and the page goes on to the other key. The text changes from
  // signing in to a missing link.
  await app.store('kt_device_id', '  ');
  await app.store('deviceId', PHONE);
  await app.open('/korvel-tambo-shell/wallet');
  expect(await balances(app)).toEqual(['0', 'No linked Korvel Room wallet yet.', '--', '0']);

  await answer(app, 'tokens', { ok: true, balance: 1234.567, lifetimeEarned: 2000 });
  await answer(app, 'road-tokens', { ok: true, balance: 30 });
  await app.open('/korvel-tambo-shell/wallet');
  expect(await balances(app)).toEqual(['1,234.57', 'Linked to your Korvel ecosystem account.', '2,000', '30']);

  await answer(app, 'tokens', { ok: false, error: 'busy' });
  // Out of a pocket the phone asks again, and what it knows stays.
  const asked = app.page.waitForResponse('**/road-tokens/*');
  // The wait for the answer was begun before this event, or a quick answer could be missed.
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await asked;
  expect(await balances(app)).toEqual(['1,234.57', 'Linked to your Korvel ecosystem account.', '2,000', '30']);
  // A fresh page has no earlier balance to keep, so the same failure now shows as one.
  await app.open('/korvel-tambo-shell/wallet');
  expect(await balances(app)).toEqual(['0', 'Balance unavailable right now.', '--', '30']);
});

test('achievements claim only what has been driven', async ({ app }) => {
  await app.open('/korvel-tambo-shell/achievements');
  // [^] also matches line breaks, which a dot doesn't. Without an id the figures are dashes and
  // not zeros.
  expect(await app.page.innerText('#goals')).toMatch(/-- \/ 1,000 miles[^]*-- \/ 30 days[^]*-- \/ 50 places[^]*-- \/ 100 trips/);
  await app.store('kt_device_id', PHONE);
  await app.page.route('**/api/korvel-tambo/stats?*', (route) => route.fulfill({ json: { ok: true, stats: { milesDriven: 1000.2, totalTrips: 60 } } }));
  await app.open('/korvel-tambo-shell/achievements');
  // 1000.2 miles reach the goal of 1,000. Days and places are absent from the answer and stay
  // unknown.
  expect(await app.page.innerText('#goals')).toMatch(/✓ Completed[^]*-- \/ 30 days[^]*-- \/ 50 places[^]*60 \/ 100 trips/);
});
