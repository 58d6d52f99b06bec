/*
 * Checks that the view centres between driver and line, and zooms out as they part.
 */
import { expect, test } from 'vitest';
import { pointAt } from '../geo.ts';
import { prepareLine } from './route-line.ts';
import { viewOfWayBack } from './way-back.ts';

const start = { lat: 42.36, lng: -71.06 };
const end = pointAt(start.lat, start.lng, 0, 3000);
const line = prepareLine([
  [start.lng, start.lat],
  [end.lng, end.lat],
]);

// At 100 m the zoom would be about 16.8, so the cap of 16 decides. At 4000 the nearest place is
// the line's end.
test.each([
  [100, 16],
  [2000, 12],
  [4000, 11],
])('%d m beside the line both are in view', (metres, zoom) => {
  const driver = pointAt(start.lat, start.lng, 45, metres * Math.SQRT2);
  const view = viewOfWayBack(driver, line, 390)!;
  expect(view.center[0]).toBeCloseTo((start.lng + driver.lng) / 2, 4);
  expect(Math.round(view.zoom)).toBe(zoom);
});
