/*
 * Drives the settings page in a browser against a test backend and checks that a driver's choice
 * holds in the phone's storage, at the backend and on the pages that act on it. State is put into
 * storage or the backend first and a page is opened afterwards, since the page picks that state up
 * as it loads. Then come the taps, and the toast, the stored values and the requests noted by the
 * backend are read back. Delays, refusals and faults are set between these steps, so their order
 * decides what a test shows.
 */
import { expect, vi } from 'vitest';
import { NETWORK_HEADER } from '../../gateway/networks.ts';
import { prepareLine } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong } from '../../lib/route/route-progress.ts';
import { type App, driveAlong, test } from '../kit/test.ts';

const SETTINGS = '/korvel-tambo-shell/settings';
const DRIVER = 'ktd-abcdefgh-12345678';
const HERE = { lat: 42.3598, lng: -71.036 };
const THERE = { name: 'Harbor Cafe', lat: 42.3598, lng: -71.018 };

/**
 * The device id has to be stored before the first page opens, so that the page and
 * `backendSettings` speak of the same driver.
 */
async function openFromMap(app: App): Promise<void> {
  await app.store('kt_device_id', DRIVER);
  await app.open('/kt');
  await app.page.tap('#ktSettingsBtn');
  await app.arrive(SETTINGS);
}

/**
 * Asks the backend from the test itself, past the page, so the reply is not what the phone
 * remembers. Without a body it is a GET, and JSON.stringify(undefined) then leaves the request
 * with none.
 */
const call = async ({ backend }: App, path: string, body?: unknown, network = ''): Promise<unknown> =>
  (
    await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json', [NETWORK_HEADER]: network },
      body: JSON.stringify(body),
    })
  ).json();
const backendSettings = (app: App) => call(app, `/profile/settings?deviceId=${DRIVER}`);
/**
 * It does not matter who sent them: a settings POST made through `call` is in here beside those of
 * the page.
 */
const pushes = ({ backend }: App) => backend.faults.received.filter(({ method, path }) => path === '/profile/settings' && method !== 'GET');
const switchedOn = ({ page }: App) => page.locator('[role="switch"].on').evaluateAll((toggles) => toggles.map(({ id }) => id));

test('switches hold on the phone and at the backend, and the route picker and the map page follow them', async ({ app }) => {
  await openFromMap(app);
  const initial = ['sn-voiceGuidance', 'sn-speedLimitAlerts', 'sn-laneGuidance', 'sn-announceTraffic', 'se-voiceGuidance', 'se-hazard'];
  expect(await switchedOn(app)).toEqual(initial);
  expect(await app.stored('kt_nav_settings_v1')).toBeNull();

  const notice = app.page.locator('#ktToast.show');
  await app.page.tap('#sn-laneGuidance');
  expect(await notice.innerText()).toBe('Saved — not active yet');
  for (const id of ['sn-avoidHighways', 'sn-allowTolls', 'se-korvelEyeAwareness']) await app.page.tap(`#${id}`);
  expect(await notice.innerText()).toBe('Saved');
  await app.page.selectOption('#se-voice-select', 'direct');
  expect(await notice.innerText()).toBe('Voice style: direct');
  await app.until(() => pushes(app).length > 0);
  // One more second gives a second push time to show up. Three navigation switches were changed,
  // yet they have to arrive together in one request.
  await app.pass(1);
  expect(pushes(app)).toHaveLength(1);
  // What the driver has left alone is no wish of theirs.
  expect(await backendSettings(app)).toEqual({ ok: true, navSettings: { avoidHighways: true, allowTolls: true, laneGuidance: false } });

  await app.open(SETTINGS);
  expect(await switchedOn(app)).toEqual(expect.arrayContaining(['sn-avoidHighways', 'sn-allowTolls', 'se-korvelEyeAwareness']));
  expect(await app.page.inputValue('#se-voice-select')).toBe('direct');

  await app.store('kt_route_picker_state_v1', { destination: THERE });
  await app.open('/korvel-tambo-shell/route-picker');
  await app.phone.moveTo(HERE);
  const asked = () => app.backend.faults.received.filter(({ path }) => path === '/route');
  await app.until(() => asked().length > 0);
  expect(asked()[0]!.body).toMatchObject({ context: { preferences: { avoidHighways: true, allowTolls: true, preferScenic: false } } });

  const [route] = await app.routes(HERE, THERE);
  await app.store('kt_route_state', { active: true, startedAt: 1, destination: THERE, selectedRoute: route });
  await app.open('/kt');
  await app.until(() => app.page.evaluate(() => document.body.classList.contains('kt-eye-live')));
});

