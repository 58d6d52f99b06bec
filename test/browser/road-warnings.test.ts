/*
 * Drives along whole routes and checks what the driver hears and sees of hazards, railways, work
 * zones and speed limits. Most tests store a route with `startRoute`, place reports along its line
 * with `report` and `at`, and only then open the drive page, which takes up the route. `app.drive`
 * plays the readings and gives back what was heard and what the watched elements showed, both with
 * the metres driven by then. Each warning can so be held against the place it is about. Many
 * checks are for silence: on repeats, on other streets and on what lies behind.
 */
import { expect, vi } from 'vitest';
import { NETWORK_HEADER } from '../../gateway/networks.ts';
import { type LatLng, type LngLat, pointAt } from '../../lib/geo.ts';
import { HAZARD_KEYS } from '../../lib/hazards/kinds.ts';
import { WARNED } from '../../lib/hazards/table.ts';
import { prepareLine } from '../../lib/route/route-line.ts';
import { lengthOf, pointAlong } from '../../lib/route/route-progress.ts';
import { FEET_PER_METRE } from '../../lib/units.ts';
import { type App, driveAlong, during, jitter, standAt, test } from '../kit/test.ts';

// A street with a railway across it, and with a lower limit at its far end.
const FROM = { lat: 42.3598, lng: -71.036 };
/**
 * Both ends have the same latitude, so the way leads east for about 1.5 kilometres. In the reports
 * below heading 90 therefore goes with the driver, 270 against them and 0 across.
 */
const TO = { lat: 42.3598, lng: -71.018 };

/** Gives the driver a route, and answers its line. */
async function startRoute(app: App): Promise<LngLat[]> {
  const [route] = await app.routes(FROM, TO);
  // The route has to be in storage before the drive page opens. A page that is already open must
  // be told to load it, as one test below does.
  await app.store('kt_route_state', { active: true, startedAt: 1, destination: TO, selectedRoute: route });
  return route!.geometry!.coordinates!;
}

