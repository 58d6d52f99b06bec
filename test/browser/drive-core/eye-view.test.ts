/*
 * Covers the Eye view of the drive page: the arrow over the road, the camera with its loss and
 * refusal, what Back closes, and the pictures sent to the backend. The tests enter through the
 * same gate as the driving tests and switch views with the buttons in the bar. Arrow and map are
 * read from the page's own objects, while the requests for the arrow's code and for picture
 * analysis are caught on the way, so that a test can let them fail.
 */
import { expect } from 'vitest';
import { distanceBetween } from '../../../lib/geo.ts';
import { type App, driveAlong, standAt, test } from '../../kit/test.ts';
import { enterDrive, findWays } from './enter.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const body = ({ page }: App) => page.evaluate(() => document.body.className);
/**
 * The browser lists what it has loaded, so this tells whether the arrow's code was fetched without
 * touching the renderer.
 */
const hasArrow = ({ page }: App) => page.evaluate(() => performance.getEntriesByType('resource').some(({ name }) => /\/scene-/.test(name)));

/** Each turn on the way, with its metres from the start. */
const turnsOf = ({ page }: App) =>
  page.evaluate(() => {
    const { steps } = window.KTState!.route!;
    let metres = 0;
    const turns = steps.map((step, i) => ({ text: step.instruction!, metres: i ? (metres += steps[i - 1]!.distance!) : 0 }));
    return turns.filter(({ text }) => text.startsWith('Turn'));
  });

test('the arrow over the road shows each turn while it comes nearer, and is straight again after it', async ({ app }) => {
  const { page, phone } = app;
  await phone.see(' ');
  await phone.moveTo(home);
  await enterDrive(app);
  await findWays(app, 'Hazel Grill');
  await page.click('.route-card[data-route="0"]');
  expect(await hasArrow(app)).toBe(false);
  let isDeadSpot = true;
  // The handler reads the flag at every request, so loading fails until the flag is cleared and a
  // later try gets through. The failed request also leaves an error behind, which has to be
  // allowed or it could count against the test.
  await page.route(/\/scene-/, (route) => (isDeadSpot ? route.abort() : route.continue()));
  app.faults.allow(/ERR_FAILED/);
  await page.click('[data-target="eye-view"]');
  await app.until(() => page.evaluate(() => window.KTState!.diag.some(({ msg }) => msg === 'Arrow not loaded yet')));
  isDeadSpot = false;
  await app.pass(6);
  await app.until(() => page.evaluate(() => window.KT3DRenderer!.ready));

  const track = driveAlong(await page.evaluate(() => window.KTState!.route!.geometry));
  let metres = 0;
  // Metres driven up to each reading. The first one adds 0, as there is no reading before it.
  const along = track.map((fix, i) => (metres += i ? distanceBetween(track[i - 1]!.lat, track[i - 1]!.lng, fix.lat, fix.lng) : 0));
  let driven = 0;
  // Drives on from where the last call stopped to the first reading at or past the place. `driven`
  // counts readings, not metres, and never goes back, so places must be asked for in rising order.
  // That is why the right turn has to come before the left one.
  const arrowAt = async (place: number, name: string) => {
    const until = along.findIndex((driven) => driven >= place);
    await app.drive(track.slice(driven, until));
    driven = until;
    // The arrow moves over several frames, so its angle is read after 30 of them.
    for (let i = 0; i < 30; i += 1) await phone.nextFrame();
    await app.screenshot(`arrow-${name}`);
    return page.evaluate(() => {
      const arrow = window.KT3DRenderer!._arrow!;
      // The rotation is in radians and negative to the right. It is turned round into degrees:
      // -1.571 becomes 90, a full right turn.
      return { isThere: arrow.visible, right: Math.round((-arrow.rotation.y * 180) / Math.PI) };
    });
  };
  const turns = await turnsOf(app);
  const [right, left] = ['right', 'left'].map((side) => turns.find(({ text }) => text.includes(side))!);
  expect(right!.metres).toBeLessThan(left!.metres);
  for (const [side, turn, sign] of [['right', right!, 1], ['left', left!, -1]] as const) {
    const before = await arrowAt(turn.metres - 100, `before-${side}`);
    // The sign lets both sides share the same limits: a left turn at -40 times -1 is 40, partly
    // turned at 100 metres. At 10 metres it must be exactly 90.
    expect(before.right * sign).toBeGreaterThan(20);
    expect(before.right * sign).toBeLessThan(60);
    expect((await arrowAt(turn.metres - 10, `at-${side}`)).right * sign).toBe(90);
    // Straight, with the next turn still far away.
    expect(Math.abs((await arrowAt(turn.metres + 15, `after-${side}`)).right)).toBeLessThan(10);
  }
  // The map behind the camera's picture rests, and shows the driver at once when it is looked at again.
  const mapIsOff = () =>
    page.evaluate(() => {
      const { map, userPos } = window.KTMap!;
      return map!.project(userPos!).dist(map!.project(map!.getCenter()));
    });
  await page.click('[data-target="korvel-tambo-map"]');
  await app.pass(0.5);
  // The distance is in pixels. It needn't be 0, because the map keeps the driver somewhat below
  // its middle.
  expect(await mapIsOff()).toBeLessThan(150);
  await page.click('[data-target="eye-view"]');

  await page.click('#ktBtnEndRoute');
  await phone.nextFrame();
  expect(await page.evaluate(() => window.KT3DRenderer!._arrow!.visible)).toBe(false);
});