test('a change is lost neither to an older reply nor to a page that is left at once', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await call(app, '/profile/settings', { deviceId: DRIVER, navSettings: { allowTolls: false, preferScenic: true, voiceGuidance: false } });
  // The delay holds the reply back long enough for the tap to come first, which makes the reply's
  // allowTolls: false the older word.
  await app.phone.delayReplies({ '/profile/settings': 5 });
  await app.open(SETTINGS);
  await app.page.tap('#sn-allowTolls');
  // preferScenic is on at the backend and off by default, so its switch turning on shows that the
  // late reply has been taken in.
  await app.until(async () => (await switchedOn(app)).includes('sn-preferScenic'));
  // Three cases in one: allowTolls keeps the tap against the reply's false, preferScenic comes
  // from the reply, and voiceGuidance stays true although the backend holds false.
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ allowTolls: true, preferScenic: true, voiceGuidance: true });

  await app.pass(1);
  await app.page.tap('#sn-avoidHighways');
  // Leaving follows the tap with no wait between, so the push has to outlive the page. The backend
  // is polled afterwards because the push may get there after the map has opened.
  await app.page.tap('[data-target="/kt"]');
  await app.arrive('/kt');
  await expect.poll(() => backendSettings(app)).toMatchObject({ navSettings: { avoidHighways: true, allowTolls: true } });
});

test('a change that did not reach the backend is not undone by the next page', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await call(app, '/profile/settings', { deviceId: DRIVER, navSettings: { allowTolls: true } });
  await app.open(SETTINGS);
  // The tap below flips whatever is shown. allowTolls is off by default, so without this wait it
  // could be switched on instead of off.
  await app.until(async () => (await switchedOn(app)).includes('sn-allowTolls'));
  app.backend.faults.set('/profile/settings', { status: 503 });
  await app.page.tap('#sn-allowTolls');
  // The seeding POST is the first entry, so more than one means that the page has tried its own
  // push and met the 503.
  await app.until(() => pushes(app).length > 1);
  app.backend.faults.clear();
  for (const page of ['/korvel-tambo-shell/profile', SETTINGS]) {
    await app.open(page);
    await app.pass(1);
    expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ allowTolls: false });
  }
  // Keeping false on the phone is not enough: one of the page loads has to send it again, now that
  // the fault is gone.
  expect(await backendSettings(app)).toMatchObject({ navSettings: { allowTolls: false } });
});

test('a change that the phone can not keep is not called saved', async ({ app }) => {
  await app.open(SETTINGS);
  await app.phone.refuseToStore('kt_nav_settings_v1');
  await app.page.tap('#sn-avoidHighways');
  expect(await app.page.innerText('#ktToast')).toContain('Not saved');
  expect(await switchedOn(app)).not.toContain('sn-avoidHighways');
  await app.phone.refuseToStore('kt_korvel_eye_settings_v1');
  await app.page.selectOption('#se-voice-select', 'direct');
  expect(await app.page.inputValue('#se-voice-select')).toBe('korvel');
});

test('permissions are asked for, and show what the driver answered', async ({ app }) => {
  await app.open(SETTINGS);
  // '…' stands on the button while the question is open, so the texts are read once it has gone.
  // The toast is read right after, which ties it to this answer.
  const answerTo = async (kind: string) => {
    const button = app.page.locator(`#perm-${kind}`);
    await button.tap();
    await app.until(async () => (await button.innerText()) !== '…');
    return [await button.innerText(), await app.page.innerText('#ktToast')];
  };
  await app.phone.refuse('camera', 'position');
  expect(await answerTo('camera')).toEqual(['BLOCKED', 'camera blocked — check browser settings']);
  expect(await answerTo('location')).toEqual(['BLOCKED', 'location blocked — check browser settings']);
  await app.phone.refuse();
  await app.phone.moveTo(HERE);
  expect(await answerTo('camera')).toEqual(['ACTIVE', 'camera permission granted']);
  expect(await answerTo('location')).toEqual(['ACTIVE', 'location permission granted']);
  expect(await answerTo('media')).toEqual(['ACTIVE', 'Media access enabled']);
  expect((await answerTo('contacts'))[0]).toBe('NOT AVAILABLE');
  expect(app.dialogs.texts).toEqual([expect.stringContaining('Contact sync requires Chrome on Android.')]);
  expect(await app.stored('kt_permissions')).toMatchObject({ camera: 'granted', location: 'granted', media: 'granted', contacts: 'unavailable' });
});

test('where Safari has no notifications nobody is said to have blocked them, and what was allowed once stays so', async ({ app }) => {
  // An init script runs before the page's own code on each load, so the page finds the
  // notifications missing from its start. The query answers prompt for the camera too, which must
  // not outweigh the stored granted.
  await app.page.addInitScript(() => {
    Reflect.deleteProperty(window, 'Notification');
    Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' });
    navigator.permissions.query = async () => Object.assign(new EventTarget() as PermissionStatus, { state: 'prompt' });
  });
  await app.store('kt_permissions', { camera: 'granted', notifications: 'denied' });
  await app.open(SETTINGS);
  await app.pass(1);
  const texts = () => app.page.locator('#perm-camera, #perm-microphone, #perm-notifications').allInnerTexts();
  // Sorting makes the check independent of where the buttons stand. The microphone is the one with
  // no stored entry.
  expect((await texts()).sort()).toEqual(['ACTIVE', 'NOT AVAILABLE', 'TAP TO ENABLE']);
  await app.page.tap('#perm-notifications');
  await app.pass(1);
  expect((await texts()).sort()).toEqual(['ACTIVE', 'NOT AVAILABLE', 'TAP TO ENABLE']);
});

