/*
 * Drives whole routes on the map page with simulated position readings and checks what the driver
 * sees and hears. Most tests run the same way: place the phone, pass the gate with `enterDrive`,
 * let `setOff` choose a way and answer its line and turns, then feed `app.drive` a track made from
 * that line or bent away from it. The page's own state, the stored route record and the spoken
 * lines are then compared with the metres at which things should happen. `app.heard` gathers
 * speech over a whole test, so tests note its length to look at what came later.
 */
import { expect } from 'vitest';
import { angleBetween, bearingBetween, distanceBetween, type LatLng, type LngLat, pointAt } from '../../../lib/geo.ts';
import { newRoute, withNewRoute } from '../../../lib/route/new-route.ts';
import { asDirections } from '../../../lib/route/route-option.ts';
import type { RouteRecord } from '../../../lib/route/route-record.ts';
import { routeThrough } from '../../../lib/route/route-through.ts';
import { measure } from '../../kit/line.ts';
import { type App, driveAlong, goingStraightAfter, inTurn, standAt, test } from '../../kit/test.ts';
import { enterDrive, findWays } from './enter.ts';

const home = { lat: 42.3601, lng: -71.0589 };

interface Turn {
  text: string;
  metres: number;
}

/** Types a destination, takes the first way, and answers its line and turns. */
async function setOff(app: App, destination: string): Promise<{ line: LngLat[]; turns: Turn[] }> {
  await findWays(app, destination);
  expect(await app.page.textContent('#ktFoundPlace')).toMatch(new RegExp(destination, 'i'));
  await app.page.click('.route-card[data-route="0"]');
  return app.page.evaluate(() => {
    const { geometry, steps } = window.KTState!.route!;
    let metres = 0;
    // A step's distance is the road after it, so a turn lies at the sum of the distances before
    // it: steps of 120, 300 and 80 metres begin at 0, 120 and 420. The sum runs over all steps,
    // and the first, the last and the mere changes of name are dropped only afterwards, or the
    // later turns would lie too near.
    const turns = steps.map((step, i) => ({ text: step.instruction!, metres: i ? (metres += steps[i - 1]!.distance!) : 0 }));
    // Where the road only changes its name there is nothing to do.
    return { line: geometry, turns: turns.slice(1, -1).filter(({ text }) => !text.startsWith('Continue')) };
  });
}

/** Where the driver is on the screen, as a part of its width and height. */
const ownPlace = ({ page }: App) =>
  page.evaluate(() => {
    const { map, userPos } = window.KTMap!;
    const { x, y } = map!.project(userPos!);
    const { clientWidth, clientHeight } = map!.getCanvas();
    // Pixels count from the top left corner, so a y above 0.5 is below the middle of the screen.
    return { x: x / clientWidth, y: y / clientHeight };
  });

const farFrom = (a: LatLng, b: LatLng) => distanceBetween(a.lat, a.lng, b.lat, b.lng);
const feet = (text: string) => {
  // Reads "in 500 feet" as 500 and "in 0.3 miles" as 1584. A text without such a distance makes
  // the match null, and taking it apart then throws and fails the test.
  const [, amount, unit] = /in ([\d.]+) (ft|feet|mi)/.exec(text)!;
  return Number(amount) * (unit === 'mi' || unit === 'miles' ? 5280 : 1);
};

