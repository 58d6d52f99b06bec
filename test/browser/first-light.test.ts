/*
 * Opens the map page as a driver would and checks what shows first: where the map stands, how
 * marker and camera follow the car, and what happens without a position or a connection. Positions
 * come from the simulated phone, except in one test that uses the browser's own. The tests read
 * the map through window.KTState, where view takes the camera and marker measures the arrow on the
 * screen. What is stored or refused before app.open decides how the page starts, so that order
 * matters.
 */
import { expect } from 'vitest';
import { pointAt } from '../../lib/geo.ts';
import { type App, driveAlong, test } from '../kit/test.ts';

const home = { lat: 42.3601, lng: -71.0589 };
const work = pointAt(home.lat, home.lng, 240, 2500);

/**
 * The map itself cannot leave the browser, so its figures are copied into a plain object.
 * Spreading the centre adds lng and lat beside zoom, pitch and bearing.
 */
const view = ({ page }: App) =>
  page.evaluate(() => {
    const map = window.KTState!.map!;
    return { ...map.getCenter(), zoom: map.getZoom(), pitch: map.getPitch(), bearing: map.getBearing() };
  });

/** Where the driver sees the marker, in pixels. */
async function marker({ page }: App) {
  // Measures the drawn arrow and not its coordinates, so a camera that fails to follow shows up as
  // a shifted middle.
  const box = (await page.locator('canvas.maplibregl-marker').boundingBox())!;
  return { x: Math.round(box.x + box.width / 2), y: Math.round(box.y + box.height / 2) };
}
/** In the middle, below the centre, so that more of the road ahead shows. */
const OWN_PLACE = { x: expect.closeTo(195, -1), y: expect.closeTo(582, -1) };

test('the map opens on the world, flies to the first position, and opens there the next time', async ({ app }) => {
  await app.open('/kt');
  expect(await view(app)).toMatchObject({ lng: 0, lat: 20, zoom: 2, pitch: 60 });
  // It fills the screen: no edge of the world shows at the top.
  expect(await app.page.evaluate(() => window.KTState!.map!.unproject([0, 0]).lat)).toBeLessThan(85);
  await app.phone.moveTo(home);
  await app.pass(3);
  // Four decimals allow a difference of less than 0.00005 degrees, which is about 5 metres in
  // latitude.
  const atHome = { lng: expect.closeTo(home.lng, 4), lat: expect.closeTo(home.lat, 4), pitch: 60 };
  expect(await view(app)).toMatchObject(atHome);

  // With the position refused, the second opening can know home only from what the first visit has
  // kept.
  await app.phone.refuse('position');
  await app.open('/kt');
  expect(await view(app)).toMatchObject({ ...atHome, zoom: 17 });
});

test('marker and camera follow a drive, until the driver drags the map away, and again after Recenter', async ({ app }) => {
  const [route] = await app.routes(home, work);
  const track = driveAlong(route!);
  // Point 40 is the last one of the slice driven below, so its heading is the one that map and
  // arrow must have at the end.
  const { heading } = track[40]!;
  await app.open('/kt');
  await app.drive(track.slice(0, 41));
  await app.pass(1);
  // The precision of -1 in OWN_PLACE allows less than 5 pixels either way, so x may lie between
  // 190 and 200.
  expect(await marker(app)).toEqual(OWN_PLACE);
  const following = await view(app);
  // The map gives a bearing from -180 to 180, the track a heading from 0 to 360. Adding 360 and
  // taking the rest turns -120 into 240.
  expect((following.bearing + 360) % 360).toBeCloseTo(heading!, 0);
  expect(await app.page.evaluate(() => window.KTState!.marker!.getRotation())).toBeCloseTo(heading!, 0);

  await app.drag({ x: 195, y: 300 }, { x: 195, y: 500 });
  // Lets the map come to rest, because the view taken next is compared exactly later on.
  await app.pass(2);
  const dragged = await view(app);
  expect(dragged).not.toEqual(following);
  await app.drive(track.slice(41, 50));
  // Nine more points of the drive must not move the camera at all, while the marker leaves its
  // usual place.
  expect(await view(app)).toEqual(dragged);
  expect(await marker(app)).not.toEqual(OWN_PLACE);

  await app.page.tap('#ktCenterBtn');
  await app.pass(1);
  expect(await marker(app)).toEqual(OWN_PLACE);
  // Being centred right after the tap could be a single jump. Ten more points show that the camera
  // follows again.
  await app.drive(track.slice(50, 60));
  await app.pass(1);
  expect(await marker(app)).toEqual(OWN_PLACE);
});

