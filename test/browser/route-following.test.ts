/*
 * Follows one small made-up route in the real page, from the first spoken words to arrival. The
 * line, its steps, the stored record and the drive along it are built once, and the tests share
 * them without changing them. A test usually stores a record, opens the page through `openWith`,
 * feeds it a slice of the drive and then reads the outcome back through `nav`, `texts` and the
 * storage. The record must be stored before the page opens, because guidance starts from what is
 * found there. A later `openWith` without a record is a reload that has to make do with what the
 * page itself kept.
 */
import type { GeoJSONSource } from 'maplibre-gl';
import { expect } from 'vitest';
import { type LngLat, pointAt } from '../../lib/geo.ts';
import type { DirectionsResponse } from '../../lib/route/directions.ts';
import type { RouteRecord } from '../../lib/route/route-record.ts';
import { type App, driveAlong, during, test } from '../kit/test.ts';

const start = { lat: 42.3601, lng: -71.0589 };
/**
 * The route goes 500 north, 700 east and 400 north, 1600 in all. The bends must agree with the
 * right and left turns in `steps`.
 */
const first = pointAt(start.lat, start.lng, 0, 500);
const second = pointAt(first.lat, first.lng, 90, 700);
const end = pointAt(second.lat, second.lng, 0, 400);
/**
 * GeoJSON puts longitude first, while the points above are held as latitude and longitude.
 */
const line: LngLat[] = [start, first, second, end].map(({ lat, lng }) => [lng, lat]);
const steps = [
  { name: 'North Street', maneuver: { type: 'depart', location: line[0]! } },
  { name: 'East Street', maneuver: { type: 'turn', modifier: 'right', location: line[1]! } },
  { name: 'Dock Road', maneuver: { type: 'turn', modifier: 'left', location: line[2]! } },
  { name: 'Dock Road', maneuver: { type: 'arrive', location: line[3]! } },
];
const record: RouteRecord = {
  active: true,
  startedAt: 1,
  destination: { displayName: 'Harbor Cafe', latitude: end.lat, longitude: end.lng },
  selectedRoute: { geometry: { type: 'LineString', coordinates: line }, legs: [{ steps }] },
};

const track = driveAlong(line);
const part = (from: number, to?: number) => track.slice(from, to);
/** On the second road. */
const middle = Math.round(track.length / 2);

/**
 * The function runs inside the page, so it returns plain values that can be passed back. Without a
 * map `lineOnMap` is false rather than an error, which the test without a map relies on.
 */
const nav = ({ page }: App) =>
  page.evaluate(() => {
    const { active, stepIndex, destination } = window.KTNav!;
    const lineOnMap = Boolean(window.KTState!.map?.getLayer('kt-route-line'));
    return { active, stepIndex, destination: destination?.name, lineOnMap };
  });
const texts = (app: App) => app.heard.map(({ text }) => text);

/**
 * Without `stored` the storage is left alone, so the page resumes from what it wrote before.
 * Waiting for `active` keeps the checks that follow from reading the state before guidance has
 * begun.
 */
async function openWith(app: App, stored?: RouteRecord, address = '/kt') {
  if (stored) await app.store('kt_route_state', stored);
  await app.open(address);
  await app.until(async () => (await nav(app)).active, 5);
}

test('a stored route is followed to its end, over a reload in the middle', async ({ app }) => {
  await openWith(app, record, '/kt?nav=1');
  expect(await nav(app)).toEqual({ active: true, stepIndex: 0, destination: 'Harbor Cafe', lineOnMap: true });
  expect(texts(app)).toContain('Route started. Head straight on North Street.');
  await app.drive(part(0, middle));
  // `stepIndex` names the maneuver ahead, not the road being driven: on East Street it is 2, the
  // left turn onto Dock Road.
  expect((await nav(app)).stepIndex).toBe(2);

  await openWith(app);
  // The drive goes on at the reading where it stopped. A page that began again at step 0 after the
  // reload would fail the next check.
  await app.drive(part(middle, middle + 10));
  expect((await nav(app)).stepIndex).toBe(2);
  // Between high houses.
  const { read } = await app.drive(during(part(middle + 10), [middle + 10, middle + 35], { accuracy: 60 }), { watch: { note: '#ktManeuverNote' } });
  // The note is watched during the drive, because only a stretch of the readings has the poor
  // accuracy and the note may be gone by the end.
  expect(read.note.map(({ text }) => text)).toContain('Weak GPS');
  // What was heard before the reload still counts, so a start announced again after it would make
  // two.
  for (const once of ['Route started. Head straight on North Street.', 'You have arrived.']) {
    expect(texts(app).filter((text) => text === once)).toHaveLength(1);
  }

  await app.pass(3);
  expect(await nav(app)).toMatchObject({ active: false, lineOnMap: false });
  expect(await app.stored('kt_route_state')).toBeNull();
});

