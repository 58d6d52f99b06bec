/*
 * Checks which compass reading sets KT2.phoneBearing and when leave to use the compass is asked
 * for. The iPhone tests add a requestPermission that notes its call in the page title, and that
 * title is then read before and after a tap.
 */
import { expect } from 'vitest';
import { type App, test } from '../kit/test.ts';

test('the phone points where its compass says, whatever it tells besides', async ({ app }) => {
  const points = () => app.page.evaluate(() => window.KT2!.phoneBearing);
  const turnTo = async (heading: number, isAbsolute: boolean) => {
    await app.phone.turnTo(heading, isAbsolute);
    await app.pass(1);
  };
  await app.open('/kt');
  await turnTo(200, false);
  expect(await points()).toBe(200);
  await turnTo(90, true);
  expect(await points()).toBe(90);
  // A relative reading was good enough while there was no other, but after an absolute one it must
  // not move the bearing.
  await turnTo(220, false);
  expect(await points()).toBe(90);
});

/**
 * Has to be called before the page opens, since an init script runs ahead of the page's own
 * scripts. The assignment sets the title and also yields 'granted', the answer the promise gives.
 */
const askAsIPhonesDo = ({ page }: App) =>
  page.addInitScript(() => {
    const asked = () => Promise.resolve((document.title = 'granted'));
    Object.assign(DeviceOrientationEvent, { requestPermission: asked });
  });

test('an iPhone asks for its compass at the first tap, and points where it says that north is', async ({ app }) => {
  await askAsIPhonesDo(app);
  await app.open('/kt');
  const points = (heading: number) =>
    app.page.evaluate((heading) => {
      // The alpha of 10 disagrees with the heading on purpose: a bearing of 150 can only come from
      // webkitCompassHeading. That field is no part of the standard event, so it is attached
      // afterwards.
      const event = new DeviceOrientationEvent('deviceorientation', { alpha: 10 });
      window.dispatchEvent(Object.assign(event, { webkitCompassHeading: heading }));
      return window.KT2!.phoneBearing;
    }, heading);
  expect(await app.page.title()).not.toBe('granted');
  await app.page.tap('body', { position: { x: 195, y: 420 } });
  expect(await app.page.title()).toBe('granted');
  expect(await points(150)).toBe(150);
  // It doesn't know north just now.
  await app.pass(1);
  expect(await points(-1)).toBe(150);
});

test('the drive page waits for a tap, too, when it is opened again without its gate', async ({ app }) => {
  await askAsIPhonesDo(app);
  await app.store('ktAudioEnabled', '1');
  await app.open('/korvel-tambo-map');
  expect(await app.page.title()).not.toBe('granted');
  await app.page.mouse.click(195, 420);
  expect(await app.page.title()).toBe('granted');
});
