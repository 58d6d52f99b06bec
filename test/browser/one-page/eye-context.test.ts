/*
 * Fills the page's store of traffic signs by hand and checks that the context handed to the Eye
 * lists the nearest twelve, in order of distance.
 */
import { expect } from 'vitest';
import type { KT2 } from '../../../browser/kt2.ts';
import { pointAt } from '../../../lib/geo.ts';
import { standAt, test } from '../../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };

test('the Eye is told what stands nearest to the driver', async ({ app }) => {
  await app.open('/kt2');
  // The car stands still, hence the speed of 0 expected below.
  await app.drive(standAt(HERE, 2));
  // The farthest first, and one of which nobody knows where it is.
  const signs = Array.from({ length: 20 }, (_, i) => ({ type: `sign ${20 - i}`, ...pointAt(HERE.lat, HERE.lng, i * 18, (20 - i) * 50) }));
  const context = await app.page.evaluate((signs) => {
    const store: object = new Map(signs.map((ctrl, i) => [String(i), { ctrl }]));
    Object.assign(window.KT2!, { trafficRenderV2Store: store } satisfies { [Name in keyof KT2]?: object });
    return window.KT2!.getKorvelEyeContext!();
  }, [...signs, { type: 'nowhere' }]);
  expect(context).toMatchObject({ mode: 'map', gps: { ...HERE, speed: 0 }, routeActive: false, canReport: true });
  const { visibleTrafficControls } = context as { visibleTrafficControls: Array<{ type: string; distanceM: number }> };
  expect(visibleTrafficControls.map(({ type }) => type)).toEqual(Array.from({ length: 12 }, (_, i) => `sign ${i + 1}`));
  expect(visibleTrafficControls[0]!.distanceM).toBeCloseTo(50, 0);
});
