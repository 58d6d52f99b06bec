/*
 * Checks who the profile page takes the driver for, and how photo and preferences are kept in step
 * between phone and backend. Most tests first put a profile on both sides, then change one side,
 * make the backend fail or slow it down, and open the page again to see which side wins. Requests
 * made directly to the backend play the part of another phone or read back what the page has sent.
 * Faults stay set across page loads until they are cleared, so their order matters.
 */
import { expect } from 'vitest';
import { picture } from '../kit/picture.ts';
import { type App, test } from '../kit/test.ts';

const PROFILE = '/korvel-tambo-shell/profile';
const DRIVER = 'ktd-abcdefgh-12345678';
/**
 * The first name and the display name differ, so the header shows which of them it uses.
 */
const ADA = { firstName: 'Ada', displayName: 'Countess', bio: 'Slow is smooth', signedUp: true };

/**
 * With a body this is a POST carrying the driver's id inside it; without one it is a GET with the
 * id in the query, since fetch refuses a GET that has a body.
 */
const call = async ({ backend }: App, path: string, body?: object): Promise<unknown> =>
  (
    await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}${body ? '' : `?deviceId=${DRIVER}`}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json' },
      body: body && JSON.stringify({ deviceId: DRIVER, ...body }),
    })
  ).json();

/** A driver whom phone and backend both know. */
async function signUp(app: App, profile: object = ADA): Promise<void> {
  // The phone is given ADA whatever the argument says; only the backend gets the profile passed
  // in. A test can thus let the backend know something that the phone has yet to learn.
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile', ADA);
  await call(app, '/driver-profile', profile);
}

/**
 * The visibility checks and the count answer at once without waiting, so the page must have
 * settled when this is called.
 */
const header = async ({ page }: App) => ({
  name: await page.innerText('#profileName'),
  motto: await page.innerText('#profileMotto'),
  verified: await page.isVisible('#profileVerified'),
  signUpCard: await page.isVisible('#signupCard'),
  gates: await page.locator('.kt-gate-overlay').count(),
});
const SIGNED_OUT = { name: 'Your Name', motto: 'Your driving motto...', verified: false, signUpCard: true, gates: 3 };
const SIGNED_UP = { name: 'Countess', motto: 'Slow is smooth', verified: true, signUpCard: false, gates: 0 };

/**
 * Reads only the first text node of each label, so further text inside the same span stays out.
 * The names come in page order, not in the order of switching.
 */
const switchedOn = ({ page }: App) => page.locator('.kt-toggle.on > span').evaluateAll((names) => names.map((name) => name.firstChild!.textContent));
/**
 * An image reports a width and height of 0 until it has loaded; decode waits for that, and rejects
 * if the picture is broken.
 */
const photoSize = ({ page }: App, selector: string) =>
  page.locator(selector).evaluate((image: HTMLImageElement) => image.decode().then(() => [image.naturalWidth, image.naturalHeight]));

test('a new driver sees what signing up unlocks, and every way leads there', async ({ app }) => {
  // Each way starts from a freshly opened page, as the tap before it has led off to the sign-up.
  for (const way of ['#signupCard >> text=Sign Up', '#placesGate .kt-gate-overlay', '#avatarEditBtn', '[aria-label="New post"]']) {
    await app.open(PROFILE);
    expect(await header(app)).toEqual(SIGNED_OUT);
    await app.page.tap(way);
    await app.arrive('/korvel-tambo-shell/signup');
  }
  await app.open(PROFILE);
  await app.screenshot('profile-signed-out');
  await app.page.tap('[aria-label="Settings"]');
  await app.arrive('/korvel-tambo-shell/settings');
  expect(new URL(app.page.url()).searchParams.get('from')).toBe('profile');
});

test('the backend decides who has signed up, and without a connection drivers stay who they are', async ({ app }) => {
  await signUp(app);
  await app.open(PROFILE);
  expect(await header(app)).toEqual(SIGNED_UP);
  await app.screenshot('profile-signed-up');

  // An error is no verdict on the driver, so what the phone has stored must still hold.
  app.backend.faults.set('/driver-profile', { status: 503 });
  await app.open(PROFILE);
  expect(await header(app)).toEqual(SIGNED_UP);

  app.backend.faults.clear();
  // Only the backend is told. The phone still holds a signed-up profile, which has to give way to
  // a proper answer.
  await call(app, '/driver-profile', { signedUp: false });
  await app.open(PROFILE);
  expect(await header(app)).toEqual(SIGNED_OUT);

  // Here the backend does answer, but has no such driver. The signed-up profile is stored again so
  // that the unknown id alone decides.
  await app.store('kt_device_id', 'ktd-unknown-12345678');
  await app.store('kt_user_profile', ADA);
  await app.open(PROFILE);
  expect(await header(app)).toEqual(SIGNED_OUT);
});

// Nothing is stored under the page's own key or sent to the backend beforehand. The full name from
// the shared record fills both first and display name and is not split, so the last name stays
// empty.
test('a name in the shared record counts as a sign-up', async ({ app }) => {
  await app.store('kt_device_id', DRIVER);
  await app.store('kt_user_profile_v1', { displayName: 'Ada King', email: 'ada@example.com' });
  await app.open(PROFILE);
  expect(await app.stored('kt_user_profile')).toEqual({
    firstName: 'Ada King',
    lastName: '',
    displayName: 'Ada King',
    email: 'ada@example.com',
    bio: '',
    signedUp: true,
    signedUpAt: expect.any(Number),
  });
});

