/*
 * Reports hazards and posts sunsets the way a driver does: tap a button, speak, check the card,
 * confirm. The tests break this path at one point each, with lost answers, refusals, a vanished
 * camera or a weak signal, and then look at the bubble for what the driver is told and at the
 * backend's log for what was really sent. Time is moved on by hand to give unwanted repeats their
 * chance. A count of requests covers the whole test, so later counts include earlier reports.
 */
import { expect } from 'vitest';
import { record as recordAt, stopAndSay } from '../kit/recording.ts';
import { type App, during, standAt, test } from '../kit/test.ts';

/**
 * Six decimals, so that an exact place can be told from a rounded one.
 */
const HERE = { lat: 42.361234, lng: -71.056789 };

const record = (app: App, button: string) => recordAt(app, button, HERE);
/**
 * Lists requests in the order they came in, including those the backend refused.
 */
const sent = (app: App, path: string) =>
  app.backend.faults.received.filter((request) => request.method === 'POST' && request.path === path).map(({ body }) => body as Record<string, unknown>);
const bubble = (app: App) => app.page.textContent('#ktKorvelBubble');

test('a hazard is reported with photo, video and place, once, also by a driver who leaves for the search at once', async ({ app }) => {
  await record(app, '#ktHazardBtn');
  await app.screenshot('recording');
  // The closing "done" ends the recording and must not turn up in the title or note.
  await stopAndSay(app, 'there is a ladder in the lane done');
  await app.screenshot('hazard-card');
  expect(await app.page.textContent('.kt-confirm-card h2')).toBe('there is a ladder in the lane');
  // Nobody lets the Eye watch, so the camera was open for the evidence alone.
  expect(await app.page.evaluate(() => window.KTCameraBrokerV20!.live())).toBe(false);

  // An upload takes a minute, and ends with the page.
  let uploads = 0;
  // The first POST is neither answered nor passed on, so it hangs. The counter is 0 then and 1
  // afterwards, which lets later ones through. Other methods never reach the counter.
  await app.page.route('**/community-hazards', (route) => (route.request().method() === 'POST' && !uploads++ ? undefined : route.continue()));
  await app.page.tap('[data-action=confirm]');
  // Leaving before the upload has begun would test something else, hence the check on the counter
  // too.
  await app.until(async () => (await bubble(app)) === 'Submitting hazard report...' && uploads);
  await app.page.tap('#ktSearchBtn');
  await app.arrive('/korvel-tambo-shell/search-v2');
  await app.until(async () => (await app.page.textContent('#ktToast')) === 'Hazard reported. Thank you.');
  await app.screenshot('hazard-reported-later');
  await app.open('/kt');
  // Long enough for a second sending to show. The hanging request never reached the backend, so a
  // single report must be there, with a number for how long it waited.
  await app.pass(40);
  const reports = sent(app, '/community-hazards');
  expect(reports).toMatchObject([{ type: 'object_in_road', note: 'there is a ladder in the lane', ...HERE, source: 'user', unsentFor: expect.any(Number) }]);
  expect(reports[0]!['evidenceImage']).toMatch(/^data:image\//);
  expect(reports[0]!['evidenceVideo']).toMatch(/^data:video\/(webm|mp4);base64/);

  // Whoever reports what is known confirms it.
  await record(app, '#ktHazardBtn');
  // Same place and same kind as before, in other words: it counts as a confirmation and not as a
  // second hazard.
  await stopAndSay(app, 'a ladder done');
  await app.page.tap('[data-action=confirm]');
  await app.until(async () => (await bubble(app)) === 'This hazard is already on the map. Thank you.');
  await app.pass(2);
  expect(await app.page.isVisible('.kt-confirm-card')).toBe(false);
});

test('a report without an answer goes out again by itself and is known for the own one; a refused one does not', async ({ app }) => {
  await record(app, '#ktHazardBtn');
  await stopAndSay(app, 'police done');
  // The backend gets the report and keeps it; only its answer is lost. The phone cannot tell this
  // from a failed sending.
  await app.phone.loseAnswers('/community-hazards');
  await app.pass(1);
  // Raw touches at fixed coordinates land whether or not the button still takes them. A tap
  // through the locator would wait for a usable button and hide a double report.
  const { x, y } = (await app.page.locator('[data-action=confirm]').boundingBox())!;
  // By a nervous finger.
  for (let taps = 0; taps < 2; taps++) await app.page.touchscreen.tap(x + 60, y + 30);
  await app.until(async () => (await bubble(app)) === 'No connection. Your report will be sent later.');
  await app.until(() => app.heard.some(({ text }) => text === 'No connection. Your report will be sent later.'));
  expect(await app.page.isVisible('body.kt-surface-map')).toBe(true);
  const { results } = await app.page.evaluate(() => fetch('/api/korvel-tambo/community-hazards').then((reply) => reply.json()));
  // The phone must know the report for its own even without an answer, or the driver could be
  // warned of it as if it were someone else's.
  expect(await app.stored('kt_own_hazard_reports')).toEqual([results[0].hazardId]);
  await app.until(async () => (await app.page.textContent('#ktToast')) === 'Hazard reported. Thank you.', 60);
  // One lost and one repeated request; a second one from the double tap would make three.
  expect(sent(app, '/community-hazards')).toHaveLength(2);

  await record(app, '#ktHazardBtn');
  await stopAndSay(app, 'a deer done');
  // A refusal is an answer, so sending again would be pointless. The two earlier requests and this
  // one make three, and must stay three.
  app.backend.faults.set('/community-hazards', { refuse: 'no_hazard' });
  await app.page.tap('[data-action=confirm]');
  await app.until(async () => (await bubble(app)) === 'Hazard report failed: no_hazard');
  await app.pass(40);
  expect(sent(app, '/community-hazards')).toHaveLength(3);
});

test('who answers only after the card has come still names the kind', async ({ app }) => {
  await record(app, '#ktHazardBtn');
  // Stopped by button before a word was said, so the card comes with a general title.
  await app.page.tap('#ktBundleStopBtn');
  await app.until(() => app.page.isVisible('.kt-confirm-card'));
  const title = () => app.page.textContent('.kt-confirm-card h2');
  expect(await title()).toBe('Hazard report');
  await app.pass(3);
  // Others in the car talk on, and none of that is for the feed.
  await app.phone.say('did you call the doctor');
  expect(await title()).toBe('Hazard report');
  await app.pass(5);
  await app.phone.say('there is a deer');
  expect(await title()).toBe('there is a deer');
  await app.page.tap('[data-action=confirm]');
  await app.until(async () => (await bubble(app)) === 'Hazard reported. Thank you.');
  expect(sent(app, '/community-hazards')).toMatchObject([{ type: 'animal', note: 'there is a deer' }]);
});

test('the page does not take its own voice for the driver', async ({ app }) => {
  await record(app, '#ktHazardBtn');
  await app.page.evaluate(() => window.ktSpeak!('Say stop or tap stop when you are done.'));
  await app.until(() => app.page.evaluate(() => speechSynthesis.speaking));
  // The phrase contains "stop", which would end the recording if it came from the driver. While
  // the page is speaking, its own words must be ignored.
  await app.phone.say('say stop or tap stop when you are done');
  expect(await app.page.isVisible('#ktBundleRecHUD')).toBe(true);
  await app.until(() => app.page.evaluate(() => !speechSynthesis.speaking));
  // A short silence after the speech, so that the next word is taken for the driver's.
  await app.pass(2);
  await app.phone.say('stop');
  await app.until(async () => !(await app.page.isVisible('#ktBundleRecHUD')));
});

test('a post goes out without the exact place when the driver says no', async ({ app }) => {
  await record(app, '#ktCameraBtn');
  await stopAndSay(app, 'post a sunset done');
  app.dialogs.answer(false);
  await app.page.tap('[data-action=post]');
  await app.until(async () => (await bubble(app)) === 'Posted to Road Feed.');
  const [post] = sent(app, '/ride-posts');
  // Two decimals are left of the place: 42.361234 becomes 42.36 and -71.056789 becomes -71.06.
  // Without consent there is no destination either.
  expect(post).toMatchObject({ lat: 42.36, lng: -71.06, destinationEnabled: false, destinationLat: null });
  expect(app.dialogs.texts[0]).toContain('Share this post location as a public destination?');
});

test('two taps start one recording, which ends before it is too large, and a missing camera is said to be so', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 1));
  // Both calls run in one go inside the page, closer together than two real taps could come, so
  // the second meets a recording that is still starting.
  await app.page.evaluate(() => {
    window.KT2!.hazardOpen!();
    window.KT2!.cameraOpen!();
  });
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  expect(await app.page.locator('#ktBundleRecHUD').count()).toBe(1);
  // Makes each blob claim 20,000,000 bytes, so the size limit is reached without recording that
  // much.
  await app.page.evaluate(() => Object.defineProperty(Blob.prototype, 'size', { get: () => 20_000_000 }));
  await expect.poll(() => app.page.isVisible('#ktBundleRecHUD'), { timeout: 30_000 }).toBe(false);

  // Loading the page anew also brings back the real blob size.
  await app.open('/kt');
  await app.phone.refuse('camera');
  await app.page.tap('#ktCameraBtn');
  await app.until(async () => (await bubble(app)) === 'Camera is warming up. Try once more.');
});