test('before the first turn of the wheels the arrow points along the route, however late the position comes', async ({ app }) => {
  const [selectedRoute] = await app.routes(home, work);
  await app.store('kt_last_gps', { ...home, ts: 1 });
  await app.store('kt_route_state', { active: true, destination: work, selectedRoute });
  await app.open('/kt');
  // The page has to turn to the route while it has no fresh position yet. Only then does the phone
  // report one, from a car that has not moved.
  await app.until(() => app.page.evaluate(() => window.KTState!.facesWay));
  await app.phone.moveTo(home);
  await app.pass(2);
  const arrow = await app.page.evaluate(() => window.KTState!.marker!.getRotation());
  expect(arrow % 360).toBeCloseTo(((await view(app)).bearing + 360) % 360, 0);
});

test('drivers get nothing of an earlier visit from a worker or a cache, and no buttons of developers', async ({ app }) => {
  const kept = () =>
    app.page.evaluate(async () => {
      const workers = await navigator.serviceWorker.getRegistrations();
      return { workers: workers.length, caches: (await caches.keys()).length };
    });
  // The worker's script is answered here with an empty body, so that the browser can register it
  // without such a file on the server.
  await app.page.context().route('**/old-worker.js', (route) => route.fulfill({ contentType: 'text/javascript', body: '' }));
  await app.page.evaluate(async () => {
    await navigator.serviceWorker.register('/old-worker.js');
    await caches.open('yesterday');
  });
  // Makes sure that there is something to remove. Without this the zeros after opening would prove
  // nothing.
  expect(await kept()).toEqual({ workers: 1, caches: 1 });
  await app.open('/kt');
  expect(await kept()).toEqual({ workers: 0, caches: 0 });

  // The buttons are added long after loading, so a single sweep at the start would miss them.
  await app.pass(10);
  await app.page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<div><button id="late" style="position: fixed; top: 0; border-radius: 24px">DB</button></div><button id="later">DC</button>');
  });
  expect(await app.page.isVisible('#late')).toBe(false);
  await app.page.evaluate(() => {
    const later = document.getElementById('later')!;
    later.className = 'debug-panel';
    // Changes the text inside the existing node, so no element is added. Whoever hides such
    // buttons has to notice changed text and classes as well as new elements.
    later.firstChild!.nodeValue = 'DB';
  });
  expect(await app.page.isVisible('#later')).toBe(false);
});

test('one tap on Search leaves once, past every cache', async ({ app }) => {
  await app.open('/kt');
  await app.page.tap('#ktSearchBtn');
  await app.arrive('/korvel-tambo-shell/search-v2');
  // A list with one entry shows that the tap did not leave twice. The digits behind t make the
  // address a new one for a cache.
  expect(app.leftFor).toEqual([expect.stringMatching(/\/korvel-tambo-shell\/search-v2\?t=\d+$/)]);
});

test("the browser's own positions reach the driver", async ({ app }) => {
  const { page, phone } = app;
  await phone.useOwnPosition();
  await page.context().grantPermissions(['geolocation']);
  const browser = await page.context().newCDPSession(page);
  const stand = { latitude: home.lat, longitude: home.lng, accuracy: 5 };
  await browser.send('Emulation.setGeolocationOverride', { ...stand, speed: 20, heading: 90 });
  await app.open('/kt');
  await page.waitForFunction(() => window.KT2!.gpsPosition);
  // The browser reports speed in metres per second, the page shows miles per hour: 20 times 2.237
  // is 44.7, rounded to 45.
  expect(await page.evaluate(() => window.KT2!.gpsPosition)).toMatchObject({ ...home, speed: 45, heading: 90, accuracy: 5 });
  expect(await page.innerText('#ktSpeedVal')).toBe('45');
});

test.for([
  ['/kt', '#ktCenterBtn'],
  ['/kt2', '[data-action="action-recenter"]'],
  ['/kt2', '#kt-korvel-compass'],
] as const)('on %s a driver who allows the position later is found on %s, and the notice goes', async ([path, recenter], { app }) => {
  const notice = () => app.page.innerText('#ktKorvelBubble');
  // Refused before the page opens, so that the page starts with the notice and without any
  // position.
  await app.phone.refuse('position');
  await app.open(path);
  await app.pass(2);
  expect(await notice()).toMatch(/Allow location/);
  // Without a name this lifts the refusal. The page still has to ask for the position again, which
  // the tap on the recenter control brings about.
  await app.phone.refuse();
  await app.phone.moveTo(home);
  await app.page.tap(recenter);
  await app.phone.moveTo(home);
  await app.pass(2);
  expect(await app.page.evaluate(() => window.KT2!.gpsPosition)).toMatchObject(home);
  expect(await notice()).toBe('');
});

test('Search without a connection stays on the map and says so', async ({ app }) => {
  await app.open('/kt');
  // The map is already loaded, and just this one request fails. The page has to notice that before
  // it leaves, as it could not say anything afterwards.
  await app.page.route('**/version', (request) => request.abort());
  await app.page.tap('#ktSearchBtn');
  await app.until(async () => (await app.page.innerText('#ktKorvelBubble')).startsWith('No connection'));
  expect(app.leftFor).toEqual([]);
});