test('every turn is shown and said by road until it is done, with the Eye never opened, and the drive ends at the destination', async ({ app }) => {
  await app.phone.moveTo(home);
  // Of another page, long ago: it mustn't turn this map.
  await app.store('kt_route_state', { active: true, selectedRoute: { geometry: { coordinates: [[0, 0], [1, 1]] }, steps: [] } });
  await app.store('kt_nav_settings_v1', { avoidHighways: true });
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Hazel Grill');
  // Parked, with one reading so far.
  expect(feet(`in ${await app.page.textContent('#topManeuverAway')}`) / 3.281).toBeCloseTo(turns[0]!.metres, -1);
  const asked = app.backend.faults.received.find(({ path }) => path === '/route')!;
  // This test stores nothing about tolls, yet the request must carry that preference as well.
  expect(asked.body).toMatchObject({ context: { preferences: { avoidHighways: true, avoidTolls: true } } });
  expect(turns.length).toBeGreaterThan(2);

  const { heard, read } = await app.drive(driveAlong(line), {
    watch: { away: '#topManeuverAway', first: '#topManeuverDistance', second: '#topManeuverText' },
    each: async ({ at }) => {
      // The map follows, with more of the road ahead in view.
      if (at % 40 === 20) expect(await ownPlace(app)).toEqual({ x: expect.closeTo(0.5, 1), y: expect.closeTo(0.64, 1) });
    },
  });
  // The text that stood on the screen at a given place is the last row at or before it: with rows
  // at 0 and 310 metres, 250 gives the first. A place before the first row throws.
  const shownAt = (rows: Array<{ metres: number; text: string }>, metres: number) => rows.findLast((row) => row.metres <= metres)!.text;
  for (const [i, { text, metres }] of turns.entries()) {
    const before = turns[i - 1]?.metres ?? 0;
    // Looking 100 metres ahead of a turn makes sense only when the turn before it is well behind.
    // With more than 140 metres between them, the place looked at is at least 40 metres past the
    // earlier one.
    if (metres - before > 140) {
      expect(shownAt(read.second, metres - 100)).toContain(text);
      // 100 metres are 328 feet, and 70 feet of leeway are about 21 metres.
      expect(Math.abs(feet(`in ${shownAt(read.away, metres - 100)}`) - 328)).toBeLessThan(70);
    }
    if (metres - before > 50) for (const left of [30, 14]) expect(shownAt(read.first, metres - left)).toBe(text);
    // Calls count for this turn only between the turn before it and itself, so the same words said
    // for another turn don't help it.
    const called = heard.filter((line) => line.text.startsWith(text) && line.metres > before && line.metres < metres);
    expect(called.length, text).toBeGreaterThan(0);
    // The distance spoken is turned into metres and held against what was really left. Miles get
    // more leeway because they are coarse: a tenth of a mile is already 161 metres.
    for (const line of called) expect(Math.abs(feet(line.text) / 3.281 - (metres - line.metres)), line.text).toBeLessThan(line.text.includes('miles') ? 100 : 40);
    // 25 metres of grace for a line said at the turn itself. This relies on no later turn having
    // the same words, as its calls would be counted here.
    expect(heard.filter((line) => line.text.startsWith(text) && line.metres > metres + 25)).toEqual([]);
    // What comes later is none of the driver's business yet.
    if (called.some((line) => line.text.includes(' Then '))) expect((turns[i + 1]?.metres ?? measure(line).length) - metres, text).toBeLessThan(250);
  }
  expect(await app.page.evaluate(() => [window.KTState!.navigating, window.KTState!.arrival.phase, window.KTMap!.ktRouteActive])).toEqual([false, 'arrived', false]);
  expect(await app.page.textContent('#ktEyeStatus')).toBe('You have arrived.');
  const last = ['Approaching destination.', 'Destination area ahead. Look for the entrance.', 'You have arrived.'];
  // A line that was cut off becomes false here and can't equal its text, so all three must have
  // been spoken to the end.
  expect(heard.slice(-3).map(({ text, cut }) => !cut && text)).toEqual(last);
  expect(await app.page.isVisible('#hud')).toBe(false);
});

