import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

const DRIVER = 'ktd-abcdefgh-12345678';

const ask = async ({ backend }: App, path: string): Promise<unknown> =>
  (await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}?deviceId=${DRIVER}`)).json();

test('what was changed in a dead spot reaches the backend from whichever page is opened next', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.open('/kt2');
  app.backend.faults.set('/user/profile/update', { status: 502 });
  await app.page.tap('#kt-bottom-nav >> text=Profile');
  await app.page.fill('input.kt-profile-name', 'Ada');
  await app.page.press('input.kt-profile-name', 'Enter');
  await app.pass(2);
  app.backend.faults.clear();

  await app.open('/korvel-tambo-shell/search-v2');
  await expect.poll(() => ask(app, '/driver-profile')).toMatchObject({ profile: { displayName: 'Ada' } });
  expect(await app.stored('kt_outbox')).toBeNull();
});