test('a camera that goes away loses nothing, and a photo that the service refuses can still be kept', async ({ app }) => {
  await record(app, '#ktCameraBtn');
  // The camera ends in the middle of the recording. The page must still ask its question, and what
  // was filmed so far must be kept.
  await app.page.evaluate(() => window.KTCameraBrokerV20!.stop());
  await app.until(async () => app.heard.some(({ text }) => text.endsWith('?')));
  // Speaking over the page's own voice could be ignored as an echo, so the driver waits for it to
  // finish.
  await app.until(() => app.page.evaluate(() => !speechSynthesis.speaking));
  await app.pass(1);
  await app.phone.say('post a sunset done');
  app.backend.faults.set('/ride-posts', { refuse: 'no_sunsets' });
  await app.page.tap('[data-action=post]');
  await app.until(async () => (await bubble(app)) === 'Post failed: no_sunsets');
  // A refused post leaves the card open with its picture, so it can still be saved.
  await app.page.tap('[data-action=save]');
  await app.until(async () => (await bubble(app)) === 'Saved to Trip Memory.');
  expect(sent(app, '/captures')).toMatchObject([{ mediaImage: expect.stringMatching(/^data:image/) }]);
});

test('a hazard lies where it was seen, however weak the signal and far the driver has gone', async ({ app }) => {
  const seen = { lat: 42.3655, lng: -71.0612 };
  await app.open('/kt');
  await app.page.tap('#ktHazardBtn');
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  await expect.poll(() => app.phone.recorded(), { timeout: 30_000 }).toBeGreaterThan(40_000);
  await stopAndSay(app, 'a deer done');
  await app.page.tap('[data-action=confirm]');
  // No position has been given yet. Confirming must fail without sending a report, and keep the
  // card for another try.
  await app.until(async () => (await bubble(app)) === "Hazard report failed: your phone couldn't tell where this was");
  expect(sent(app, '/community-hazards')).toEqual([]);

  // The map takes no reading as weak as this.
  await app.drive(during(standAt(seen, 2), [0, 2], { accuracy: 45 }));
  // The driver is somewhere else by now and the signal is better, yet the report must carry the
  // earlier, weaker reading.
  await app.drive(during(standAt(HERE, 2), [0, 2], { speed: 20 }));
  await app.page.tap('[data-action=confirm]');
  await app.until(async () => (await bubble(app)) === 'Hazard reported. Thank you.');
  expect(sent(app, '/community-hazards')).toMatchObject([{ type: 'animal', ...seen, deviceId: expect.stringMatching(/^ktd-/) }]);
});

test('at speed the card is a low strip, until the driver taps it', async ({ app }) => {
  await record(app, '#ktHazardBtn');
  const driving = standAt(HERE, 2).map((reading) => ({ ...reading, speed: 15, heading: 10 }));
  await app.drive(driving);
  await stopAndSay(app, 'there is a ladder in the lane done');
  await app.screenshot('hazard-strip');
  // Measured afresh on each call, since the card changes its size when tapped.
  const box = async () => (await app.page.locator('.kt-confirm-card').boundingBox())!;
  const speed = (await app.page.locator('#ktSpeedDisplay').boundingBox())!;
  const strip = await box();
  expect(strip.height).toBeLessThan(120);
  // The lower edge of the strip may touch the speed display but not cover it.
  expect(strip.y + strip.height).toBeLessThanOrEqual(speed.y);
  await app.page.tap('.kt-confirm-card h2');
  expect((await box()).height).toBeGreaterThan(400);
});