test('a drive ended by hand leaves nothing behind, and another one begins without a reload', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const track = driveAlong(line);
  // The straight distance from the start can't be longer than the road driven, so the first
  // reading beyond the turn's metres lies past the turn. Three more readings bring the driver
  // clear of it.
  const turned = track.findIndex(({ lat, lng }) => farFrom({ lat, lng }, home) > turns[0]!.metres) + 3;
  await app.drive(track.slice(0, turned));
  expect(await app.page.isVisible('#ktRouteDestPill')).toBe(true);
  // Who stands in a tunnel is told of the turn too early.
  await app.pass(25);
  const { heard } = await app.drive(track.slice(turned, turned + 20));
  // Whatever was said during the gap without readings mustn't use up the real call: once readings
  // come again, the second turn is announced with the feet left.
  expect(heard.map(({ text }) => text)).toContainEqual(expect.stringMatching(new RegExp(`^${turns[1]!.text} in \\d+ feet`)));
  await app.page.click('#ktBtnEndRoute');
  const said = app.heard.length;
  // Time passes without readings here, so anything still running for the ended drive would give
  // itself away by speaking.
  await app.pass(20);
  expect(app.heard.slice(said)).toEqual([]);
  expect(await app.page.isVisible('#topManeuverHud')).toBe(false);
  expect(await app.page.isVisible('#ktNoDestPill')).toBe(true);
  expect(await app.page.evaluate(() => window.ktNavStateServerCheck!())).toMatch(/nav=false \| route=false/);

  const second = await setOff(app, 'Coffee');
  await app.drive(driveAlong(second.line).slice(0, 3));
  expect(await app.page.textContent('#topManeuverDistance')).toMatch(/^(Continue|Turn|Head)/);
});

test('who parks and is taken back there after two silent minutes hears nothing anew', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const track = driveAlong(line);
  const parked = track.findIndex(({ lat, lng }) => farFrom({ lat, lng }, home) > turns[0]!.metres - 100);
  // The track stops short of the first turn by about 100 metres and then stays on that spot, so
  // the page knows the car as standing before its readings cease.
  await app.drive(inTurn(track.slice(0, parked), standAt(track[parked]!, 60)));
  const waypoint = () => app.page.evaluate(() => window.KTState!.place!.waypoint);
  const before = await waypoint();
  await app.pass(115);
  // Without readings the page reckons the car onward, here past the turn. These 115 seconds end
  // just short of the two minutes, and the 10 below go beyond them, after which the waypoint must
  // be the old one again.
  expect(await waypoint()).toBeGreaterThan(before);
  const said = app.heard.length;
  await app.pass(10);
  expect(await waypoint()).toBe(before);
  expect(app.heard.slice(said)).toEqual([]);
});

test('who misses a turn, with a weak signal, gets a new way to the same place, and may choose one to another place meanwhile', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const destination = await app.page.evaluate(() => window.KTState!.route!.dest);
  // A second search is opened by voice while the first drive runs. Its ways stay unchosen during
  // the missed turn, so the new way must be worked out for the running drive's destination and not
  // for the one just searched.
  await app.page.evaluate(() => window.KTHandsFree!.handle('Korvel, navigate to Hazel Grill'));
  await app.until(() => app.page.isVisible('.route-card[data-route="0"]'));
  // The track ignores the first turn and goes on for 500 metres. An accuracy of 60 means that each
  // position may be that many metres off, which makes leaving the route harder to tell from a poor
  // signal.
  const track = driveAlong(goingStraightAfter(line, turns[0]!.metres, 500)).map((reading) => ({ ...reading, accuracy: 60 }));
  const { heard } = await app.drive(track);
  const route = await app.page.evaluate(() => window.KTState!.route!);
  expect(route.dest).toEqual(destination);
  expect(route.geometry).not.toEqual(line);
  const [lng, lat] = route.geometry[0]!;
  // The points of a line are longitude first, the other way round from `LatLng`. A way that still
  // began at home would fail here.
  expect(farFrom({ lat, lng }, home)).toBeGreaterThan(250);
  expect(heard.map(({ text }) => text).join('|')).not.toContain('Unable');

  // The new way for the running drive must not have closed the open choice, which is used right
  // after.
  expect(await app.page.isVisible('.route-card[data-route="0"]')).toBe(true);
  await app.page.evaluate(() => window.KTHandsFree!.chooseRoute(1));
  const chosen = await app.page.evaluate(() => window.KTState!.route!);
  const [endLng, endLat] = chosen.geometry.at(-1)!;
  expect(chosen.dest.name).toMatch(/Hazel Grill/i);
  expect(farFrom({ lat: endLat, lng: endLng }, chosen.dest)).toBeLessThan(100);
});

