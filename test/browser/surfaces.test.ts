/*
 * Drives the test kit's phone along short routes and checks whether the driver sees the map or the
 * camera picture. shown() takes what is visible from the opacity of the two layers, while
 * surface() asks the app which one it holds to be current. The two may differ: the app can stand
 * on 'eye' while the map still shows for want of a picture. Tests put settings and a route into
 * storage, open a page and move the phone reading by reading, so a check belongs to the place
 * reached so far. The last test counts how often the camera itself is opened.
 */
import { expect } from 'vitest';
import { distanceBetween, type LngLat, pointAt } from '../../lib/geo.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import type { Surface } from '../../map/surface.ts';
import { type App, driveAlong, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
/**
 * The route goes 500 m north and then 500 m east, so the corner lies at metre 500 and the
 * destination at metre 1000.
 */
const corner = pointAt(start.lat, start.lng, 0, 500);
const end = pointAt(corner.lat, corner.lng, 90, 500);
/**
 * Points are kept as lat and lng, but a GeoJSON line wants the longitude first.
 */
const line: LngLat[] = [start, corner, end].map(({ lat, lng }) => [lng, lat]);
/**
 * Each maneuver takes its location from the line by index, so the steps and the geometry have to
 * change together. The arrival has no road after it and so a distance of 0.
 */
const route: RouteRecord = {
  active: true,
  destination: { name: 'Harbor Cafe', ...end },
  selectedRoute: {
    geometry: { type: 'LineString', coordinates: line },
    steps: [
      { name: 'North Street', distance: 500, maneuver: { type: 'depart', location: line[0]! } },
      { name: 'East Street', distance: 500, maneuver: { type: 'turn', modifier: 'right', location: line[1]! } },
      { name: 'East Street', distance: 0, maneuver: { type: 'arrive', location: line[2]! } },
    ],
  },
};

/** What the driver sees behind the controls once the layers have stopped fading. */
const shown = ({ page }: App) =>
  page.evaluate(() => {
    // During a fade the computed opacity lies between 0 and 1 and would match neither surface.
    // Finishing the animations jumps to their end values.
    for (const animation of document.getAnimations()) animation.finish();
    const opacity = (id: string) => Number(getComputedStyle(document.getElementById(id)!).opacity);
    const layers = `${opacity('ktMap')}${opacity('ktEyeCamera')}`;
    // A visible map over a hidden camera gives '10', the reverse '01'. With both at 1 the key '11'
    // is not in the table, and the test fails with the text "map 1, camera 1".
    return { '10': 'map', '01': 'camera' }[layers] ?? `map ${opacity('ktMap')}, camera ${opacity('ktEyeCamera')}`;
  });
const surface = ({ page }: App) => page.evaluate(() => window.KT2!.currentSurface);
const letTheEyeWatch = (app: App) => app.store('kt_korvel_eye_settings_v1', { korvelEyeAwareness: true });
/**
 * mediaDevices is a getter on the prototype, so a plain assignment would not replace it; an own
 * property hides it. That lasts as long as the document does, so this has to run after the page is
 * opened.
 */
const removeCamera = ({ page }: App) =>
  page.evaluate(() => void Object.defineProperty(navigator, 'mediaDevices', { value: undefined }));

// Each row holds the words for the title, the surface that the app should report, and what is done
// to the phone once the page is open. With a missing or refused camera the app still goes to
// 'eye'; at a battery level of 0.4 it stays on 'map'.
test.for<[camera: string, surface: Surface, prepare: (app: App) => Promise<void>]>([
  ['missing', 'eye', removeCamera],
  ['refused', 'eye', ({ phone }) => phone.refuse('camera')],
  ['spared for a low battery', 'map', ({ phone }) => phone.battery({ level: 0.4 })],
])('a driver whose camera is %s keeps the map', async ([, expected, prepare], { app }) => {
  await app.store('kt_route_state', route);
  await app.open('/kt');
  await prepare(app);
  await letTheEyeWatch(app);
  const seen = new Set<string>();
  // The set gathers what is on show at each of the 15 readings, so one flash of the camera on the
  // way would fail the test, not just a wrong end.
  await app.drive(driveAlong(line).slice(0, 15), { each: async () => seen.add(await shown(app)) });
  expect(await surface(app)).toBe(expected);
  expect([...seen]).toEqual(['map']);
});

test('a driver who never let the Eye watch keeps the map', async ({ app }) => {
  await app.store('kt_route_state', route);
  await app.open('/kt');
  await app.drive(driveAlong(line).slice(0, 15));
  // The app's surface does turn to 'eye' on the open road, but without the setting no picture
  // comes and the map remains visible.
  expect([await surface(app), await shown(app)]).toEqual(['eye', 'map']);
  await app.screenshot('eye-without-camera');
});

test('the camera shows the road between the turns and makes way for the map at each', async ({ app }) => {
  await letTheEyeWatch(app);
  await app.store('kt_route_state', route);
  await app.open('/kt');
  // The changes are measured from metre 0, so the drive must not begin before the camera layer is
  // ready.
  await app.until(() => app.page.evaluate(() => document.body.classList.contains('kt-eye-live')));
  const changes: Array<[metres: number, shown: string]> = [];
  await app.drive(driveAlong(line), {
    each: async ({ metres }) => {
      const now = await shown(app);
      // Only a change is noted. On the empty list at(-1) is undefined, so the first reading is
      // recorded too.
      if (changes.at(-1)?.[1] !== now) changes.push([metres, now]);
      // Returning false ends the drive. 720 m is just past the last expected change at 700 and
      // well short of the arrival at 1000.
      return metres < 720;
    },
  });
  // The start counts as a maneuver.
  expect(changes.map(([, shown]) => shown)).toEqual(['map', 'camera', 'map', 'camera', 'map']);
  // The map returns 300 m before a maneuver and leaves 75 m after it. For the corner at 500 that
  // gives 200 and 575, for the start 75, and for the arrival at 1000 it gives 700. The 20 m allow
  // for the distance between two readings.
  for (const [i, metres] of [0, 75, 200, 575, 700].entries()) expect(Math.abs(changes[i]![0] - metres)).toBeLessThan(20);
});

test('a driver keeps the surface that they choose, past a turn and a look at another page', async ({ app }) => {
  const ways: Array<[heading: number, metres: number]> = [[0, 1500], [90, 700], [0, 700], [90, 400]];
  const turns = [start];
  // Each point is measured from the one pushed before it, so four legs make five points, with the
  // turns at 1500, 2200 and 2900 m.
  for (const [heading, metres] of ways) turns.push(pointAt(turns.at(-1)!.lat, turns.at(-1)!.lng, heading, metres));
  const line: LngLat[] = turns.map(({ lat, lng }) => [lng, lat]);
  const kinds = [{ type: 'depart' }, ...['right', 'left', 'right'].map((modifier) => ({ type: 'turn', modifier })), { type: 'arrive' }];
  // There are five steps but four legs. The arrival finds no leg at its index and falls back to a
  // distance of 0.
  const steps = kinds.map((kind, i) => ({ name: `Road ${i}`, distance: ways[i]?.[1] ?? 0, maneuver: { ...kind, location: line[i]! } }));
  await app.store('kt_route_state', {
    active: true,
    destination: { name: 'Harbor Cafe', ...turns.at(-1)! },
    selectedRoute: { geometry: { type: 'LineString', coordinates: line }, steps },
  });
  await app.open('/kt');
  // All calls of driveTo share this track. Readings are taken off its front as they are driven, so
  // the next call goes on where the last one ended, even over a change of page.
  const track = driveAlong(line);
  /** Drives on to so many metres behind the start or a turn, and tells what was seen on the way. */
  const driveTo = async (turn: number, metres: number) => {
    const place = pointAt(turns[turn]!.lat, turns[turn]!.lng, ways[turn]![0], metres);
    const seen = new Set<string>();
    // A copy is driven, because the callback shortens the track during the drive.
    await app.drive([...track], {
      each: async ({ position }) => {
        track.shift();
        seen.add(await shown(app));
        // Stops at the first reading within 10 m of the place. That reading has already been added
        // to what was seen.
        return distanceBetween(position.lat, position.lng, place.lat, place.lng) > 10;
      },
    });
    return [...seen];
  };
  // The label is the one before the tap and names where the tap leads: 'EYE VIEW' brings the
  // camera, 'MAP VIEW' the map.
  const choose = async (label: string) => {
    const tab = app.page.locator('#ktTabEye');
    expect(await tab.textContent()).toBe(label);
    await tab.tap();
    await app.until(async () => (await shown(app)) === (label === 'EYE VIEW' ? 'camera' : 'map'));
  };

  await driveTo(0, 400);
  await choose('EYE VIEW');
  expect(await driveTo(0, 600)).toEqual(['camera']);
  await choose('MAP VIEW');
  expect(await driveTo(0, 800)).toEqual(['map']);
  // The pattern takes just the "kt" at the end of the address, so the origin stays as it is.
  await app.page.goto(app.page.url().replace(/kt$/, 'korvel-tambo-shell/search-v2'));
  await app.open('/kt');
  // 1300 m is still 200 m before the turn, and what was chosen before the other page was opened
  // still holds.
  expect(await driveTo(0, 1300)).toEqual(['map']);

  await choose('EYE VIEW');
  // At 1450 m the turn is 50 m away, where the map would show by itself. The driver's choice goes
  // before that.
  expect(await driveTo(0, 1450)).toEqual(['camera']);
  expect(await app.page.locator('#ktManeuverText').innerText()).toContain('Road 1');
  await app.screenshot('eye-chosen-near-a-turn');
  await app.open('/kt');
  await app.until(async () => (await shown(app)) === 'camera');
  expect(await driveTo(1, 300)).toEqual(['camera']);
  // The next turn has its map again.
  expect(await driveTo(1, 600)).toEqual(['camera', 'map']);

  // The stretch begins at a turn that still has the map, so just the last thing seen counts.
  expect((await driveTo(2, 200)).at(-1)).toBe('camera');
  await app.page.tap('#ktMicOrb');
  await app.pass(1);
  await app.phone.say('show the map');
  await app.until(async () => (await shown(app)) === 'map');
  // 200 m past the turn the camera could have come back by itself. The spoken choice keeps the
  // map.
  expect(await driveTo(3, 200)).toEqual(['map']);
});

test('a tap opens the Eye, and the map comes back when its picture ends', async ({ app }) => {
  await app.open('/kt');
  const tab = app.page.locator('#ktTabEye');
  expect(await shown(app)).toBe('map');
  await tab.tap();
  await app.until(async () => (await shown(app)) === 'camera');
  expect(await tab.textContent()).toBe('MAP VIEW');
  await app.open('/korvel-tambo-shell/search-v2');
  await app.open('/kt');
  // The opened Eye outlasts a visit to another page.
  await app.until(async () => (await shown(app)) === 'camera');
  await app.screenshot('eye');
  // With the camera on show a drag must not reach the map beneath and stop it from following the
  // driver.
  await app.drag({ x: 195, y: 300 }, { x: 195, y: 500 });
  expect(await app.page.evaluate(() => window.KTState!.followUser)).toBe(true);
  await app.page.evaluate(() => {
    const [track] = window.KTCameraBrokerV20!.getStream()!.getTracks();
    track!.stop();
    // Calling stop() on a track fires no 'ended' event, so the test sends the event that a camera
    // lost to the system would cause.
    track!.dispatchEvent(new Event('ended'));
  });
  expect([await surface(app), await shown(app)]).toEqual(['eye', 'map']);
  await tab.tap();
  expect([await surface(app), await tab.textContent()]).toEqual(['map', 'EYE VIEW']);

  await tab.tap();
  // Back closes the Eye and leaves the driver on the same page.
  await app.page.goBack();
  expect([await surface(app), await tab.textContent()]).toEqual(['map', 'EYE VIEW']);
});

test.for(['profile', 'settings'])('"Eye View" below the page %s opens the Eye, and "Map" the map', async (page, { app }) => {
  await app.store('kt_route_state', route);
  const open = async (item: string) => {
    await app.open(`/korvel-tambo-shell/${page}`);
    await app.page.tap(`.kt-shell-nav-item:has-text("${item}")`);
    await app.arrive('/kt');
  };
  await open('Eye View');
  await app.until(async () => (await shown(app)) === 'camera');
  await app.drive(driveAlong(line).slice(0, 5));
  expect(await shown(app)).toBe('camera');
  // Where there is only "Map", it is the way back to what was chosen.
  await app.open('/korvel-tambo-shell/search-v2');
  await app.page.tap('.kt-shell-nav-item:has-text("Map")');
  await app.arrive('/kt');
  await app.until(async () => (await shown(app)) === 'camera');
  await open('Map');
  await app.drive(driveAlong(line).slice(15, 20));
  expect(await shown(app)).toBe('map');
});

test('"Eye View" opens the camera of the one-page app for who came from there', async ({ app }) => {
  await app.open('/kt2');
  await app.open('/korvel-tambo-shell/profile');
  await app.page.tap('.kt-shell-nav-item:has-text("Eye View")');
  await app.arrive('/kt2');
  // Both classes have to be there; either one alone does not count as a visible Eye.
  const isEyeShown = () => app.page.evaluate(() => ['kt-ar-camera-live', 'kt-ar-layer-active'].every((mark) => document.body.classList.contains(mark)));
  await app.until(isEyeShown);
  expect(await app.page.isVisible('#kt-eye-camera-feed')).toBe(true);
  await app.screenshot('one-page-eye');

  // It stays after a look at another screen and another page, until the driver chooses the map.
  await app.page.tap('#kt-bottom-nav [data-nav="search"]');
  await app.until(async () => !(await isEyeShown()));
  await app.page.goBack();
  await app.until(isEyeShown);
  await app.open('/korvel-tambo-shell/music-v2');
  await app.open('/kt2');
  await app.until(isEyeShown);
  await app.page.tap('#kt-bottom-nav [data-nav="map"]');
  await app.open('/kt2');
  // Waits before checking that something is absent. Right after loading, the camera would be
  // missing even if it were about to open.
  await app.pass(2);
  expect(await isEyeShown()).toBe(false);
});

test('a driver who opens the Eye without a camera is told why the map stays', async ({ app }) => {
  await app.open('/kt');
  await app.phone.refuse('camera');
  await app.page.locator('#ktTabEye').tap();
  const bubble = app.page.locator('#ktKorvelBubble');
  await app.until(async () => (await bubble.innerText()) === 'No camera picture');
  await app.screenshot('eye-refused');
});

test('a driver who cruises without a picture opens the Eye with one tap', async ({ app }) => {
  await app.store('kt_route_state', route);
  await app.open('/kt');
  await app.until(() => app.page.evaluate(() => window.KTNav!.active));
  // Ends at the reading where the app turns to 'eye' by itself.
  await app.drive(driveAlong(line), { each: async () => (await surface(app)) !== 'eye' });
  const tab = app.page.locator('#ktTabEye');
  // The tab goes by what is seen: it offers 'EYE VIEW' although the surface is 'eye' already, so
  // the first tap opens the camera and does not lead to the map.
  expect([await surface(app), await shown(app), await tab.textContent()]).toEqual(['eye', 'map', 'EYE VIEW']);
  await tab.tap();
  await app.until(async () => (await shown(app)) === 'camera');
  // The phone's Back ends neither the drive nor its guidance.
  await app.page.goBack();
  expect([new URL(app.page.url()).pathname, await app.page.textContent('#ktToast')]).toEqual(['/kt', 'Tap ✕ to end the route.']);
});

test('the camera is opened once for all who ask, and closed when the battery runs low', async ({ app }) => {
  await app.open('/kt');
  await app.page.evaluate(() => {
    const devices = navigator.mediaDevices;
    // getUserMedia must be called on its own object, so it is bound before the counting version
    // replaces it.
    const open = devices.getUserMedia.bind(devices);
    const calls: string[] = [];
    devices.getUserMedia = (wanted) => {
      calls.push('opened');
      return open(wanted);
    };
    const KTVision = { start: ({ id }: Element) => calls.push(`watches ${id}`), stop: () => calls.push('stopped') };
    Object.assign(window, { calls, KTVision });
  });
  const ask = (force: boolean) =>
    app.page.evaluate(async (force) => {
      const { ensure } = window.KTCameraBrokerV20!;
      const [one, other] = await Promise.all([ensure({ force }), ensure({ force })]);
      // True when both simultaneous calls get the same live stream. If both get none, the result
      // is empty and not false, hence toBeFalsy below.
      return one === other && one?.active;
    }, force);
  // splice(0) empties the list in the page, so each check sees what happened since the one before.
  const calls = () => app.page.evaluate(() => (window as unknown as { calls: string[] }).calls.splice(0));

  expect(await ask(false)).toBe(true);
  // Two requests but one 'opened' show that the second joined the first.
  expect(await calls()).toEqual(['opened', 'watches ktEyeCamera']);
  await app.phone.battery({ level: 0.4 });
  expect(await calls()).toEqual(['stopped']);
  expect(await ask(false)).toBeFalsy();
  // With force the camera opens again even at the low battery level that closed it.
  expect(await ask(true)).toBe(true);
  expect(await calls()).toEqual(['opened', 'watches ktEyeCamera']);
});
