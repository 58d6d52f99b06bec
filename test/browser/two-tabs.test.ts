import { expect } from 'vitest';
import { type LatLng, pointAt } from '../../lib/geo.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { type App, driveAlong, standAt, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const work = { name: 'Work', ...pointAt(start.lat, start.lng, 240, 2500) };
const home = { name: 'Home', ...pointAt(start.lat, start.lng, 60, 2500) };

async function driveTo(app: App, destination: LatLng): Promise<RouteRecord> {
  const [selectedRoute] = await app.routes(start, destination);
  return { active: true, startedAt: Date.now() - 60_000, destination, selectedRoute };
}

const destination = ({ page }: App) =>
  page.evaluate(() => {
    const { journey } = window.KT2!;
    const [lng, lat] = journey?.way.line.points.at(-1) ?? [];
    return journey && { lat, lng };
  });
const near = ({ lat, lng }: LatLng) => ({ lat: expect.closeTo(lat, 2), lng: expect.closeTo(lng, 2) });

test.for(['/kt', '/kt2', '/korvel-tambo-map'])('%s falls silent once a drive begins in another tab, and goes on with that one when the driver turns to it', async (path, { app }) => {
  const [toWork, toHome] = [await driveTo(app, work), await driveTo(app, home)];
  await app.store('ktAudioEnabled', '1');
  await app.store('kt_route_state', toWork);
  await app.phone.moveTo(start);
  await app.open(path);
  const track = driveAlong(toWork.selectedRoute!.geometry!.coordinates!);
  await app.drive(track.slice(0, 20));
  expect(await destination(app)).toEqual(near(work));

  const other = await app.page.context().newPage();
  await other.goto(`${new URL(app.page.url()).origin}/manifest.webmanifest`);
  await other.evaluate((record) => localStorage.setItem('kt_route_state', record), JSON.stringify({ ...toHome, startedAt: Date.now() - 40_000 }));
  await other.goto(`${new URL(app.page.url()).origin}/kt`);
  await other.evaluate(() => window.phone.advance(3000));
  const said = app.heard.length;
  await app.drive(track.slice(20, 150).map((reading, at) => ({ ...reading, at })));
  expect(app.heard.slice(said)).toEqual([]);
  expect(await destination(app)).toBeNull();

  await app.phone.moveTo(start);
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await app.drive(standAt(start, 3));
  expect(await destination(app)).toEqual(near(home));
  await app.drive(driveAlong(toHome.selectedRoute!.geometry!.coordinates!).slice(0, 100));
  expect(app.heard.length).toBeGreaterThan(said);
  // It has changed hands for good.
  expect(await other.evaluate(() => window.KT2!.journey)).toBeNull();
  expect(await app.stored<RouteRecord>('kt_route_state')).toMatchObject({ destination: { name: 'Home' } });
});
