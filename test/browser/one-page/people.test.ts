/*
 * Checks what surrounds a drive on the one page: messages, settings, profile, contacts, music and
 * saved places. The pattern is to change something on a screen, then look at the phone's storage,
 * at what the backend received or now returns, and at the screen after the page has been opened
 * again. Tests with a second phone or another driver speak to the backend directly or write to it
 * from within the page. Backend faults and refused permissions show whether a change waits, is
 * sent later or is taken back.
 */
import { setTimeout } from 'node:timers/promises';
import { expect } from 'vitest';
import { signInWithCode } from '../../../backend/test-backend.ts';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';
import { SAMPLES_A_SECOND, wave } from '../../kit/wave.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };
/** A minute of it. */
const SILENCE = wave(Buffer.alloc(60 * SAMPLES_A_SECOND, 128));
/**
 * Gives an empty string while there is no toast, so it can be polled from the start.
 */
const told = (app: App) => app.page.evaluate(() => document.querySelector('#kt-toast')?.textContent ?? '');
/**
 * Goes by the bottom bar and then lets a second pass for the screen to appear.
 */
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
  // The phrase is typed twice, once to choose it and once to confirm it; the list opens only after
  // the second time.
  await overlay.locator('input').fill('open sesame');
  await overlay.getByText('Continue').tap();
  await overlay.locator('input').fill('open sesame');
  await overlay.getByText('Set Password').tap();
  await center.waitFor();
  await page.tap('[data-action="message-center-close"]');

  await page.getByText('Messaging Center').first().tap();
  // Gives the overlay time to begin listening, so that the spoken phrase isn't lost.
  await app.pass(8);
  await app.phone.say('close sesame');
  // A wrong phrase leads to the field for typing and leaves the list closed.
  await app.until(() => overlay.locator('input').isVisible());
  expect(await center.isVisible()).toBe(false);
  await overlay.getByText('Cancel').tap();

  await page.getByText('Messaging Center').first().tap();
  await app.pass(8);
  // Written with capitals, unlike the phrase that was set: case must not matter for what is
  // spoken.
  await app.phone.say('Open Sesame');
  await app.until(() => center.isVisible());
  await app.screenshot('one-page-messages');
});

test('the Messaging Center lists what was written, and the driver answers without leaving the drive', async ({ app }) => {
  const { page, backend } = app;
  // A body makes it a POST. An empty object counts as one, which is how the connection is accepted
  // further down without anything to say.
  const ask = async (deviceId: string, path: string, body?: object) => {
    const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'Content-Type': 'application/json', 'X-Device-Id': deviceId },
      body: body && JSON.stringify(body),
    });
    return response.json();
  };
  const [ada, ben] = ['ktd-adaadaad-12345678', 'ktd-benbenbe-12345678'];
  for (const [deviceId, displayName] of [[ada, 'Ada'], [ben, 'Ben']]) await ask(deviceId!, '/driver-profile', { deviceId, displayName, signedUp: true });
  await ask(ben, '/ride-posts', { caption: 'Hello' });
  const { posts } = await ask(ada, '/ride-posts-feed');
  // Drivers know each other by the id that the feed shows for a poster and not by the device id,
  // so Ada has to find Ben through his post.
  const benId = posts.find(({ caption }: { caption: string }) => caption === 'Hello').posterId;
  await ask(ada, '/connections', { targetId: benId });
  // In the same way Ben learns Ada's id from her request, and needs it to write to her. The
  // connection is accepted before the message is sent.
  const [{ connectionId, requesterId }] = (await ask(ben, '/connections/incoming')).requests;
  await ask(ben, `/connections/${connectionId}/accept`, {});
  await ask(ben, '/tambo-messages', { senderId: ben, receiverId: requesterId, receiverLabel: 'Ada', body: 'Ice on the bridge' });

  // Makes this phone Ada's. It has to be stored before the page opens, so that the page comes up
  // with her messages.
  await app.store('kt_device_id', ada);
  const [route] = await app.routes(HERE, WORK);
  await app.store('kt_route_state', { active: true, destination: { name: 'Work', ...WORK }, selectedRoute: route, startedAt: Date.now() });
  await app.open('/kt2');
  const track = driveAlong(route!);
  await app.drive(track.slice(0, 20));
  await open(app, 'profile');
  await page.getByText('Messaging Center').first().tap();
  for (const next of ['Continue', 'Set Password']) {
    await page.fill('#kt-msg-auth-overlay input', 'open sesame');
    await page.tap(`#kt-msg-auth-overlay >> text=${next}`);
  }
  await page.getByText('Ice on the bridge').waitFor();
  await app.screenshot('one-page-message-center');
  await page.evaluate(() => void window.KT2!.eyeCommand!('read my messages'));
  await app.until(() => app.heard.some(({ text }) => text === 'Message from Ben. Ice on the bridge'));
  await page.tap('#kt-message-list .msg-unread');
  await page.fill('#chatInput', 'Thanks, Ben');
  await page.press('#chatInput', 'Enter');
  // A bubble that is still being sent is left out, so this waits until the answer has gone
  // through. The comma between the two texts comes from `join`, the one before "Ben" from the
  // message.
  await app.until(async () => (await page.locator('.chat-bubble:not(.sending) p').allInnerTexts()).join() === 'Ice on the bridge,Thanks, Ben');
  // The drive goes on behind the chat, and the strip with the next turn has to stay in view.
  await app.drive(track.slice(20, 25));
  expect(await page.isVisible('#kt-next-turn')).toBe(true);
  await app.screenshot('one-page-chat');
  await page.goBack();
  // Having been opened, the message no longer counts as unread in the list.
  await page.locator('#kt-message-list .kt-list-item:not(.msg-unread)').waitFor();
  await page.goBack();
  // On closing, the list is emptied and not just hidden: what lies behind the passphrase must not
  // remain in the page.
  expect(await page.innerHTML('#kt-message-list')).not.toContain('Ben');
  expect([new URL(page.url()).pathname, await page.isVisible('#kt-message-center')]).toEqual(['/kt2', false]);
});

