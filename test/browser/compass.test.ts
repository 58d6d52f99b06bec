import { expect } from 'vitest';
import { test } from '../kit/test.ts';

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
  await turnTo(220, false);
  expect(await points()).toBe(90);
});

test('an iPhone, whose angle counts from anywhere, points where it says that north is', async ({ app }) => {
  await app.open('/kt');
  await app.page.evaluate(() => {
    const event = new DeviceOrientationEvent('deviceorientation', { alpha: 10 });
    window.dispatchEvent(Object.assign(event, { webkitCompassHeading: 150 }));
  });
  await app.pass(1);
  expect(await app.page.evaluate(() => window.KT2!.phoneBearing)).toBe(150);
});
