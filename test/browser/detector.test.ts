/*
 * Checks when the page fetches and runs its object detector, and what it tells the rest of the
 * page about its finds. The phone's camera is given emoji to look at, `detectorFiles` records
 * requests for the detector's files, and `seen` reads the classes of the last pass. The recorder
 * has to be attached before the moment whose requests matter, as it knows nothing of earlier ones.
 */
import { expect } from 'vitest';
import { type App, standAt, test } from '../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const letTheEyeWatch = (app: App) => app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
/**
 * Undefined until a first pass has finished, which the tests use to wait for one.
 */
const seen = ({ page }: App) => page.evaluate(() => window.KT2!.lastVisionDetections?.map((found) => found.class));
const detectorFiles = ({ page }: App) => {
  const asked: string[] = [];
  page.on('request', (request) => /model-worker|coco-ssd|wasm/.test(request.url()) && asked.push(request.url()));
  // The caller gets the live array, so it goes on growing after this returns.
  return asked;
};

test('the Eye recognises people and cars before the camera and shows where they are', async ({ app }) => {
  const asked = detectorFiles(app);
  await app.phone.see('🚗🧍🏿‍♂️');
  await app.open('/kt');
  await app.page.evaluate(() => {
    const told = ((window as unknown as { told: unknown[] }).told = [] as unknown[]);
    window.addEventListener('kt:vision:detections', ({ detail }) => told.push(detail.source, detail.detections.length));
    window.KT2!.eyeVisionHook = (label) => told.push(label);
  });
  expect(asked).toEqual([]);
  await app.page.tap('#ktTabEye');
  await app.until(async () => (await seen(app)) !== undefined);
  expect((await seen(app))!.toSorted()).toEqual(['car', 'person']);
  // A box is given by its left edge and width, so its middle is left + width / 2: 260 and 120 give
  // 320. The middles of the two halves of a picture 1280 wide are 320 and 960.
  const { boxes, memory, told } = await app.page.evaluate(() => ({
    boxes: Object.fromEntries(window.KTVision!.currentDetections().map(({ class: name, bbox: [left, , width] }) => [name, left + width / 2])),
    memory: window.KTVisionSceneMemory!.map(({ predictions }) => predictions.length),
    told: (window as unknown as { told: unknown[] }).told,
  }));
  // In pixels of the camera's picture, each in its half.
  expect(Math.abs(boxes['car']! - 320)).toBeLessThan(80);
  expect(Math.abs(boxes['person']! - 960)).toBeLessThan(80);
  expect(memory).toEqual([2]);
  // One event gives the source and the count 2, and the hook gives a label for each class. A
  // second event or a repeated label would make the list longer.
  expect(told.toSorted()).toEqual([2, 'car', 'person', 'smooth_vision_v16']);
  await app.screenshot('eye-boxes');
});

test('a hazard report starts no detector for a driver who never let the Eye watch', async ({ app }) => {
  const asked = detectorFiles(app);
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  await app.page.tap('#ktHazardBtn');
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  await app.page.tap('#ktBundleStopBtn');
  await app.pass(60);
  expect(await app.page.evaluate(() => window.KTVision!.getState().running)).toBe(false);
  expect(asked).toEqual([]);
});

test('a detector that could not be loaded is loaded again at a later pass', async ({ app }) => {
  await letTheEyeWatch(app);
  await app.phone.see('🛑');
  await app.page.route('**/coco-ssd/**', (route) => route.abort(), { times: 1 });
  await app.open('/kt');
  const asked = detectorFiles(app);
  await app.until(async () => (await seen(app))?.includes('stop sign'), 60);
  // An aborted request is recorded too, so the failed load and the one that worked make 2.
  expect(asked.filter((address) => address.endsWith('/model.json')).length).toBe(2);
});