test('drivers hear the name that they have given themselves', async ({ app }) => {
  await app.store('kt_user_profile', { firstName: 'Ada', displayName: 'Ada', email: 'ada@example.com' });
  await app.store('kt_user_profile_v1', { displayName: 'Ada', email: 'ada@example.com' });
  await openFromMap(app);
  const { page } = app;
  const save = async (name: string) => {
    await page.fill('#epDisplayName', name);
    await page.tap('#epSaveBtn');
    await page.locator('#epSaveBtn:enabled').waitFor();
    return page.innerText('#epStatus');
  };
  await page.getByText('Edit Profile').first().tap();
  expect(await page.inputValue('#epFirstName')).toBe('Ada');
  expect(await page.inputValue('#epEmail')).toBe('ada@example.com');
  await app.screenshot('settings-profile');

  await save('  ');
  expect(app.dialogs.texts).toEqual(['Display name cannot be empty.']);
  // The last argument spends the fault on one request, so the third save gets through with no
  // clear.
  app.backend.faults.set('/driver-profile/update', { refuse: 'name_taken' }, 1);
  expect(await save('Countess')).toBe('Error: name_taken');
  app.backend.faults.set('/driver-profile/update', { garbled: true }, 1);
  expect(await save('Countess')).toBe('Network error.');
  expect(await app.stored('kt_user_profile_v1')).toMatchObject({ displayName: 'Ada' });
  expect(await save(' Countess ')).toBe('Profile updated!');
  await app.pass(2);
  expect(await page.isVisible('#editProfileModal')).toBe(false);
  // A closed sheet takes its step back out of the history.
  await page.waitForFunction(() => !history.state?.sheet);
  // The profile comes back from the backend with every visit.
  await app.open(SETTINGS);
  expect(await app.stored('kt_user_profile')).toMatchObject({ displayName: 'Countess', firstName: 'Ada' });

  const [route] = await app.routes(HERE, THERE);
  const line = prepareLine(route!.geometry!.coordinates!);
  const hazard = pointAlong(line, lengthOf(line) / 2);
  const report = { type: 'pothole', ...hazard, evidenceImage: 'data:image/png;base64,aaaa' };
  const { hazardId } = (await call(app, '/community-hazards', report)) as { hazardId: string };
  // Somebody who drove past yesterday, too, agrees, which makes it sure enough to call the driver by name.
  const witness = 'ktd-who-drove-past-it';
  // Only Date is faked, so the requests still run on real timers. The two positions are 0.01° of
  // latitude apart, about 1.1 km, and the clock moves on 60 seconds between them, which makes some
  // 67 km/h, a believable drive.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 24 * 3_600_000 });
  for (const lat of [42.35, 42.36]) {
    await call(app, `/road/speed-limit?lat=${lat}&lng=-71&speed=30&deviceId=${witness}`);
    vi.advanceTimersByTime(60_000);
  }
  vi.useRealTimers();
  // The report went out with an empty network, so this confirmation comes from a different one. By
  // now the clock is real again, a day after the witness's drive.
  await call(app, `/community-hazards/${hazardId}/confirm`, { deviceId: witness }, 'another network');
  await app.store('kt_route_state', { active: true, startedAt: 1, destination: THERE, selectedRoute: route });
  await app.open('/kt?nav=1');
  await app.pass(2);
  const { heard } = await app.drive(driveAlong(route!));
  expect(heard.filter(({ text }) => /^Countess, .*pothole/i.test(text))).toHaveLength(1);
});

test('the memory of the Eye is cleared only when the driver agrees', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_eye_memory', ['a red truck']);
  await app.open(SETTINGS);
  const cleared = () => app.backend.faults.received.filter(({ path }) => path === '/korvel-eye/memory/clear');
  await app.page.tap('#clearEyeMemory');
  expect([await app.stored('kt_eye_memory'), cleared()]).toEqual([['a red truck'], []]);
  app.dialogs.answer(true);
  await app.page.tap('#clearEyeMemory');
  expect(await app.stored('kt_eye_memory')).toBeNull();
  // The phone's copy is gone by the time it is read above, but the request may still be under way,
  // hence the poll.
  await expect.poll(() => cleared().map(({ body }) => body)).toEqual([{ deviceId: DRIVER }]);
});
