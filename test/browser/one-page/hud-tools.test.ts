/*
 * Drags one button of the right-hand stack and checks that the whole stack moves with it, then
 * adds a foreign maneuver card during a drive and checks how its text is rewritten.
 */
import { expect } from 'vitest';
import { standAt, test } from '../../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = { lat: 42.3488, lng: -71.0852 };

test('a block of the HUD is moved as it is, and an earlier module’s card gets one arrow', async ({ app }) => {
  const { page } = app;
  await app.open('/kt2?dragHud=1');
  await app.drive(standAt(home, 3));
  // Hidden buttons have no height and are left out. Rounding keeps fractions of a pixel from
  // spoiling the comparison of shifts.
  const places = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('#kt-right-stack > *')]
        .map((button) => button.getBoundingClientRect())
        .filter(({ height }) => height > 0)
        .map(({ left, top }) => ({ left: Math.round(left), top: Math.round(top) })),
    );
  const before = await places();
  await page.locator('#kt-right-stack > *').last().hover();
  await page.mouse.down();
  const { left, top } = before.at(-1)!;
  await page.mouse.move(left - 60, top - 30, { steps: 5 });
  await page.mouse.up();
  const after = await places();
  const ways = after.map((now, i) => ({ left: now.left - before[i]!.left, top: now.top - before[i]!.top }));
  expect(ways[0]!.left).toBeLessThan(-30);
  // Each button must have moved by the same amount as the first, so the stack keeps its shape.
  expect(ways).toEqual(ways.map(() => ways[0]));
  await app.screenshot('one-page-moved-stack');

  await page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), work);
  await app.until(() => page.evaluate(() => window.KT2!.routeGet!().active));
  await page.evaluate(() => document.body.insertAdjacentHTML('beforeend', '<div id="card"><b>NEXT MANEUVER</b><p>Use lane 2. Arrive somewhere</p></div>'));
  await app.pass(4);
  // The sentence about the lane is dropped, and the arrow is put before what remains.
  expect(await page.textContent('#card p')).toBe('◆ Arrive somewhere');
});
