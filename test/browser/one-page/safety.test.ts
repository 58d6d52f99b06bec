import { setTimeout } from 'node:timers/promises';
import { expect } from 'vitest';
import { controlsAround } from '../../../backend/world/controls.ts';
import { lineOf } from '../../../lib/route/route-line.ts';
import { progressOn } from '../../../lib/route/route-progress.ts';
import { driveAlong, standAt, test } from '../../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { lat: 42.3488, lng: -71.0852 };
const told = () => document.querySelector('#kt-toast')?.textContent ?? '';

test('a traffic stop is recorded at the first touch, stays on the phone and plays from the settings', async ({ app }) => {
  await app.phone.moveTo(home);
  await app.store('kt_trusted_contacts', ['ann lee::6175550123']);
  await app.open('/kt2');
  // The backend never answers, and nobody waits for it.
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('The officer is at my window'));
  await app.until(() => app.heard.some(({ text }) => text.includes('I am recording')));
  expect(await app.page.isVisible('#kt-safety-video')).toBe(true);
  const reads = (text: string) => app.until(async () => (await app.page.evaluate(told)).includes(text));
  // Above the camera's picture.
  await app.until(() =>
    app.page.evaluate(() => {
      const notice = document.querySelector<HTMLElement>('#kt-toast')!;
      notice.style.pointerEvents = 'auto';
      const { x, y, width, height } = notice.getBoundingClientRect();
      const seen = document.elementFromPoint(x + width / 2, y + height / 2);
      return seen === notice && notice.textContent === 'Not notified: Ann Lee.';
    }),
  );
  await app.screenshot('one-page-traffic-stop');
  // A recorder keeps real time.
  await setTimeout(5000);

  await app.page.evaluate(() => void window.KT2!.trafficStopCheckCoercion!('give me your phone right now'));
  await reads('Evidence secured on this phone.');
  await app.pass(2);
  expect(await app.page.evaluate(told)).toBe('Evidence secured on this phone.');
  expect(await app.page.evaluate(() => document.body.classList.contains('kt-discrete-mode'))).toBe(true);
  await reads('Not notified: Ann Lee');
  expect(app.heard.some(({ text }) => /evidence|contact/i.test(text))).toBe(false);

  // Another tab knows that this one still records.
  const { page } = app;
  const other = await page.context().newPage();
  await other.goto(`${new URL(page.url()).origin}/kt2`);
  await other.waitForTimeout(1000);
  expect(await other.evaluate(() => localStorage.getItem('kt_traffic_stop'))).not.toBe(null);
  await other.close();

  // The page is killed.
  await app.open('/kt2');
  expect(await app.page.isVisible('#kt-safety-hud')).toBe(false);
  await reads('Safety session ended. Your recording is in Settings.');
  await app.page.tap('[data-action="nav-settings"]');
  await app.page.getByRole('button', { name: 'Play' }).tap();
  const video = app.page.locator('#kt-safety-recordings video');
  await app.until(() => video.evaluate((element: HTMLVideoElement) => element.readyState > 0 && element.videoWidth > 0));
  await app.screenshot('one-page-recording');
});