test('a new photo replaces the old one here and at the backend, where it may arrive with the next visit', async ({ app }) => {
  await signUp(app, { ...ADA, avatarUrl: '/images/korvel-tambo-icon-192.png' });
  await app.open(PROFILE);
  expect(await app.page.getAttribute('#profileAvatar img', 'src')).toBe('/images/korvel-tambo-icon-192.png');

  await app.page.tap('#avatarEditBtn');
  await app.screenshot('profile-photo-sheet');
  // The wait for the file chooser starts before the tap, because an event fired earlier would be
  // missed.
  const choose = async (button: string, file: Parameters<App['page']['setInputFiles']>[1]) => {
    const chooser = app.page.waitForEvent('filechooser');
    await app.page.getByText(button).tap();
    await (await chooser).setFiles(file as never);
  };
  const sheet = app.page.locator('#avatarSheet');
  // Name and type claim a PNG, but the content is none. The emptied file input shows that the page
  // is done with it; the sheet stays open for another try and no photo is stored.
  await choose('Choose From Library', { name: 'notes.png', mimeType: 'image/png', buffer: Buffer.from('no picture') });
  await app.page.waitForFunction(() => !document.querySelector<HTMLInputElement>('#avatarFile')!.value);
  expect(await sheet.isVisible()).toBe(true);
  expect(await app.stored('kt_user_profile')).toMatchObject({ avatarBase64: '' });

  app.backend.faults.set('/driver-profile/avatar', { status: 503 }, 1);
  await choose('Take Photo', await picture(app, 4000, 3000));
  await sheet.waitFor({ state: 'hidden' });
  // The photo is scaled down in proportion: 4000 by 3000 times 0.16 gives 640 by 480.
  expect(await photoSize(app, '#profileAvatar img')).toEqual([640, 480]);
  const photo = await app.page.getAttribute('#profileAvatar img', 'src');
  expect(photo).toMatch(/^data:image\/jpeg/);
  expect(await app.stored('kt_user_profile')).toMatchObject({ avatarBase64: photo });
  // Meanwhile, on another phone of the driver.
  await call(app, '/driver-profile', { displayName: 'Lady Ada' });
  await app.open(PROFILE);
  // The upload failed on the earlier visit, so this one has to make up for it. It must send the
  // photo without putting the old display name back over the one from the other phone.
  await expect.poll(() => call(app, '/driver-profile')).toMatchObject({ profile: { avatarBase64: photo, displayName: 'Lady Ada' } });

  // One chosen on the one-page app is the driver's everywhere, too.
  await app.open('/kt2');
  await app.page.tap('#kt-bottom-nav >> text=Profile');
  const chooser = app.page.waitForEvent('filechooser');
  await app.page.tap('.kt-profile-avatar');
  await (await chooser).setFiles(await picture(app, 200, 300));
  await app.page.getByText('✓ Profile photo updated').waitFor();
  const newer = await app.page.getAttribute('.kt-profile-avatar img', 'src');
  expect(newer).not.toBe(photo);
  await expect.poll(() => call(app, '/driver-profile')).toMatchObject({ profile: { avatarBase64: newer } });

  // Neither the next visit nor one without a connection brings an old one back.
  for (const status of [200, 503]) {
    if (status !== 200) app.backend.faults.set('/driver-profile', { status });
    await app.open(PROFILE);
    expect(await app.page.getAttribute('#profileAvatar img', 'src')).toBe(newer);
  }
  await app.screenshot('profile-photo');
});

test('preferences hold on the phone and at the backend, and leave the other settings alone', async ({ app }) => {
  await signUp(app);
  // The two records name the same things differently: listening mode "active" becomes listen, and
  // personality becomes persona. Voice guidance shows as on because of voiceEnabled, though the
  // navigation settings do not mention it.
  await call(app, '/profile/settings', {
    navSettings: { speedLimitAlerts: false, preferScenic: true },
    eyeSettings: { voiceEnabled: true, listeningMode: 'active', hazardAlerts: false, messagingAlerts: true, personality: 'bold' },
  });
  await app.open(PROFILE);
  expect(await switchedOn(app)).toEqual(['Scenic Routes', 'Voice Guidance']);
  expect(await app.stored('kt_korvel_eye_settings_v1')).toMatchObject({ listen: true, hazard: false, messaging: true, persona: 'bold' });

  await app.page.tap('#togTolls');
  await app.page.tap('#togVoice');
  expect(await switchedOn(app)).toEqual(['Scenic Routes', 'Allow Tolls']);
  // Two switches were tapped, yet the speed limit setting, which was not touched, must survive in
  // what is stored and sent.
  const navSettings = { preferScenic: true, allowTolls: true, voiceGuidance: false, speedLimitAlerts: false };
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject(navSettings);
  await expect.poll(() => call(app, '/profile/settings')).toMatchObject({
    navSettings,
    eyeSettings: { listeningMode: 'active', hazardAlerts: false, personality: 'bold' },
  });
});

test('a preference changed while the backend is slow to answer stays changed', async ({ app }) => {
  await signUp(app);
  await call(app, '/profile/settings', { navSettings: { allowTolls: false, preferScenic: true } });
  await app.phone.delayReplies({ '/profile/settings': 5 });
  await app.open(PROFILE);
  await app.page.tap('#togTolls');
  // Scenic routes are on only in the backend's answer, so seeing them on proves that the late
  // reply has been applied. That reply also says no tolls, and must not undo the tap made before
  // it came.
  await app.until(async () => (await switchedOn(app)).includes('Scenic Routes'));
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ allowTolls: true, preferScenic: true });
});