test('a turn that a phone call has held up is called anew when it is over', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Hazel Grill');
  const { text, metres } = turns[1]!;
  const track = driveAlong(line);
  // The first reading within 75 metres of the second turn, so that its call falls due while speech
  // is held up.
  const at = track.findIndex((reading) => farFrom(reading, measure(line).at(metres)) < 75);
  await app.drive(track.slice(0, at));
  const said = app.heard.length;
  await app.page.evaluate(() => speechSynthesis.pause());
  await app.drive(track.slice(at, at + 5));
  await app.page.evaluate(() => speechSynthesis.resume());
  await app.drive(track.slice(at + 5, at + 8));
  // A line begun before the call and cut off by it doesn't count: the turn has to be said in full
  // after the pause began.
  expect(app.heard.slice(said).filter(({ cut }) => !cut).map((line) => line.text)).toContainEqual(expect.stringContaining(text));
});

test('who misses a turn and drives on beside the route gets a new way, also by a phone that tells no speed', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const [{ metres }] = turns as [Turn];
  // The direction of the road the driver should have taken, measured 20 metres into it. The track
  // then runs 110 metres straight on and 400 in this direction, beside the route. Heading alone
  // can't show the mistake there, only the distance to the side can.
  const course = measure(line).headingAt(metres + 20);
  const missed = goingStraightAfter(line, metres, 110);
  const [lng, lat] = missed.at(-1)!;
  const beside = pointAt(lat, lng, course, 400);
  const track = driveAlong([...missed, [beside.lng, beside.lat]]).map((reading) => ({ ...reading, speed: null, heading: null }));
  let newAt: LatLng | undefined;
  const { heard } = await app.drive(track, {
    each: async ({ position }) => {
      // The points come out of the page as copies, so they are compared as text. The first reading
      // at which the line begins elsewhere is kept, and it must lie within 100 metres of where the
      // driver turned off beside the route.
      if (!newAt && String(await app.page.evaluate(() => window.KTState!.route!.geometry[0])) !== String(line[0])) newAt = position;
    },
  });
  expect(farFrom(newAt!, { lat, lng })).toBeLessThan(100);
  const told = heard.map(({ text, cut }) => (cut ? `${text} (cut)` : text));
  const [before, news, after] = told.slice(told.indexOf('Recalculating.'));
  // The first pattern allows no bracket and the second ends at the full stop, so a line marked
  // "(cut)" fails both.
  expect([before, news, after]).toEqual(['Recalculating.', expect.stringMatching(/^Route updated\. Continue on [^(]+\.$/), expect.stringMatching(/ in \d+ feet\.$/)]);
});

test('who misses a turn of a loop is still led by its places, here and on the other pages', async ({ app }) => {
  const places = [0, 90].map((bearing) => pointAt(home.lat, home.lng, bearing, 1500));
  // The loop goes from home to a place 1500 metres north, to one as far east, and back home. It is
  // stored as a drive under way before the page is opened, so the page has to take it up from the
  // record.
  const loop = newRoute({ routes: [await routeThrough(home, [...places, home], {}, async (from, to) => (await app.routes(from, to)).map(asDirections))] })!;
  await app.store('kt_route_state', withNewRoute({ active: true, isOpenDrive: true, destination: { ...home, name: 'Loop Drive' }, selectedRoute: {} }, loop));
  await app.phone.moveTo(home);
  await enterDrive(app);
  await app.drive(driveAlong(goingStraightAfter(loop.points, loop.steps[0]!.distance!, 700)));
  const { selectedRoute, via, isOpenDrive } = (await app.stored<RouteRecord>('kt_route_state'))!;
  const line = selectedRoute!.geometry!.coordinates!;
  expect(line).not.toEqual(loop.points);
  // The new line needn't touch the places, but its nearest point must lie within 400 metres of
  // each. A way straight home would lose them.
  for (const place of places) expect(Math.min(...line.map(([lng, lat]) => farFrom({ lat, lng }, place)))).toBeLessThan(400);
  expect([via!.length, isOpenDrive]).toEqual([2, true]);
});