test('a traffic stop takes the only camera from the view of the road, goes on after a call, and is silent beside the officer', async ({ app }) => {
  const [route] = await app.routes(home, work);
  const track = driveAlong(route!);
  await app.open('/kt2');
  await app.drive(standAt(track[0]!, 3));
  await app.page.evaluate(() => {
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    let using: MediaStreamTrack[] = [];
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      if (wanted?.video && using.some(({ readyState }) => readyState === 'live')) throw new DOMException('in use', 'NotReadableError');
      const stream = await open(wanted);
      using = [...using, ...stream.getVideoTracks()];
      return stream;
    };
  });
  const seesRoad = () => app.page.evaluate(() => document.body.classList.contains('kt-ar-camera-live'));
  await app.page.tap('[data-action="nav-ar"]');
  await app.until(seesRoad);
  const times = () => app.heard.filter(({ text }) => text.includes('I am recording')).length;
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('There are police behind me'));
  await app.until(() => times() === 1);
  const video = app.page.locator('#kt-safety-video');
  expect(await video.isVisible()).toBe(true);

  const isLive = () => video.evaluate((element: HTMLVideoElement) => (element.srcObject as MediaStream).active);
  await app.page.tap('#kt-safety-hide-btn');
  await app.pass(6);
  await video.evaluate((element: HTMLVideoElement) => {
    for (const track of (element.srcObject as MediaStream).getTracks()) track.stop();
  });
  expect(await isLive()).toBe(false);
  await app.until(isLive);
  expect([times(), await video.isVisible()]).toEqual([1, false]);

  await app.page.evaluate(() => window.ktSpeakOnce!('Turn left.', { isUrgent: true, anew: () => 'Now, turn left.' }));
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('how fast am I going'));
  await app.pass(25);
  expect(app.heard.at(-1)!.text).toContain('I am recording');
  await app.drive(track.slice(0, 12));
  expect(app.heard.map(({ text }) => text)).toContain('Now, turn left.');
  await app.page.tap('#kt-safety-end-btn');
  await app.until(seesRoad);

  // Over another screen the next turn stands below the stop's bar, and leads back.
  await app.page.evaluate(async (place) => {
    await window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' });
  }, work);
  await app.page.evaluate(() => void window.KT2!.trafficStopStart!());
  await app.page.tap('#kt-safety-hide-btn');
  await app.page.tap('#kt-bottom-nav [data-nav="profile"]');
  await app.page.tap('#kt-next-turn');
  expect(await app.page.getAttribute('.kt-screen.active', 'data-screen')).toBe('map');
});

test('without a camera the sound is recorded, and an officer who forbids it only darkens the screen', async ({ app }) => {
  await app.phone.refuse('camera');
  await app.open('/kt2');
  await app.page.getByText('Enable Korvel Eye Voice').tap();
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('I am being pulled over'));
  await app.until(() => app.heard.some(({ text }) => text.includes('I am recording')));
  await app.pass(9);
  // An officer is greeted by nobody.
  expect(app.heard.filter(({ text }) => /^Good |^Welcome back/.test(text))).toEqual([]);
  // Nobody else must hear the phone, so who may need help reads its question.
  await app.phone.say("Korvel, I can't breathe");
  await app.until(() => app.page.isVisible('.kt-question-card'));
  await app.screenshot('one-page-silent-help');
  // That is said to the officer.
  await app.phone.say('Yes, sir');
  await app.pass(2);
  expect(await app.page.isVisible('#kt-sos-cancel')).toBe(false);
  await app.page.tap('.kt-question-card [data-no]');
  await app.phone.say('Stop recording, please');
  await app.until(() => app.page.evaluate(() => document.body.classList.contains('kt-discrete-mode')));
  await app.phone.say('Korvel, help me');
  await app.until(() => app.page.isVisible('#kt-sos-cancel'));
  await app.phone.say('Cancel');
  await app.until(async () => !(await app.page.isVisible('#kt-sos-cancel')));
  // A recorder keeps real time.
  await setTimeout(3000);
  await app.until(() => app.phone.say("Korvel, don't stop recording").then(() => true, () => false));
  await app.pass(2);
  expect(await app.page.isVisible('#kt-safety-hud')).toBe(true);
  await app.until(() => app.phone.say('Korvel, end the recording').then(() => true, () => false));
  await app.until(() => app.page.evaluate(() => !document.body.classList.contains('kt-discrete-mode')));
  expect(await app.page.isVisible('#kt-safety-hud')).toBe(false);
  await app.open('/kt2');
  await app.page.tap('[data-action="nav-settings"]');
  await app.page.getByRole('button', { name: 'Play' }).tap();
  const sound = app.page.locator('#kt-safety-recordings audio');
  await app.until(() => sound.evaluate((element: HTMLAudioElement) => element.readyState > 0));
});

