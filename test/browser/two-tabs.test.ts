/*
 * Runs two tabs of one browser and checks that the drive, with its voice, belongs to one of them
 * at a time. The tabs share the stored record kt_route_state, whose startedAt tells which drive is
 * the newer. The first tab is the app's own page, whose speech is collected in app.heard; the
 * second is opened by hand in the same browser context, and its clock is moved on through
 * window.phone. Each tab is asked for the destination of its journey, which is null in the one
 * that has given up the drive.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { type LatLng, pointAt } from '../../lib/geo.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { type App, driveAlong, standAt, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
const work = { name: 'Work', ...pointAt(start.lat, start.lng, 240, 2500) };
const home = { name: 'Home', ...pointAt(start.lat, start.lng, 60, 2500) };

/**
 * Builds the record of a drive without storing it. It begins a minute in the past, so a later
 * drive can be newer and still not lie in the future.
 */
async function driveTo(app: App, destination: LatLng): Promise<RouteRecord> {
  const [selectedRoute] = await app.routes(start, destination);
  return { active: true, startedAt: Date.now() - 60_000, destination, selectedRoute };
}

const destination = ({ page }: App) =>
  page.evaluate(() => {
    const { journey } = window.KT2!;
    // The last point of the line is the destination, longitude first. Without a journey both
    // values are undefined and the answer is null.
    const [lng, lat] = journey?.way.line.points.at(-1) ?? [];
    return journey ? { lat, lng } : null;
  });
/**
 * Two decimals allow a difference below 0.005 degrees, about 550 m of latitude. Work and home lie
 * some 5 km apart on opposite sides of the start, so they can't be confused.
 */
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
  // The manifest has the same origin but runs none of the app's scripts. The new record can thus
  // be written before the second tab's map page starts.
  await other.goto(`${new URL(app.page.url()).origin}/manifest.webmanifest`);
  // 40 seconds ago against 60 makes the way home the newer drive.
  await other.evaluate((record) => localStorage.setItem('kt_route_state', record), JSON.stringify({ ...toHome, startedAt: Date.now() - 40_000 }));
  await other.goto(`${new URL(app.page.url()).origin}/kt`);
  await other.evaluate(() => window.phone.advance(3000));
  const said = app.heard.length;
  // The readings are numbered from 0 again, as each call of drive begins its own count; reading 20
  // of the track gets 0.
  await app.drive(track.slice(20, 150).map((reading, at) => ({ ...reading, at })));
  expect(app.heard.slice(said)).toEqual([]);
  expect(await destination(app)).toBeNull();

  await app.phone.moveTo(start);
  // The event stands for the driver turning to this tab, which then takes up the stored drive.
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await app.drive(standAt(start, 3));
  expect(await destination(app)).toEqual(near(home));
  await app.drive(driveAlong(toHome.selectedRoute!.geometry!.coordinates!).slice(0, 100));
  expect(app.heard.length).toBeGreaterThan(said);
  // It has changed hands for good.
  expect(await other.evaluate(() => window.KT2!.journey)).toBeNull();
  expect(await app.stored<RouteRecord>('kt_route_state')).toMatchObject({ destination: { name: 'Home' } });
});

test('a map page that opens while the phone is being put away guides along the drive of the page before it', async ({ app }) => {
  const toWork = await driveTo(app, work);
  await app.store('kt_route_state', toWork);
  await app.phone.moveTo(start);
  await app.open('/kt');
  const track = driveAlong(toWork.selectedRoute!.geometry!.coordinates!);
  await app.drive(track.slice(0, 10));
  // Init scripts run before a page's own, so the page opened next finds itself hidden from its
  // first moment.
  await app.page.addInitScript(() => void Object.defineProperty(document, 'hidden', { configurable: true, value: true }));
  await app.open('/kt');
  await app.drive(track.slice(10, 20).map((reading, at) => ({ ...reading, at })));
  expect(await destination(app)).toEqual(near(work));
});

/** A second tab of the main page, which the driver sees or has left. */
async function openBeside({ page }: App, isHidden: boolean): Promise<Page> {
  const other = await page.context().newPage();
  // The same context gives both tabs one storage, and the property makes this one hidden or
  // visible whatever the browser itself reports.
  await other.addInitScript((value) => void Object.defineProperty(document, 'hidden', { configurable: true, value }), isHidden);
  await other.goto(`${new URL(page.url()).origin}/kt`);
  await other.evaluate((at) => window.phone.moveTo(at), start);
  await other.evaluate(() => window.phone.advance(3000));
  return other;
}
/**
 * Starts a drive through the page's own search and then moves that page's clock on by a second, so
 * that the news can get out.
 */
const askFor = (page: Page, place: typeof home) =>
  page.evaluate((place) => window.KT2!.searchExecuteAutoNav!({ ...place, address: '' }), place).then(() => page.evaluate(() => window.phone.advance(1000)));

test.for(['/kt', '/kt2', '/korvel-tambo-map'])('%s in sight takes over the drive that a tab out of sight begins, and tells of it', async (path, { app }) => {
  const toWork = await driveTo(app, work);
  await app.store('ktAudioEnabled', '1');
  await app.store('kt_route_state', toWork);
  await app.phone.moveTo(start);
  await app.open(path);
  await app.drive(standAt(start, 3));
  const other = await openBeside(app, true);
  await askFor(other, home);
  const said = app.heard.length;
  await app.drive(standAt(start, 3));
  expect(await destination(app)).toEqual(near(home));
  // The other tab planned this route, so its geometry has to come from the stored record.
  const toHome = (await app.stored<RouteRecord>('kt_route_state'))!;
  await app.drive(driveAlong(toHome.selectedRoute!.geometry!.coordinates!).slice(0, 100));
  expect(app.heard.length).toBeGreaterThan(said);
  expect(await other.evaluate(() => window.KT2!.journey)).toBeFalsy();
});

test('of two windows side by side the one speaks where a drive was begun last, and the other once that one is put away', async ({ app }) => {
  await app.store('ktAudioEnabled', '1');
  await app.phone.moveTo(start);
  await app.open('/kt');
  await app.drive(standAt(start, 3));
  const other = await openBeside(app, false);
  const isSilent = async () => {
    const said = app.heard.length;
    // The time makes each sentence a new one, so silence can't come from the same words having
    // been spoken before.
    await app.page.evaluate(() => window.ktSpeakOnce!(`Mile ${Date.now()}.`));
    await app.pass(4);
    return app.heard.length === said;
  };
  await askFor(other, home);
  expect([await destination(app), await isSilent()]).toEqual([null, true]);
  await askFor(app.page, work);
  expect([await destination(app), await isSilent()]).toEqual([near(work), false]);
  await askFor(other, home);
  expect(await isSilent()).toBe(true);
  // The property is set before the event, because a listener reads document.hidden when the event
  // arrives.
  await other.evaluate(() => {
    Object.defineProperty(document, 'hidden', { configurable: true, value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await app.pass(1);
  // With the other window put away, this one takes over the way home and speaks again.
  expect([await destination(app), await isSilent()]).toEqual([near(home), false]);
  // Where they are the other one knew, though this one has heard nothing since.
  await askFor(app.page, work);
  expect(await destination(app)).toEqual(near(work));
});