test('without a camera the Eye view says so, and the map is one press away', async ({ app }) => {
  await app.phone.refuse('camera');
  await app.phone.moveTo(home);
  await enterDrive(app, { path: '/korvel-tambo-map?eye=1' });
  expect(await body(app)).toContain('kt-view-eye');
  expect(await app.page.textContent('#ktEyeNotice')).toMatch(/camera can't be used/);
  await app.page.click('[data-target="korvel-tambo-map"]');
  expect(await body(app)).toContain('kt-view-map');
  expect(new URL(app.page.url()).pathname).toBe('/korvel-tambo-map');
  expect(await app.page.isVisible('#ktEyeNotice')).toBe(false);
});

test('a driver keeps the view that they choose, also when the page is opened again', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app, { path: '/korvel-tambo-map?eye=1' });
  for (const [target, view] of [['korvel-tambo-map', 'kt-view-map'], ['eye-view', 'kt-view-eye']]) {
    await app.page.click(`[data-target="${target}"]`);
    await app.page.reload();
    await app.arrive('/korvel-tambo-map');
    expect(await body(app)).toContain(view);
    await app.open('/korvel-tambo-shell/music-v2');
    // The address no longer asks for the Eye, so the view has to come from what was remembered of
    // the driver's choice.
    await app.open('/korvel-tambo-map');
    expect(await body(app)).toContain(view);
  }
});

test('Back closes what lies over the road, the last opened first, and the way between map and Eye leaves nothing for it', async ({ app }) => {
  const { page } = app;
  await app.phone.moveTo(home);
  await enterDrive(app);
  const back = async () => {
    await page.evaluate(() => history.back());
    await app.pass(0.5);
  };
  await page.click('#ktNoDestPill');
  await back();
  expect(await page.isVisible('#ktSearchBar')).toBe(false);
  await findWays(app, 'Hazel Grill');
  await back();
  expect(await page.isVisible('.route-card')).toBe(false);
  await findWays(app, 'Hazel Grill');
  await page.click('.route-card[data-route="0"]');

  await page.click('[data-target="eye-view"]');
  // The search isn't awaited here; the cards appearing below show that it is done.
  await page.evaluate(() => void window.KTRoute!.search('Coffee'));
  await app.until(() => page.isVisible('.route-card'));
  await page.click('#ktBtnHazard');
  const open = () => Promise.all(['#ktHazardSheet', '.route-card', '#ktEyeCameraLayer'].map((part) => page.locator(part).first().isVisible()));
  // Each row is what should still be open, newest first, and Back takes away the leftmost. After
  // the last row there is no Back, since the next one is the test of its own below: it must warn
  // and leave the drive running.
  for (const left of [[true, true, true], [false, true, true], [false, false, true], [false, false, false]]) {
    expect(await open()).toEqual(left);
    if (left.includes(true)) await back();
  }
  await back();
  expect([await page.textContent('#ktToast'), await page.evaluate(() => window.KTState!.navigating)]).toEqual(['Tap End to stop the drive.', true]);
  await page.click('#ktBtnEndRoute');

  const isLive = () =>
    page.evaluate(() => (document.querySelector<HTMLVideoElement>('#ktEyeCameraLayer')!.srcObject as MediaStream | null)?.getVideoTracks()[0]!.readyState === 'live');
  await page.click('[data-target="eye-view"]');
  await app.until(isLive);
  // A call takes the camera away, whether it covers the page or not.
  for (const event of ['visibilitychange', 'ended']) {
    await page.evaluate((event) => {
      const [track] = (document.querySelector<HTMLVideoElement>('#ktEyeCameraLayer')!.srcObject as MediaStream).getTracks();
      // Stopping a track from code fires no event of its own, so the one that a real loss would
      // bring is sent by hand.
      track!.stop();
      (event === 'ended' ? track! : document).dispatchEvent(new Event(event));
    }, event);
    await app.until(isLive);
  }
  await page.click('[data-target="korvel-tambo-map"]');
  await page.click('[data-target="korvel-tambo-map"]');
  // Switching to the Eye and back must leave no history entry, even when the map button is pressed
  // twice.
  await app.until(() => page.evaluate(() => history.state === null));
});

test('pictures of the road are sent only after a yes, and what the backend reads from them counts until it fails to answer', async ({ app }) => {
  const { page } = app;
  const sent: Array<{ imageBase64: string; gps: { lat: number } }> = [];
  const context = { visualPositionHint: 'mid_block', confidence: 0.9, hazards: ['debris'], reason: 'Boxes lie on the right lane.' };
  await page.route('**/api/kt-eye-context-direct', async (route) => {
    sent.push(route.request().postDataJSON());
    // The first picture gets an answer and all later ones fail. Waiting for a second request below
    // therefore means that a failure has been set off after the good answer.
    await (sent.length > 1 ? route.abort() : route.fulfill({ json: { ok: true, context } }));
  });
  app.faults.allow(/ERR_FAILED/);
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(standAt(home, 3));
  await app.pass(15);
  expect(sent).toEqual([]);
  await page.click('[data-target="eye-view"]');
  await page.click('#ktRoadPictures');
  await app.until(async () => sent.length > 1);
  expect(sent[0]!.imageBase64).toMatch(/^data:image\/jpeg;base64,.{500}/);
  expect(sent[0]!.gps.lat).toBeCloseTo(home.lat, 3);
  expect(await page.evaluate(() => window.KTState!.fused.roadConfirmed)).toBe(true);
  await app.pass(15);
  expect(await page.evaluate(() => window.KTHandsFree!.handle('Korvel, what do you see?'))).toBe(true);
  // This can only stem from the first answer, as no other was given.
  expect(app.heard.at(-1)!.text).toBe(context.reason);
  await app.open('/korvel-tambo-map');
  // The yes is kept over a new opening of the page.
  expect(await page.evaluate(() => window.KTState!.vision.enabled)).toBe(true);
});