test('a hazard is reported by voice where the driver saw it, however late it is sent', async ({ app }) => {
  const [route] = await app.routes(home, work);
  await app.open('/kt2');
  await app.drive(driveAlong(route!).slice(0, 25));
  const pill = () => app.page.innerText('#ktMicOrb');
  const before = await pill();
  const command = (words: string) => app.page.evaluate((said) => void window.KT2!.eyeCommand!(said), words);
  const report = () => app.page.evaluate(() => void window.KT2!.hazardOpen!());
  const questions = () => app.heard.filter(({ text }) => /^(What|Tell me what) /.test(text)).length;
  await report();
  await app.until(() => questions() === 1);
  expect(app.heard.filter(({ cut }) => cut)).toEqual([]);
  await app.screenshot('one-page-hazard-sheet');
  await app.pass(1);
  await command('cancel that');
  expect(await app.page.isVisible('.kt-hz-close')).toBe(false);
  await app.pass(5);
  expect(await pill()).toBe(before);

  await command('report a pothole');
  await app.page.getByRole('button', { name: 'Pothole' }).tap();
  await app.screenshot('one-page-hazard-card');
  app.backend.faults.set('/community-hazards', { status: 503 }, 1);
  await app.page.tap('#kt-hz-confirm');
  await app.until(async () => (await app.page.evaluate(told)) === 'No connection. Your report will be sent later.');
  await app.until(async () => (await app.page.textContent('#ktToast')) === '✓ pothole reported', 60);
  expect([await pill(), questions()]).toEqual([before, 1]);

  // Whoever says what it is needs one yes.
  await app.drive(standAt(driveAlong(route!)[40]!, 3));
  await command('report debris');
  await app.until(() => app.heard.some(({ text }) => text === 'Opening hazard report for debris. Please confirm before submitting.'));
  await app.pass(6);
  await app.phone.say('yes');
  await app.until(async () => (await app.page.evaluate(told)) === '✓ debris reported');

  // Its longest word leaves a limit to be read.
  const [limit, eye] = await app.page.evaluate(() => {
    window.KT2!.eyeWaveform!.setStatus('emergency');
    document.querySelector('#ktLimitSign')!.classList.remove('unknown');
    return ['#ktLimitSign', '#ktMicOrb'].map((selector) => document.querySelector(selector)!.getBoundingClientRect().toJSON() as DOMRect);
  });
  expect(eye!.left).toBeGreaterThan(limit!.right);
});

test('signs are drawn, and called once before the driver is there, but not those of side streets', async ({ app }) => {
  const [route] = await app.routes(home, work);
  await app.phone.moveTo(home);
  await app.open('/kt2');
  await app.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), work);
  await app.until(() => app.page.evaluate(() => window.KT2!.routeGet!().active));
  const signs = app.page.locator('.kt-traffic-control-v2-marker svg');
  let most = 0;
  const { heard } = await app.drive(driveAlong(route!), { each: async () => void (most = Math.max(most, await signs.count())) });
  const calls = heard.filter(({ text }) => /^(Stop sign|Traffic light|Yield) ahead/.test(text));
  expect(calls.length).toBeGreaterThan(0);
  const line = lineOf(route!.geometry!.coordinates!);
  for (const { text, position } of calls) {
    const type = { S: 'stop', T: 'traffic_signals', Y: 'yield' }[text[0]!];
    const own = controlsAround(position, 100).filter((sign) => sign.type === type && progressOn(line, sign.lat, sign.lng)!.distanceM < 8);
    expect([text, own.length > 0]).toEqual([text, true]);
  }
  const twice = calls.filter(({ text, metres }, i) => calls.slice(0, i).some((other) => other.text === text && metres - other.metres < 30));
  expect(twice).toEqual([]);
  expect(most).toBeGreaterThan(0);
});