/**
 * Same start and end as `line`, but by way of a point 0.01 degrees farther west, so the two lines
 * can't be mistaken for each other.
 */
const detour: LngLat[] = [line[0]!, [line[0]![0] - 0.01, line[0]![1]], line[3]!];
const answer: DirectionsResponse = {
  routes: [
    {
      distance: 3000,
      duration: 300,
      geometry: { type: 'LineString', coordinates: detour },
      legs: [{ distance: 3000, duration: 300, steps: detour.map((location) => ({ name: 'Detour', maneuver: { location } })) }],
    },
  ],
};
/**
 * Resolves to what the page answers: true if it took the new route, false if it turned it down.
 */
const swap = (app: App, response: DirectionsResponse) =>
  app.page.evaluate((response) => window.KT2!.routeSwapRoute!(response, 'test'), response);

test('End Route forgets the route and says so; a new route that comes too late is dropped', async ({ app }) => {
  await openWith(app, record);
  await app.drive(part(0, 10));
  await app.page.click('#ktEndRouteBtn');
  // The answer arrives after the end of the route. The checks below make sure that it brought back
  // neither the guidance, the line nor the record.
  expect(await swap(app, answer)).toBe(false);
  expect(await nav(app)).toMatchObject({ active: false, lineOnMap: false });
  expect(await app.stored('kt_route_state')).toBeNull();
  expect(await app.page.isVisible('#ktEndRouteBtn')).toBe(false);
  await app.until(() => texts(app).includes('Route ended.'));
});

test('a new route to the same destination is drawn and kept, on another base map and after a reload', async ({ app }) => {
  // Reads the line from the map's own source, so it shows what is drawn and not merely what the
  // guidance believes.
  const drawn = () =>
    app.page.evaluate(async () => {
      const source = window.KTState!.map!.getSource<GeoJSONSource>('kt-route');
      return ((await source?.getData()) as GeoJSON.Feature<GeoJSON.LineString> | undefined)?.geometry.coordinates;
    });
  await openWith(app, record);
  // An answer without routes is refused and leaves the old line in place.
  expect(await swap(app, { routes: [] })).toBe(false);
  expect(await drawn()).toEqual(line);
  expect(await swap(app, answer)).toBe(true);
  expect(await drawn()).toEqual(detour);

  // With `diff: false` the style is replaced as a whole, and the route's source and layer go with
  // it, so the page has to add them again. `void` keeps the map object, which `setStyle` returns,
  // from being sent back to the test.
  await app.page.evaluate(() => void window.KTState!.map!.setStyle({ version: 8, sources: {}, layers: [] }, { diff: false }));
  await app.until(async () => (await nav(app)).lineOnMap);
  expect(await drawn()).toEqual(detour);

  // The answer carries no destination, so after the reload the name must still come from the first
  // record, while line and steps come from the new route.
  await openWith(app);
  expect(await drawn()).toEqual(detour);
  expect(await app.page.evaluate(() => window.KTNav!.steps[0]!.name)).toBe('Detour');
  expect((await nav(app)).destination).toBe('Harbor Cafe');
});

test('an arrival ends only the route that arrived', async ({ app }) => {
  // This route runs backwards and ends at `start`, so the first reading of the drive is already an
  // arrival.
  const geometry = { type: 'LineString', coordinates: [line[1]!, line[0]!] };
  const here = { ...record, destination: { name: 'Here', ...start }, selectedRoute: { geometry, steps: [{ maneuver: { type: 'arrive', location: line[0]! } }] } };
  await openWith(app, here);
  await app.drive(part(0, 1));
  expect(await app.page.evaluate(() => window.KTNav!._arrivalFired)).toBe(true);
  // The next route is loaded while the page is still busy with the arrival. The wait of 4 is
  // longer than the 3 after which the first test finds an arrived route cleared, so a late
  // clearing would show here.
  await app.store('kt_route_state', record);
  await app.page.evaluate(() => window.ktLoadRoute!());
  await app.pass(4);
  expect(await nav(app)).toMatchObject({ active: true, destination: 'Harbor Cafe' });
});

test('a phone without room for the record and without a map still guides', async ({ app }) => {
  await app.page.route('**/maplibre-gl-*.js', (request) => request.abort());
  // The complete record lies in the session storage only; the one stored below has neither line
  // nor steps. Hearing of North Street therefore shows that the complete one was used.
  await app.page.evaluate((full) => sessionStorage.setItem('kt_route_state_full', full), JSON.stringify(record));
  await openWith(app, { ...record, selectedRoute: { geometry: null, steps: [] } });
  await app.drive(part(0, middle));
  expect(await nav(app)).toMatchObject({ stepIndex: 2, destination: 'Harbor Cafe', lineOnMap: false });
  expect(texts(app)).toContain('Route started. Head straight on North Street.');

  // The map comes with the connection.
  expect(await app.page.innerText('#ktMapNotice')).toContain('once your connection is better');
  // From here on the map's script can load. Nothing is reopened, so the page must try again by
  // itself and then draw the route.
  await app.page.unrouteAll();
  await app.until(async () => (await nav(app)).lineOnMap, 20);
  expect(await app.page.isVisible('#ktMapNotice')).toBe(false);
});

