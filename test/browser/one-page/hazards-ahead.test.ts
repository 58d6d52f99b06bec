import { expect } from 'vitest';
import type { LngLat } from '../../../lib/geo.ts';
import { type App, driveAlong, test } from '../../kit/test.ts';
import { outOfReach } from '../out-of-reach.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };

/** Another driver's report. */
async function report({ backend }: App, type: string, [lng, lat]: LngLat, heading?: number): Promise<void> {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/community-hazards`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ type, lat, lng, heading, deviceId: `ktd-who-saw-${type}`, evidenceImage: 'data:image/png;base64,aaaa' }),
  });
  expect(response.ok).toBe(true);
}

/** What the card lies on, of all that a driver has to read. */
const covered = () => {
  const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();
  const card = box('.kt-hazard-alert');
  return ['.kt-maneuver', '#ktSpeedDisplay', '#kt-eta-surface'].filter((selector) => {
    const { left, right, top, bottom } = box(selector);
    return left < card.right && right > card.left && top < card.bottom && bottom > card.top;
  });
};

test('the card of a hazard covers neither button nor figure on any screen, and asks once in a drive', async ({ app }) => {
  const [route] = await app.routes(HOME, WORK);
  await report(app, 'pothole', route!.geometry!.coordinates![Math.floor(route!.geometry!.coordinates!.length / 3)]!);
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route });
  await app.open('/kt2');
  const card = app.page.locator('.kt-hazard-alert');
  const untilAsked = () => app.drive(driveAlong(route!).slice(0, 50), { each: async () => !(await card.isVisible()) });
  await untilAsked();
  for (const [width, height] of [[390, 844], [360, 640], [844, 390], [640, 360]] as const) {
    await app.page.setViewportSize({ width, height });
    await app.screenshot(`hazard-${width}x${height}`);
    expect([width, await card.isVisible(), await app.page.evaluate(covered), await app.page.evaluate(outOfReach)]).toEqual([width, true, [], []]);
  }

  // The phone may end the page on the way.
  await app.page.setViewportSize({ width: 390, height: 844 });
  await card.getByText('STILL THERE').tap();
  await app.open('/kt2');
  expect((await untilAsked()).heard.filter(({ text }) => /reported ahead/.test(text))).toEqual([]);
});

test('what lies on the way comes one by one, far ahead and again before the driver is there, unless hazard alerts are off', async ({ app }) => {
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
  // From the main pages, which have more types.
  await report(app, 'stalled_vehicle', line[Math.floor(line.length / 2)]!);
  // By somebody who came towards the driver, and in the next street.
  await report(app, 'accident', line[Math.floor(line.length / 3)]!, 87);
  const [lng, lat] = line[Math.floor(line.length / 4)]!;
  await report(app, 'fire', [lng, lat + 0.0012]);
  const warnings = (heard: Array<{ text: string }>) => heard.map(({ text }) => text).filter((text) => /reported ahead/.test(text));

  await start();
  let most = 0;
  const cards = app.page.locator('.kt-hazard-alert');
  const { heard } = await app.drive(track.slice(3, 200), { each: async () => void (most = Math.max(most, await cards.count())) });
  expect(warnings(heard)).toEqual(['Pothole', 'Disabled Vehicle', 'Pothole', 'Disabled Vehicle'].map((hazard) => `${hazard} reported ahead.`));
  expect(most).toBe(1);

  await app.store('kt_settings', { announce_traffic: false });
  await start();
  expect(warnings((await app.drive(track.slice(3, 50))).heard)).toEqual([]);
});

test('a driver who has said that a hazard is gone is not told of it again', async ({ app }) => {
  const [route] = await app.routes(HOME, WORK);
  const track = driveAlong(route!).slice(0, 50);
  await report(app, 'pothole', route!.geometry!.coordinates![Math.floor(route!.geometry!.coordinates!.length / 3)]!);
  const card = app.page.locator('.kt-hazard-alert');
  const drive = async () => {
    await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route });
    await app.open('/kt2');
    await app.drive(track, { each: async () => !(await card.isVisible()) });
    return card.isVisible();
  };
  expect(await drive()).toBe(true);
  await card.getByText('CLEARED').tap();
  expect(await drive()).toBe(false);
});