/** Another driver's report. */
async function report({ backend }: App, type: string, [lng, lat]: LngLat, heading?: number, deviceId?: string, words = {}): Promise<string> {
  // This goes straight to the backend, past the page, so the app under test doesn't take the
  // report for its own. The device id also serves as the network, which makes reports from one
  // phone come from one network. `words` is spread first and can't replace the fields after it,
  // and an undefined heading is left out of the JSON.
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/community-hazards`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', [NETWORK_HEADER]: deviceId ?? '' },
    body: JSON.stringify({ ...words, type, lat, lng, heading, deviceId, evidenceImage: 'data:image/png;base64,aaaa' }),
  });
  expect(response.ok).toBe(true);
  return ((await response.json()) as { hazardId: string }).hazardId;
}

/** The place after a part of the way. */
function at(line: LngLat[], part: number): LngLat {
  // `part` runs from 0 at the start to 1 at the end and measures length, not the number of points.
  // The result is longitude first, as `report` takes it.
  const { lat, lng } = pointAlong(prepareLine(line), part * lengthOf(prepareLine(line)));
  return [lng, lat];
}

test('a driver hears each warning once, in time, and sees the limit of the road', async ({ app }) => {
  const line = await startRoute(app);
  // The pothole lies amid the forty reports that follow: those with an odd number come before it
  // at 0.77, the even ones after it at 0.83.
  await report(app, 'pothole', at(line, 0.8));
  const crossing = HAZARD_KEYS.filter((key) => key !== 'pothole' && !WARNED[key].overrides.length);
  // Nearer, and for those who cross the road: the page is told of twenty hazards at most.
  for (let i = 0; i < 40; i++) await report(app, crossing[i % crossing.length]!, at(line, i % 2 ? 0.77 : 0.83), 0, 'ktd-a-hostile-phone');
  // Reported by somebody going the other way.
  await report(app, 'debris', at(line, 0.7), 270);
  // Nobody needs to hear of what they reported themselves.
  await app.store('kt_own_hazard_reports', [await report(app, 'construction', at(line, 0.6))]);
  await app.open('/kt?nav=1');
  await app.pass(2);
  // An answer that never comes silences nobody for long.
  for (const path of ['/hazards/feed', '/road/traffic-controls']) app.backend.faults.set(path, { hang: true }, 1);
  const drive = await app.drive(driveAlong(line), { watch: { limit: '#ktLimitVal' } });

  const metresOf = (words: RegExp) => drive.heard.filter(({ text }) => words.test(text)).map(({ metres }) => metres);
  // The first match is the warning itself, and anything after it would be a repeat.
  const [pothole, ...more] = metresOf(/pothole/i);
  expect(more).toEqual([]);
  // The pothole lies at 0.8 of the way, so a warning before the half leaves at least three tenths
  // of the route to react.
  expect(pothole).toBeLessThan(lengthOf(prepareLine(line)) / 2);
  expect(metresOf(/debris|object|construction|work zone/i)).toHaveLength(0);
  expect(metresOf(/railroad/i)).toHaveLength(1);
  // Together with the line above, this means that just one sentence speaks of a railroad, and that
  // it is exactly this one.
  expect(metresOf(/^Railroad crossing ahead on your route\.$/)).toHaveLength(1);
  const [change, ...again] = drive.heard.filter(({ text }) => /speed limit decreases to 35 miles per hour/.test(text));
  expect(again).toEqual([]);

  const signs = drive.read.limit.map(({ text }) => text);
  // Only the last two texts count, since the sign may show something else until the first limit is
  // known.
  expect(signs.slice(-2)).toEqual(['40', '35']);
  const lower = drive.read.limit.at(-1)!.metres;
  const [, feet] = /^in (\d+) feet/.exec(change!.text)!;
  // The sign changes where the lower limit begins, so this is the distance that the words gave the
  // driver.
  expect(lower - change!.metres).toBeGreaterThan(150);
  // The sign follows the road some metres later.
  expect(Math.abs(lower - change!.metres - Number(feet) / FEET_PER_METRE)).toBeLessThan(50);
});

test('with a weak signal all the way a driver hears of what lies ahead on their route, not of the next street or of what lies behind', async ({ app }) => {
  const line = await startRoute(app);
  const [lng, lat] = at(line, 0.6);
  await report(app, 'pothole', at(line, 0.8), 90);
  // 0.0012 degrees of latitude is about 133 metres, which puts this report north of the route
  // though its heading is the driver's own.
  await report(app, 'debris', [lng, lat + 0.0012], 90);
  const track = driveAlong(line);
  // Every reading is both moved aside and marked as inaccurate, so the app can't wait for a good
  // one.
  const weak = during(during(track, [0, track.length], jitter(45)), [0, track.length], { accuracy: 60 });
  await app.open('/kt?nav=1');
  await app.pass(2);
  const half = Math.round(track.length / 2);
  const first = await app.drive(weak.slice(0, half));
  // The road that the route follows there, by none of the readings.
  const [road, known] = await app.page.evaluate(() => {
    const { way, where } = window.KT2!.journey!;
    return [way.steps[where.stepIndex - 1]!.name, window.KT2!.currentRoadName];
  });
  expect(known).toBe(road);
  // This is reported only after half of the readings, at 0.35 of the way, so it is new to the app
  // but already behind the driver.
  await report(app, 'construction', at(line, 0.35), 90);
  const second = await app.drive(weak.slice(half));
  const heard = [...first.heard, ...second.heard].map(({ text }) => text);
  expect(heard.filter((text) => /pothole/i.test(text))).toHaveLength(1);
  expect(heard.filter((text) => /debris|object|construction|work zone/i.test(text))).toEqual([]);
});

test('the sign keeps to the limit of the road with a weak signal, is red for who drives faster, and shows none after an unanswered turn or off the road', async ({ app }) => {
  const track = driveAlong(await startRoute(app));
  await app.open('/kt?nav=1');
  await app.drive(track.slice(0, 20));
  const weakly: [number, number] = [20, 60];
  // Readings 20 to 59 are weak. The drive goes on to 69, so the return to good readings is watched
  // as well.
  const weak = during(during(track, weakly, jitter(600)), weakly, { accuracy: 1500 });
  const { read } = await app.drive(weak.slice(20, 70), { watch: { limit: '#ktLimitVal' } });
  // A single entry means that the sign never changed in between, not even for a moment.
  expect(read.limit.map(({ text }) => text)).toEqual(['40']);

  // The class follows the text after a space, so "40 " with nothing behind it is a sign without
  // any mark.
  const sign = () => app.page.evaluate(() => `${document.getElementById('ktLimitVal')!.textContent} ${document.getElementById('ktLimitSign')!.className}`);
  // Speeds are in metres per second. 19 is about 42.5 miles per hour, a little above the limit of
  // 40 and not yet marked; 22 is about 49 and is.
  await app.drive([{ ...track[70]!, speed: 19 }]);
  expect(await sign()).toBe('40 ');
  await app.drive([{ ...track[71]!, speed: 22 }]);
  expect(await sign()).toBe('40 over');

  // Nobody answers for the street that the driver turns into.
  app.backend.faults.set('/road/speed-limit', { status: 503 });
  const { lat, lng } = track[71]!;
  // A point 250 metres due south, off the route's street.
  const aside = pointAt(lat, lng, 180, 250);
  await app.drive(driveAlong([[lng, lat], [aside.lng, aside.lat]]));
  // The 40 of the street that was left must not stay on the sign when no answer comes for the new
  // one.
  expect(await sign()).toBe('-- unknown');
  app.backend.faults.clear();

  await app.drive(track.slice(72, 76));
  expect(await sign()).toContain('40');
  await app.drive(standAt({ lat: 42.37252, lng: -71.07157 }, 5));
  expect(await sign()).toBe('-- unknown');
});

test('nobody hears of a railway in other streets, nor of a limit that has begun', async ({ app }) => {
  const warnings = async (from: LatLng, to: LatLng) => {
    const [route] = await app.routes(from, to);
    await app.store('kt_route_state', { active: true, startedAt: 1, destination: to, selectedRoute: route });
    await app.open('/kt?nav=1');
    // Only the first 32 readings are driven, so the lists speak of the beginning of each route.
    const { heard } = await app.drive(driveAlong(route!).slice(0, 32));
    return heard.map(({ text }) => text).filter((text) => /railroad|speed limit/i.test(text));
  };
  // A railway crosses the streets beside this one.
  const limitAhead = 'in 500 feet, speed limit increases to 35 miles per hour.';
  // This route crosses the 180th meridian: from 179.99 to -179.97229 is less than 0.04 degrees
  // eastward, not nearly 360 back. Plain subtraction of longitudes would go wrong here.
  expect(await warnings({ lat: -18.14, lng: 179.99 }, { lat: -18.13686, lng: -179.97229 })).toEqual([limitAhead]);
  // The limit rises with the first turn.
  expect(await warnings({ lat: -1.286, lng: 36.817 }, { lat: -1.27476, lng: 36.79752 })).toEqual([]);
});

test('who parks where they have heard of a limit ahead hears of it no more, all night', async ({ app }) => {
  const [from, to] = [{ lat: -18.14, lng: 179.99 }, { lat: -18.13686, lng: -179.97229 }];
  const [route] = await app.routes(from, to);
  await app.store('kt_route_state', { active: true, startedAt: 1, destination: to, selectedRoute: route });
  await app.open('/kt?nav=1');
  const limits = () => app.heard.filter(({ text }) => /speed limit/.test(text)).length;
  let place = from;
  // The callback notes each place and then says whether to go on. It turns false with the first
  // word of a limit, so the drive stops right where the driver heard it.
  await app.drive(driveAlong(route!), { each: ({ position }) => ((place = position), limits() === 0) });
  await app.phone.moveTo({ lat: place.lat, lng: place.lng });
  // The phone stays where it is while time goes by. The count covers everything heard since the
  // start, so one repeat would make it two.
  await app.pass(600);
  expect(limits()).toBe(1);
});

test('an urgent hazard is told once and shown beside the next maneuver, which goes on', async ({ app }) => {
  const line = await startRoute(app);
  await report(app, 'accident', at(line, 0.5));
  // In the next street.
  const [lng, lat] = at(line, 0.3);
  const aside = pointAt(lat, lng, 0, 130);
  await report(app, 'flooding', [aside.lng, aside.lat]);
  await app.open('/kt?nav=1');
  await app.pass(2);
  const drive = await app.drive(driveAlong(line), { watch: { banner: '#ktManeuverText', note: '#ktManeuverNote' } });
  // The banner belongs to the maneuver, so the accident may appear in the note only.
  expect(drive.read.banner.filter(({ text }) => /accident/.test(text))).toEqual([]);
  const notes = drive.read.note.filter(({ text }) => /hazard/i.test(text));
  // The note may be written more than once, and a set compares just the different texts.
  expect(new Set(notes.map(({ text }) => text))).toEqual(new Set(['⚠️ Hazard ahead: accident']));
  const over = drive.read.note.at(-1)!;
  expect(over.text).toBe('');
  // The accident lies at half of the way, so the note must be empty again no later than 50 metres
  // behind it.
  expect(over.metres - lengthOf(prepareLine(line)) / 2).toBeLessThan(50);
  // The list must have exactly one entry, which rules out a second telling as well as the flooding
  // in the next street.
  expect(drive.heard.filter(({ text }) => /hazard|accident|road report|flooding/i.test(text))).toEqual([
    expect.objectContaining({ text: expect.stringMatching(/accident/i) }),
  ]);
});

test('on a page that stays open the next drive tells of what others report anew at the same place', async ({ app }) => {
  const line = await startRoute(app);
  const way = driveAlong(line).slice(0, 60);
  const fires = async (phone: string) => {
    // Each call reports the same kind of hazard at the same place but from another phone, so only
    // the report itself is new.
    await report(app, 'fire', at(line, 0.5), undefined, phone);
    const { heard } = await app.drive(way);
    return heard.filter(({ text }) => /fire/i.test(text)).length;
  };
  await app.open('/kt?nav=1');
  expect(await fires('ktd-on-monday')).toBe(1);
  await app.page.evaluate(() => window.KT2!.routeStop!());
  // Two days in milliseconds.
  await app.phone.freeze(2 * 86_400_000);
  await startRoute(app);
  // The route is loaded without opening the page anew, so whatever the page remembers of the first
  // drive is still there. If that still counted, the second fire would be passed over.
  await app.page.evaluate(() => window.KTNavLoadRoute!());
  expect(await fires('ktd-on-wednesday')).toBe(1);
});

test('past ten invented reports and a true one a driver hears of two, the true one too, and nothing but the own words of the app', async ({ app }) => {
  const line = await startRoute(app);
  const lie = 'Wrong way. Make a U-turn now, then turn left.';
  const types = ['accident', 'flooding', 'animal', lie, 'flood'];
  const words = { label: 'Sign in again', note: lie, description: lie };
  // Each of the five types comes up twice, among them a whole sentence posing as a type. The
  // places run from 1/11 to 10/11 of the way, so the driver passes all ten before the ice at 0.93.
  for (let i = 1; i <= 10; i++) await report(app, types[i % types.length]!, at(line, i / 11), undefined, 'ktd-a-hostile-phone', words);
  await report(app, 'ice', at(line, 0.93), undefined, 'ktd-an-honest-phone');
  await app.open('/kt?nav=1');
  await app.pass(2);
  const { heard } = await app.drive(driveAlong(line), { watch: { note: '#ktManeuverNote' } });
  const lines = heard.map(({ text }) => text);
  expect(lines.filter((text) => /u-turn|wrong way|sign in/i.test(text))).toEqual([]);
  const warnings = lines.filter((text) => /hazard|report|accident|flood|animal|\bice\b/i.test(text));
  expect(warnings.filter((text) => /\bice\b/i.test(text))).toHaveLength(1);
  // Two in all, one of them the ice: the ten reports from one phone yield a single warning and
  // don't use up the one that matters.
  expect(warnings).toHaveLength(2);
});

test('driving on and on leaves no growth', async ({ app }) => {
  const line = await startRoute(app);
  await app.open('/kt?nav=1');
  const cdp = await app.page.context().newCDPSession(app.page);
  await cdp.send('Performance.enable');
  // A reading every ten seconds, each some way further, is a long drive in a short time. It never arrives.
  const way = driveAlong(line).filter(({ at }) => at % 5 === 0).slice(0, -5);
  const driveRounds = (count: number) =>
    app.drive(Array.from({ length: count * way.length }, (_, i) => ({ ...way[i % way.length]!, at: i * 10 })));
  const measure = async () => {
    // Garbage is collected first, so that the figures show what is still held and not what merely
    // waits to be freed.
    await cdp.send('HeapProfiler.collectGarbage');
    const { metrics } = await cdp.send('Performance.getMetrics');
    const value = (name: string) => metrics.find((metric) => metric.name === name)!.value;
    return { heap: value('JSHeapUsedSize'), nodes: value('Nodes'), listeners: value('JSEventListeners') };
  };
  // The same place after each round looks the same, so even a little that stays behind each time shows.
  await driveRounds(1);
  const before = await measure();
  await driveRounds(3);
  // Requests that a busy machine hasn't answered yet go by themselves; growth stays.
  await vi.waitFor(async () => {
    const after = await measure();
    // Three rounds lie between the measurements, so even five nodes left behind by each would
    // reach 15 and fail.
    expect(after.nodes).toBeLessThan(before.nodes + 15);
    expect(after.listeners).toBeLessThan(before.listeners + 15);
    expect(after.heap).toBeLessThan(before.heap + 1_000_000);
  }, 10_000);
});

test('a work zone is announced once, and only when that is switched on', async ({ app }) => {
  const around = `road/massdot-nearby?lat=${FROM.lat}&lng=${FROM.lng}&radius=5000`;
  const reply = await fetch(`http://127.0.0.1:${app.backend.port}/api/korvel-tambo/${around}`);
  // The zone is taken from the backend's own answer, so the drive leads to a place that the app
  // can learn of too.
  const { lat, lng } = ((await reply.json()) as { results: LatLng[] }).results[0]!;
  const south = pointAt(lat, lng, 180, 700);
  // The drive starts 700 metres south of the zone and ends at it.
  const past = driveAlong([
    [south.lng, south.lat],
    [lng, lat],
  ]);
  // This counts everything heard in the test so far. The 0 after the first drive is what lets the
  // 1 at the end stand for the second drive alone.
  const announced = () => app.heard.filter(({ text }) => text.includes('Work zone ahead.')).length;
  await app.open('/kt');
  await app.drive(past);
  expect(announced()).toBe(0);
  await app.open('/kt');
  // The switch is set after the page has opened, because it is a method of the page's own object.
  await app.page.evaluate(() => window.KT2!.setMassdotWarningsEnabled!(true));
  await app.drive(past);
  expect(announced()).toBe(1);
});

test('a phone that can not draw maps still warns of a railway, also where it has no connection by then', async ({ app }) => {
  const [route] = await app.routes(FROM, TO);
  await app.page.addInitScript(() => {
    // This runs before the page's own scripts, so no canvas ever gives a context to draw a map
    // with.
    HTMLCanvasElement.prototype.getContext = () => null;
  });
  // No route is stored here, and so the sentence expected at the end lacks the words "on your
  // route".
  await app.open('/kt');
  const way = driveAlong(route!);
  // The first ten readings are driven with the backend answering. After that both requests fail,
  // so the warning has to come from what was fetched by then.
  await app.drive(way.slice(0, 10));
  app.backend.faults.set('/road/traffic-controls', { status: 503 });
  app.backend.faults.set('/map/overpass', { status: 503 });
  const { heard } = await app.drive(way.slice(10));
  expect(heard.map(({ text }) => text)).toContain('Railroad crossing ahead.');
});