test('each switch and slider does what it says', async ({ app }) => {
  const [route] = await app.routes(HERE, WORK);
  await app.open('/kt2');
  await app.drive(standAt(HERE, 2));
  await open(app, 'settings');
  await app.screenshot('one-page-settings');
  const settings = await app.page.evaluate(() => {
    const settings = window.KT2!.settings!;
    return [settings.get!('units'), settings.getDrivePrefs!()];
  });
  expect(settings).toEqual(['MPH', { avoid_highways: false, avoid_tolls: false, prefer_scenic: false, avoid_traffic: false }]);
  // A fresh look-up on each use, so it also works after the page has been opened again.
  const box = (name: string) => app.page.locator(`.kt-screen input[data-setting="${name}"]`);
  expect(await box('voice_guidance').isChecked()).toBe(true);
  expect(await box('passive_listening').isChecked()).toBe(false);
  await box('passive_listening').tap();
  expect(await app.page.evaluate(() => window.KT2!.eyeListeningStatus!().enabled)).toBe(true);
  await box('passive_listening').tap();
  expect(await box('passive_listening').isChecked()).toBe(false);
  await app.page.evaluate(() => {
    // A row that the page didn't build itself. The slider is recognised by the text of its label,
    // and its value is stored as the number 40 although an input holds text.
    document.body.insertAdjacentHTML('beforeend', '<label id="row">HUD Brightness <input type="range" value="40" /></label>');
    document.querySelector('#row input')!.dispatchEvent(new Event('input', { bubbles: true }));
    document.querySelector('#row')!.remove();
  });
  expect(await app.stored('kt2.full.settings.v1')).toMatchObject({ hudBrightness: 40 });
  await box('voice_guidance').tap();
  await box('avoid_highways').tap();
  expect(await app.stored('kt2.navigation.settings.v1')).toMatchObject({ avoidHighways: true });
  // The same two choices must also be found on `window.KT2` and, below, under the key
  // `kt_nav_settings_v1`, so the copies can't drift apart.
  const published = await app.page.evaluate(() => {
    const { navSettings, fullSettings } = window.KT2!;
    return { ...navSettings, ...fullSettings };
  });
  expect(published).toMatchObject({ avoidHighways: true, voiceGuidance: false });
  expect(await app.stored('kt_nav_settings_v1')).toMatchObject({ avoidHighways: true, voiceGuidance: false });
  // Opened again, the switches must be set from storage and not from their defaults.
  await app.open('/kt2');
  await open(app, 'settings');
  expect(await box('voice_guidance').isChecked()).toBe(false);
  expect(await box('avoid_highways').isChecked()).toBe(true);

  await open(app, 'map');
  // The wait comes first, as the request may leave as soon as the destination is given.
  const asked = app.page.waitForRequest(/korvel-tambo\/route$/);
  await app.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), WORK);
  expect((await asked).postDataJSON().context.preferences).toMatchObject({ avoidHighways: true });
  await app.pass(3);
  const { heard } = await app.drive(driveAlong(route!).slice(0, 60));
  // Voice guidance was switched off above, so sixty readings along the route bring no line about a
  // turn.
  expect(heard.filter(({ text }) => /turn|left|right/i.test(text))).toEqual([]);
});