test.for(['/kt', '/kt2', '/korvel-tambo-map'])('%s finds the way anew for a drive of which the phone had room for the destination only, unless it is over', async (path, { app }) => {
  const there = { name: 'Far Hotel', lat: end.lat + 0.1, lng: end.lng };
  const reduced = { ...record, destination: there, selectedRoute: { geometry: null, steps: [] } };
  // Stores the reduced record anew each time, since the first opening is expected to delete it.
  const open = async () => {
    await app.store('kt_route_state', reduced);
    await app.open(path);
    if (path === '/korvel-tambo-map') await app.page.click('#skipAudio');
  };
  const isOnTheWay = () => app.page.evaluate(() => Boolean(window.KT2!.journey?.way.steps.length));
  // Parked at the door the evening before.
  await app.store('kt_last_gps', { ...there, ts: 1000 });
  await app.phone.moveTo(there);
  await open();
  // The phone is already at the destination, so the drive counts as over and is forgotten instead
  // of being routed again.
  await app.until(async () => (await app.stored('kt_route_state')) === null);

  await app.phone.moveTo(first);
  // Away from the destination the same record is worth a new route, but the first attempts fail.
  // Once the fault is cleared, the page has to ask again without any help.
  app.backend.faults.set('/route', { status: 503 });
  await open();
  await app.pass(5);
  expect(await isOnTheWay()).toBe(false);
  app.backend.faults.clear();
  await app.until(isOnTheWay);
  expect(await app.stored<RouteRecord>('kt_route_state')).toMatchObject({ destination: { name: 'Far Hotel' } });
});

test('a lost map style is asked for again, and the route drawn on it, as on the dark map once it is night', async ({ app }) => {
  const style = '/api/korvel-tambo/map/day.json';
  await openWith(app, record);
  // Only one request is aborted, so the second attempt gets the style.
  await app.page.route(`**${style}`, (request) => request.abort(), { times: 1 });
  await app.page.evaluate((style) => void window.KTState!.map!.setStyle(style, { diff: false }), style);
  await app.pass(1);
  const name = () => app.page.evaluate(() => window.KTState!.map!.getStyle()?.name);
  expect(await name()).toBeUndefined();
  await app.until(async () => (await nav(app)).lineOnMap, 10);
  expect(await name()).toContain('day');

  // The page is not reloaded: it has to notice the changed setting by itself, which is why the
  // wait is long.
  await app.store('kt_night_mode', 'night');
  await app.until(async () => (await name())?.includes('night') && (await nav(app)).lineOnMap, 70);
});

test('who stands at the roadside and opens the page again goes on with the next turn, without another start', async ({ app }) => {
  const lately = Date.now() - 3_600_000;
  // Some 165 metres east of the first turn, so already on East Street. The position is an hour
  // old, yet step 2 must follow from it.
  await app.store('kt_last_gps', { lat: first.lat, lng: first.lng + 0.002, ts: lately });
  await openWith(app, record);
  await app.pass(3);
  expect(await nav(app)).toMatchObject({ stepIndex: 2 });
  expect(await app.page.innerText('#ktManeuverText')).toBe('Turn left onto Dock Road');

  // Refuelling beside the road.
  const pump = pointAt(first.lat, first.lng + 0.002, 180, 70);
  await app.store('kt_last_gps', { lat: pump.lat, lng: pump.lng, ts: lately });
  await openWith(app);
  expect(await nav(app)).toMatchObject({ stepIndex: 2 });
  expect(texts(app).join()).not.toContain('Route started');

  // Yet to set out from a parking lot.
  const yard = pointAt(start.lat, start.lng, 270, 70);
  await app.store('kt_last_gps', { lat: yard.lat, lng: yard.lng, ts: lately });
  await openWith(app);
  await app.pass(1);
  expect(texts(app)).toContain('Route started. Head straight on North Street.');

  // Parked near the destination, and back in the evening.
  const lot = pointAt(end.lat, end.lng, 90, 200);
  await app.store('kt_last_gps', { lat: lot.lat, lng: lot.lng, ts: lately });
  // Opened directly, because `openWith` would wait for a guidance that must not start here.
  await app.open('/kt');
  await app.pass(3);
  expect(await nav(app)).toMatchObject({ active: false });
  expect(await app.stored('kt_route_state')).toBeNull();
});