test('a drive that was begun in another tab meanwhile is left alone by a new way and by End', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const other = { active: true, startedAt: 1, destination: { ...home, name: 'Home' }, selectedRoute: { geometry: { coordinates: line.toReversed() } } };
  // Written after this page has begun its own drive, so the record now belongs to another one. The
  // page may change its own route below, but neither that nor End may write over or clear the
  // record.
  await app.store('kt_route_state', other);
  await app.drive(driveAlong(goingStraightAfter(line, turns[0]!.metres, 700)));
  expect(await app.page.evaluate(() => window.KTState!.route!.geometry)).not.toEqual(line);
  expect(await app.stored('kt_route_state')).toEqual(other);
  await app.page.tap('#ktBtnEndRoute');
  expect(await app.stored('kt_route_state')).toEqual(other);
});

test('who drives off the other way gets a way that begins ahead, and hears of no turn that lies behind', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line } = await setOff(app, 'Forge Outfitters');
  const [[lng, lat], [nextLng, nextLat]] = line as [LngLat, LngLat];
  // Taken from the second point to the first, this is the direction opposite to the route's
  // beginning.
  const course = bearingBetween(nextLat, nextLng, lat, lng);
  const away = pointAt(lat, lng, course, 250);
  const said = app.heard.length;
  await app.drive(driveAlong([[lng, lat], [away.lng, away.lat]]));
  const [from, to] = await app.page.evaluate(() => window.KTState!.route!.geometry.slice(0, 2) as [LngLat, LngLat]);
  expect(from).not.toEqual(line[0]);
  // The first stretch of the new way must point within 30 degrees of where the car is going, so it
  // can't begin by sending the driver back.
  expect(angleBetween(bearingBetween(from[1], from[0], to[1], to[0]), course)).toBeLessThan(30);
  const turn = await app.page.evaluate(() => window.KTState!.route!.steps[1]!.instruction!);
  const [first, ...heard] = app.heard.slice(said).map(({ text }) => text);
  expect(first).toBe('Recalculating.');
  expect(heard.length).toBeGreaterThan(0);
  // Besides the news of the update, only the first turn of the new way may be spoken. A turn of
  // the old line would fail here.
  for (const text of heard) expect(text).toMatch(new RegExp(`^(?:${turn} in \\d+ feet|Route updated\\.)`));
});