test('what a driver wants of routes holds on their other phone and on the other pages, as they said last', async ({ app, otherPhone }) => {
  const email = 'ada@example.com';
  const post = async (body: object) => {
    const headers = { 'Content-Type': 'application/json' };
    const reply = await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/driver-profile/signin`, { method: 'POST', headers, body: JSON.stringify(body) });
    return reply.json();
  };
  // The first phone creates the account by code, the second joins it with the password. Each has
  // its own device id, so only the account links them.
  for (const [i, phone] of [app, otherPhone].entries()) {
    const id = `ktd-phone-${i}-of-ada`;
    if (i) await post({ email, password: 'secret', deviceId: id });
    else await signInWithCode(post, email, 'secret', id);
    await phone.store('kt_device_id', id);
    await phone.store('kt_user_profile', { email, signedUp: true, signedIn: true });
  }
  // From an earlier version, which told nobody.
  await otherPhone.store('kt_settings', { avoid_tolls: false, poi_labels: false });
  const tap = (phone: App, setting: string) => phone.page.tap(`.kt-screen input[data-setting="${setting}"]`);
  const settings = (phone: App) => phone.stored('kt_settings');
  /** Changes leave in their own time, and the next look at them mustn't come first. */
  const arrived = (navSettings: object) =>
    expect.poll(() => app.backend.faults.received.findLast(({ method, path }) => path === '/profile/settings' && method !== 'GET')?.body).toMatchObject({ navSettings });
  await app.open('/kt2');
  await open(app, 'settings');
  for (const setting of ['avoid_tolls', 'avoid_ferries', 'voice_guidance']) await tap(app, setting);
  await app.pass(1);
  // The switch says "avoid" and the account says "allow", so turning `avoid_tolls` on must arrive
  // as `allowTolls: false`.
  await arrived({ allowTolls: false, avoidFerries: true });
  await otherPhone.open('/kt2');
  // The tolls follow the account, although this phone had a value of its own. `poi_labels` stays
  // as it was here, and the voice setting changed on the first phone isn't carried over: the
  // comparison is exact.
  await expect.poll(() => settings(otherPhone)).toEqual({ avoid_tolls: true, avoid_ferries: true, poi_labels: false });
  const asked = otherPhone.page.waitForRequest(/korvel-tambo\/route$/);
  await otherPhone.drive(standAt(HERE, 2));
  await otherPhone.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), WORK);
  // Exact again: only what is switched on goes along with the request.
  expect((await asked).postDataJSON().context.preferences).toEqual({ avoidTolls: true, avoidFerries: true });

  await otherPhone.open('/korvel-tambo-shell/settings');
  await otherPhone.page.tap('#sn-allowTolls');
  await otherPhone.page.tap('#sn-avoidHighways');
  await otherPhone.pass(1);
  // Changed on another page, under other names, and still one and the same setting for the
  // account.
  await arrived({ allowTolls: true, avoidHighways: true });
  // The first phone has been in a pocket meanwhile.
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  // Coming back into view makes the first phone ask again. Tolls are allowed now, so `avoid_tolls`
  // turns false, while the ferries keep what this phone itself had chosen.
  await expect.poll(() => settings(app)).toMatchObject({ avoid_tolls: false, avoid_highways: true, avoid_ferries: true });
  expect(await app.page.isChecked('[data-setting="avoid_highways"]')).toBe(true);
  await otherPhone.page.tap('#sn-avoidHighways');
  await otherPhone.pass(1);
  await arrived({ avoidHighways: false });
  await app.open('/kt');
  // The page at `/kt` keeps its settings under a different key and must arrive at the same
  // choices, including the last change.
  await expect.poll(() => app.stored('kt_nav_settings_v1')).toMatchObject({ allowTolls: true, avoidHighways: false, avoidFerries: true });
});

test('a new name reaches other drivers, though not at once', async ({ app }) => {
  // Only the first attempt fails, so the name has to be kept and sent again when the page is next
  // opened.
  app.backend.faults.set('/user/profile/update', { status: 503 }, 1);
  await app.open('/kt2');
  await open(app, 'profile');
  await app.page.fill('input.kt-profile-name', 'Countess');
  await app.page.press('input.kt-profile-name', 'Enter');
  await app.pass(1);
  const name = () => app.page.evaluate(() => fetch(`/api/korvel-tambo/driver-profile?deviceId=${localStorage.getItem('kt_device_id')}`).then((reply) => reply.json()));
  // Asks for the profile that other drivers get; right after the failure it isn't found there.
  expect(await name()).toMatchObject({ found: false });
  await app.open('/kt2');
  await expect.poll(name).toMatchObject({ profile: { displayName: 'Countess' } });
});

test('a name changed on another phone takes the place of the one typed here, but not of one still to be sent', async ({ app }) => {
  const { page, backend } = app;
  const name = page.locator('input.kt-profile-name');
  const type = async (text: string) => {
    await name.fill(text);
    await name.press('Enter');
    await app.pass(1);
  };
  // Sends the name with the same device id but past the page's own code, so the page knows nothing
  // of it, just as if another phone had done so.
  const changeElsewhere = (displayName: string) =>
    page.evaluate(async (displayName) => {
      const deviceId = localStorage.getItem('kt_device_id');
      const body = JSON.stringify({ deviceId, displayName });
      await fetch('/api/korvel-tambo/driver-profile/update', { method: 'POST', headers: { 'Content-Type': 'application/json' }, body });
    }, displayName);
  const reopen = async () => {
    await app.open('/kt2');
    await open(app, 'profile');
  };
  await reopen();
  await type('Anna Two');
  await changeElsewhere('Anna Three');
  await reopen();
  await expect.poll(() => name.inputValue()).toBe('Anna Three');

  // Two failures: one for the typing and one for the first opening after it. The second opening
  // gets through.
  backend.faults.set('/user/profile/update', { status: 503 }, 2);
  await type('Anna Four');
  await reopen();
  // The backend still has "Anna Three" at this point. A name that waits to be sent must not be
  // overwritten by it.
  expect(await name.inputValue()).toBe('Anna Four');
  await reopen();
  await changeElsewhere('Anna Five');
  // Leaving the profile and coming back is enough to fetch the new name; the page isn't loaded
  // again. Nothing waits to be sent any more, so the one from elsewhere wins.
  await open(app, 'map');
  await open(app, 'profile');
  await expect.poll(() => name.inputValue()).toBe('Anna Five');
});

test('the settings lead to the sign-in, and that back to the map', async ({ app }) => {
  await app.open('/kt2');
  await open(app, 'settings');
  await app.page.getByText('Sign in or change driver').tap();
  await app.arrive('/korvel-tambo-shell/signin');
  // Answered in the browser, so the test needs no account; what matters here is only where the
  // pages lead.
  await app.page.route('**/driver-profile/signin', (route) => route.fulfill({ json: { ok: true, profile: { email: 'ada@example.com' } } }));
  await app.page.fill('#signInEmail', 'ada@example.com');
  await app.page.fill('#signInPassword', 'secret');
  await app.page.tap('#signInButton');
  await app.page.getByText('Signed in!').waitFor();
  await app.pass(1);
  await app.arrive('/kt2');
});

test('the camera that waits for reports goes off with its switch', async ({ app }) => {
  await app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
  await app.open('/kt2');
  // The stream is taken from the video element when the camera is off, so null means off.
  const isOn = () => app.page.locator('#kt-hazard-cam-buffer').evaluate((video: HTMLVideoElement) => video.srcObject !== null);
  await app.until(isOn);
  await open(app, 'settings');
  const box = app.page.locator('.kt-screen input[data-setting="eye_awareness"]');
  await box.tap();
  expect(await isOn()).toBe(false);
  await box.tap();
  await app.until(isOn);

  await box.tap();
  await app.phone.refuse('camera');
  // The permission is set back to an open question, or the page could go by the consent it had
  // before.
  await app.page.evaluate(() => window.KTPermissions!._set('camera', 'prompt'));
  await box.tap();
  await app.until(async () => /Camera permission/.test(await told(app)));
  // The refusal also turns the switch back, so it doesn't claim a camera that isn't running.
  expect(await box.isChecked()).toBe(false);
});

test('the profile shows whom the driver trusts, as the phone knows them, and keeps how to reach the driver', async ({ app }) => {
  const mary = { name: 'Mary McDonald', tel: ['+44 20 7946 0958'], email: [] };
  await app.store('kt_synced_contacts', [mary, { name: 'Ann Lee', tel: ['6175550123'], email: [] }]);
  // Name in small letters and number as digits only, without the plus sign and spaces of the
  // contact above. The two must be recognised as the same person.
  await app.store('kt_trusted_contacts', ['mary mcdonald::442079460958']);
  await app.open('/kt2');
  await open(app, 'profile');
  const summary = app.page.locator('#kt-trusted-summary-list');
  expect(await app.page.evaluate(() => window.KT2!.getTrustedContacts!())).toEqual([mary]);
  expect(await summary.innerText()).toMatch(/Mary McDonald\s+\+44 20 7946 0958/);
  await app.page.getByText('Choose who to trust').tap();
  // Contacts are counted from zero here, so this is Ann Lee.
  await app.page.locator('[data-contact-trust="1"]').tap();
  expect(await summary.innerText()).toContain('Ann Lee');
  expect(await app.page.innerText('#kt-profile-trusted-list')).toContain('+44 20 7946 0958');
  expect(await app.page.textContent('#kt-contacts-summary-meta')).toBe('2 contacts synced · 2 trusted');
  await app.page.getByLabel('Phone', { exact: true }).fill('617 555 0100');
  await app.screenshot('one-page-profile-contacts');
  // No button was pressed after typing the number; it has to be kept all the same.
  await app.open('/kt2');
  expect(await app.page.getByLabel('Phone', { exact: true }).inputValue()).toBe('617 555 0100');
});

test('the Sync Center knows of contacts from other screens, and connects the Room once its driver is signed in there', async ({ app }) => {
  // Until it is there, the page that is opened again isn't shown.
  await app.store('kt_profile_avatar', '/photo.png');
  // This `setTimeout` is Node's and waits a real second, whatever the phone's clock says. The
  // picture holds up the load of the page, which gives the return from the sign-in a moment when
  // the page isn't shown yet.
  await app.page.route('**/photo.png', (route) => setTimeout(1000).then(() => route.fulfill({ path: 'public/images/korvel-tambo-icon-512.png' })));
  await app.store('kt_synced_contacts', [{ name: 'Ann Lee', tel: ['6175550123'], email: [] }]);
  await app.open('/kt2');
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('open the sync center'));
  await app.page.waitForSelector('#kt-sync-center.active');
  const card = (name: string) => app.page.locator('.kt-sync-card', { hasText: name });
  expect(await card('Phone contacts').textContent()).toMatch(/Enabled\s+Connected/);
  // Turning it off changes only the first word: the contacts stay on the phone, so the card still
  // says connected.
  await card('Phone contacts').locator('label').tap();
  expect(await card('Phone contacts').textContent()).toMatch(/Disabled\s+Connected/);
  expect(await app.stored('kt_sync_status')).toMatchObject({ contacts: { note: '1 saved contact(s), sync disabled' } });
  // There is no session yet, so the attempt fails, says why, and offers the way to sign in.
  await card('Korvel Room').locator('.kt-sync-body').tap();
  await app.until(async () => (await told(app)) === 'Korvel Room sync failed: no account is linked. Sign in there first.');
  expect(await card('Korvel Room').textContent()).toMatch(/Enabled\s+Not connected\s+Last sync: Never/);
  await app.page.tap('text=Sign in to Korvel Room');
  await app.arrive('/login');
  await app.page.tap('#people button >> nth=0');
  await app.arrive('/feed');
  await app.page.goBack();
  await app.arrive('/kt2');
  // Nothing is tapped after coming back: the page itself makes up for the attempt that failed.
  await app.until(async () => (await told(app)) === 'Korvel Room connected');
  expect(await card('Korvel Room').innerText()).toMatch(/Connected\s+Last sync: (?!Never)/);
  expect(await card('Korvel Room').innerText()).not.toContain('Sign in');
  // The session outlives the browser, as the Room's own pages do.
  const session = (await app.page.context().cookies()).find(({ name }) => name === 'kr_session');
  // Cookies count in seconds, the clock in milliseconds. One that ends with the browser has an
  // expiry of -1 and would fail here.
  expect(session?.expires).toBeGreaterThan(Date.now() / 1000);
  await app.page.evaluate(() => fetch('/auth/logout', { method: 'POST' }).then(() => {}));
  // With the session over, the next attempt must notice and offer the sign-in again, and not rely
  // on the earlier success.
  await card('Korvel Room').locator('.kt-sync-body').tap();
  await app.until(async () => (await card('Korvel Room').innerText()).includes('Sign in to Korvel Room'));
});

test('music gives way to a turn, and comes back; what can’t be played here is left to whoever else plays', async ({ app }) => {
  await app.open('/kt2');
  await app.pass(3);
  for (const [member, cmd] of [['musicNext', 'next'], ['musicPrev', 'prev'], ['musicPause', 'pause']] as const) {
    // No library is stored, so nothing can be played here. The command is written to storage
    // instead, where another player can find it; the time tells two equal commands apart.
    await app.page.evaluate((name) => window.KT2![name]!(), member);
    expect(await app.stored('kt_music_cmd')).toEqual({ cmd, ts: expect.any(Number) });
  }
  const gives = () => app.page.evaluate(() => window.KT2!.audioFocus!.hasFocus('navigation'));
  expect(await gives()).toBe(false);
  // Navigation holds the audio only while it speaks: it takes it for this line and must give it
  // back within the limit below.
  await app.page.evaluate(() => window.ktSpeakOnce!('Turn left onto Beacon Street.'));
  await app.until(gives);
  await app.until(async () => !(await gives()), 10);
});

test('after a song that is lost, Play tells so again and Next goes past it; one that ends is followed by the next that is there', async ({ app }) => {
  // Only the tracks at even places get a `url`, so "One" and "Short" can be played, "Lost" and
  // "Gone" can't.
  const tracks = ['One', 'Lost', 'Short', 'Gone'].map((title, i) => ({ id: title, title, source: 'local', ...(i % 2 === 0 && { url: `/${title}.wav` }) }));
  await app.page.route('**/*.wav', (route) => {
    // "Short" lasts one second and therefore ends during the test; the others would play for a
    // minute.
    const body = route.request().url().includes('Short') ? wave(Buffer.alloc(SAMPLES_A_SECOND, 128)) : SILENCE;
    return route.fulfill({ body, contentType: 'audio/wav' });
  });
  await app.store('kt_music_library', tracks);
  await app.open('/kt2');
  const call = (member: 'musicPlay' | 'musicNext') => app.page.evaluate((name) => window.KT2![name]!(), member);
  const state = () => app.page.evaluate(() => window.KT2!.musicGetState!());
  await call('musicPlay');
  await expect.poll(state).toEqual({ playing: true, trackName: 'One' });
  for (const member of ['musicNext', 'musicPlay'] as const) {
    // The toast is emptied first, or the message from the first round would satisfy the second
    // without being told again.
    await app.page.evaluate(() => document.querySelector('#kt-toast')?.replaceChildren());
    await call(member);
    await app.until(async () => (await told(app)).startsWith('Track not found'));
    expect(await state()).toEqual({ playing: false, trackName: 'Lost' });
  }
  await app.page.evaluate(() => window.KT2!.musicCenterOpen!());
  await app.screenshot('one-page-lost-song');
  const [notice, keys] = await Promise.all(['#kt-toast', '.kt-music-buttons'].map((selector) => app.page.locator(selector).boundingBox()));
  // The lower edge of the notice must be above the upper edge of the keys, or it would cover what
  // the driver needs next.
  expect(notice!.y + notice!.height, 'above the keys').toBeLessThan(keys!.y);
  // From "Lost" it goes to "Short", which ends after a second. "Gone" can't be played and is
  // passed over, and the list begins again with "One".
  await call('musicNext');
  await expect.poll(state).toEqual({ playing: true, trackName: 'One' });
});

test('a place saved by name alone leads to its route', async ({ app }) => {
  await app.open('/kt2');
  // The page needs a position to say how far away the town is that it asks about.
  await app.drive(standAt(HERE, 2));
  await open(app, 'profile');
  await app.page.tap('[data-action="profile-edit"]');
  await app.page.fill('#kt-sp-name', 'Tanner Court');
  // Several towns have one.
  app.dialogs.answer(true);
  await app.page.tap('#kt-sp-save');
  // The answer was arranged before saving, as the question comes up during the save and would
  // otherwise be declined.
  await app.until(() => app.dialogs.texts.some((text) => /^Is Tanner Court at Tanner Court, \w+, .+ away\?$/.test(text)));
  await app.screenshot('one-page-saved');
  const kept = () => app.page.evaluate(() => fetch('/api/korvel-tambo/user/profile', { headers: { 'X-Device-Id': localStorage.getItem('kt_device_id')! } }).then((reply) => reply.json()));
  // Waits until the backend has the place, then taps it; it has to lead to the picker without an
  // address ever having been typed.
  await app.until(async () => (await kept()).savedPlaces?.[0]?.name === 'Tanner Court');
  await app.page.getByText('Tanner Court').first().tap();
  await app.until(() => app.page.isVisible('#kt-route-picker'));
  expect(await told(app)).not.toMatch(/Could not|needs/);
});

test('a saved place can be corrected and removed, here and for the driver’s other phones', async ({ app }) => {
  const { page } = app;
  await app.store('kt_saved_places', [
    { id: 'home', type: 'home', name: 'Home', address: '3 Mill Lane', lat: 1, lng: 2 },
    { id: 'place_1', type: 'custom', name: 'Gym', address: '1 Wrong Street', lat: 1, lng: 2 },
  ]);
  await app.open('/kt2');
  await open(app, 'profile');
  const change = async (name: string, fields: Record<string, string>) => {
    await page.tap(`[aria-label="Change ${name}"]`);
    for (const [id, text] of Object.entries(fields)) await page.fill(id, text);
    // Without any fields the place is removed, otherwise the new values are saved.
    await page.tap(Object.keys(fields).length > 0 ? '#kt-sp-save' : '#kt-sp-remove');
    await app.pass(1);
  };
  const places = () => app.stored<object[]>('kt_saved_places');
  await change('Gym', { '#kt-sp-addr': '2 Right Street' });
  // The coordinates belonged to the old address, so they are dropped with it, or a drive would
  // still lead to the wrong street.
  expect(await places()).toMatchObject([{ id: 'home' }, { id: 'place_1', name: 'Gym', address: '2 Right Street', lat: null }]);
  // The Eye would go on taking the driver there as home.
  await change('Home', { '#kt-sp-name': 'Parents' });
  // Under a new name it is no longer of the type home. The address hasn't changed, so the
  // coordinates stay.
  expect(await places()).toMatchObject([{ type: 'custom', name: 'Parents', address: '3 Mill Lane', lat: 1 }, { id: 'place_1' }]);

  await change('Gym', {});
  await change('Parents', {});
  expect(await places()).toEqual([]);
  const kept = () => page.evaluate(() => fetch('/api/korvel-tambo/user/profile', { headers: { 'X-Device-Id': localStorage.getItem('kt_device_id')! } }).then((reply) => reply.json()));
  // The removal must reach the backend too, or the places would come back from there.
  await app.until(async () => (await kept()).savedPlaces?.length === 0);
  expect(await page.textContent('.kt-profile-saved-grid')).toBe('No saved places yet');
});

test('places of the driver’s other phones stay when one is added here, and can be removed here', async ({ app }) => {
  const { page, backend } = app;
  /** As another phone of the account does. */
  const asOther = (path: string, places?: object[]) =>
    page.evaluate(
      async ([path, places]) => {
        const headers = { 'Content-Type': 'application/json', 'X-Device-Id': localStorage.getItem('kt_device_id')! };
        const reply = await fetch(`/api/korvel-tambo/user/${path}`, places ? { method: 'POST', headers, body: JSON.stringify({ places }) } : { headers });
        return reply.json();
      },
      [path, places] as const,
    );
  /** Null without an answer. */
  const kept = async () => (await asOther('profile')).savedPlaces?.map(({ name }: { name: string }) => name) ?? null;
  const shown = () => page.locator('.kt-profile-saved-card-name').allTextContents();
  const add = async (name: string) => {
    await page.tap('[data-action="profile-edit"]');
    await page.fill('#kt-sp-name', name);
    await page.tap('#kt-sp-save');
  };
  await app.open('/kt2');
  await asOther('saved-places', [{ id: 'place_1', type: 'custom', icon: '🏠', name: 'Cabin', address: 'Lake 1', lat: null, lng: null }]);
  // Whoever is signed in needn't open the profile for them.
  await app.store('kt_user_profile', { signedIn: true });
  await app.open('/kt2');
  // The place came from the backend as the page opened; the profile screen hasn't been visited
  // yet.
  await expect.poll(() => app.stored('kt_saved_places')).toMatchObject([{ name: 'Cabin' }]);
  await open(app, 'profile');
  await add('Gym');
  // The new place goes to the front, and the one from the other phone isn't lost by sending this
  // phone's list.
  await expect.poll(kept).toEqual(['Gym', 'Cabin']);

  // Without a connection, too, until there is one.
  for (const path of ['profile', 'saved-places']) backend.faults.set(`/user/${path}`, { status: 503 });
  await page.tap('[aria-label="Change Cabin"]');
  await page.tap('#kt-sp-remove');
  await add('Pool');
  await app.pass(1);
  // Both paths answer with 503, so there is no list to read; the removal and the addition exist on
  // this phone alone.
  expect(await kept()).toBeNull();
  backend.faults.clear();
  await open(app, 'map');
  await open(app, 'profile');
  // The backend still had "Gym" and "Cabin". Merging its list must not bring back "Cabin", which
  // was removed here while no change could be sent.
  await expect.poll(kept).toEqual(['Pool', 'Gym']);
  expect(await shown()).toEqual(['Pool', 'Gym']);
  await app.screenshot('one-page-places');
});

test('a panel shows harmless markup, and cleared data is gone from the screen, too', async ({ app }) => {
  await app.store('kt_night_mode', 'day');
  await app.open('/kt2');
  await app.page.evaluate(() => {
    const markup = '<h2>Hello</h2><img src="x" onerror="alert(1)"><p onclick="alert(1)">You &amp; me<script>alert(1)</script></p><a href="javascript:alert(1)">there</a>';
    window.KT2!.showInlinePanel!('x', 'News', markup);
  });
  const panel = app.page.locator('#kt-inline-panel .kt-page');
  // Comment nodes are left out of the comparison. The image and the script vanish with their
  // contents, the paragraph loses its `onclick` and the link its `href`, while their texts stay.
  expect((await panel.innerHTML()).replace(/<!--.*?-->/g, '')).toBe('<h2>Hello</h2><p>You &amp; me</p><a>there</a>');
  await app.page.tap('#kt-inline-panel [data-back]');
  await open(app, 'settings');
  const mode = () => app.page.textContent('[data-night-mode-label]');
  expect(await mode()).toBe('Day ›');
  await app.page.getByText('Privacy & Data').tap();
  await app.page.tap('#kt-clear-data-btn');
  // No consent has been given yet, so the data is still there and only the wording of the question
  // is checked.
  expect(app.dialogs.texts.at(-1)).toContain("You can't get your places, vehicles, drives and profile back unless you sign in first.");
  await app.store('kt_user_profile', { signedIn: true });
  // This place was put into storage without being sent, so the next question has to count it as
  // something that signing in won't bring back.
  await app.store('kt_saved_places', [{ id: 'place_1', name: 'Gym' }]);
  app.dialogs.answer(true);
  await app.page.tap('#kt-clear-data-btn');
  expect(app.dialogs.texts.at(-1)).toMatch(/Signing in again brings your places.*, but not what hasn't been sent yet: 1 saved place\.$/);
  // Clearing loads the page again. The wait is set up before the time passes, because the load may
  // be over by the time it is awaited.
  const fresh = app.page.waitForEvent('load');
  await app.pass(2);
  await fresh;
  await app.arrive('/kt2');
  // "Day" was a stored choice; back at "Auto", the label shows that the screen no longer goes by
  // it.
  expect(await mode()).toBe('Auto ›');
});
