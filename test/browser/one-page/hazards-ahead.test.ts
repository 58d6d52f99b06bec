import { expect } from 'vitest';
import type { LngLat } from '../../../lib/geo.ts';
import { type App, driveAlong, test } from '../../kit/test.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };

/** Another driver's report. */
async function report({ backend }: App, type: string, [lng, lat]: LngLat): Promise<void> {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/community-hazards`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ type, lat, lng, evidenceImage: 'data:image/png;base64,aaaa' }),
  });
  expect(response.ok).toBe(true);
}

test('what others have reported ahead comes one by one, before the driver is there, unless hazard alerts are off', async ({ app }) => {
  const [route] = await app.routes(HOME, WORK);
  const line = route!.geometry!.coordinates!;
  const track = driveAlong(route!);
  const start = async () => {
    await app.open('/kt2');
    await app.drive(track.slice(0, 3));
    await app.page.evaluate((place) => void window.KT2!.searchExecuteAutoNav!({ ...place, name: 'Work', address: '' }), WORK);
    await app.until(() => app.page.evaluate(() => window.KT2!.routeGet!().active));
  };
  await report(app, 'pothole', line[Math.floor(line.length / 3)]!);
  await report(app, 'police', line[Math.floor(line.length / 2)]!);
  const warnings = (heard: Array<{ text: string }>) => heard.map(({ text }) => text).filter((text) => /reported ahead/.test(text));

  await start();
  let most = 0;
  const cards = app.page.locator('.kt-hazard-alert');
  const { heard } = await app.drive(track.slice(3, 80), { each: async () => void (most = Math.max(most, await cards.count())) });
  expect(warnings(heard)).toEqual(['Pothole reported ahead.', 'Police reported ahead.']);
  expect(most).toBe(1);

  await app.store('kt_settings', { announce_traffic: false });
  await start();
  expect(warnings((await app.drive(track.slice(3, 50))).heard)).toEqual([]);
});