test('a drive goes on when the page is loaded again or left for another one, until the driver ends it', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  const track = driveAlong(line);
  const isPast = ({ lat, lng }: LatLng) => farFrom({ lat, lng }, home) > turns[0]!.metres * 1.2;
  const half = track.findIndex(isPast);
  await app.drive(track.slice(0, half));
  const shown = () => app.page.evaluate(() => ({ to: window.KTState!.route?.dest, turn: window.KTWaypoints!._idx, steps: window.KTState!.route?.steps }));
  const before = await shown();

  await app.open('/korvel-tambo-map');
  // Two readings are enough to go on, numbered from 0 again for the freshly opened page.
  // Destination, waypoint and steps must equal those from before the load, so no new way was
  // worked out.
  await app.drive(track.slice(half, half + 2).map((reading, at) => ({ ...reading, at })));
  expect(await shown()).toEqual(before);
  expect(await app.page.textContent('#ktRouteDestName')).toMatch(/Medical Center/i);
  expect(await app.page.evaluate(() => window.KTMap!.map!.getSource('kt-route') !== undefined)).toBe(true);

  await app.open('/kt');
  const { read: { turn } } = await app.drive(track.slice(half + 2, half + 4).map((reading, at) => ({ ...reading, at })), { watch: { turn: '#ktManeuverText' } });
  expect(turn.at(-1)!.text).toContain(turns[1]!.text);

  // The next day, from a parking lot elsewhere.
  const elsewhere = pointAt(home.lat, home.lng, 270, 3000);
  await app.phone.moveTo(elsewhere);
  const said = app.heard.length;
  await app.open('/korvel-tambo-map');
  await app.drive(standAt(elsewhere, 35));
  const [lng, lat] = await app.page.evaluate(() => window.KTState!.route!.geometry[0]!);
  // The kept route is far away now, so a new one must begin near the parked car, and it is worked
  // out once and not over and over.
  expect(farFrom({ lat, lng }, elsewhere)).toBeLessThan(300);
  const heard = app.heard.slice(said).map(({ text }) => text);
  expect(heard[0]).toBe('Recalculating.');
  expect(heard.slice(1)).not.toContain('Recalculating.');

  await app.page.click('#ktBtnEndRoute');
  await app.open('/korvel-tambo-map');
  await app.pass(2);
  expect(await app.page.isVisible('#ktNoDestPill')).toBe(true);

  // Whoever drives on before they choose a way begins where they are by then.
  await findWays(app, 'Coffee');
  await app.phone.moveTo(home);
  await app.pass(2);
  await app.page.click('.route-card[data-route="0"]');
  await app.until(() => app.page.evaluate(() => window.KTState!.navigating));
  const [begin] = await app.page.evaluate(() => window.KTState!.route!.geometry);
  // The ways were searched 3000 metres west of here, so a line kept from the search would begin
  // far outside these 300 metres.
  expect(farFrom({ lat: begin![1], lng: begin![0] }, home)).toBeLessThan(300);

  // A drive begun on the pages around it leads back here, too.
  await app.store('kt_route_picker_state_v1', { destination: { ...elsewhere, name: 'Elsewhere' } });
  await app.open('/korvel-tambo-shell/route-picker');
  await app.until(() => app.page.isVisible('.kt-route-card'));
  await app.page.tap('#kt-start-route-btn');
  await app.arrive('/korvel-tambo-map');
  await app.until(() => app.page.isVisible('#ktRouteDestPill'));
  // It takes the picker's place, and its bar answers all the same.
  expect(await app.page.innerText('.kt-shell-nav .active')).toContain('Map');
  await app.page.tap('.kt-shell-nav [data-target=search]');
  await app.page.waitForURL('**/search-v2?*');
});

test('a phone that can draw no map is guided all the same', async ({ app }) => {
  await app.phone.lack('webgl');
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Coffee');
  const { heard } = await app.drive(driveAlong(line).slice(0, 20));
  expect(heard.at(-1)!.text).toContain(turns[0]!.text);
  expect(await app.page.innerText('#ktMapNotice')).toContain("This phone can't show the map");
});

test('who gets no new way hears that once, not again and again that one is worked out, and sees themselves where they are', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const { line, turns } = await setOff(app, 'Medical Center');
  // The connection goes after the way is found and before the turn is missed, so guidance has a
  // route but can't get another.
  await app.page.context().setOffline(true);
  const { heard, read } = await app.drive(driveAlong(goingStraightAfter(line, turns[0]!.metres, 1200)), {
    watch: { turn: '#topManeuverDistance' },
    each: async ({ at, position }) => {
      if (at !== 14) return;
      const [lng, lat] = await app.page.evaluate(() => window.KTMap!.userPos!);
      // Off the route the driver must be shown within 15 metres of the real position and not be
      // held on the old line.
      expect(farFrom({ lat, lng }, position)).toBeLessThan(15);
    },
  });
  const told = heard.map(({ text }) => text);
  const isUnable = (text: string) => text.startsWith('Unable to reroute');
  expect(told.filter(isUnable)).toHaveLength(1);
  // Both lists have the same order, so an index in `told` finds the time in `heard`. The bad news
  // has to follow within 5 seconds.
  expect(heard[told.findIndex(isUnable)]!.at - heard[told.indexOf('Recalculating.')]!.at).toBeLessThan(5);
  expect(read.turn.at(-1)!.text).toBe('No connection');
  expect(told.slice(told.findIndex(isUnable))).not.toContain('Recalculating.');
});
