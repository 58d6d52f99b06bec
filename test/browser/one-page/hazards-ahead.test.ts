/*
 * Posts hazards straight to the backend, drives a simulated phone along a route, and checks what
 * the driver hears and what the hazard card shows. A route is stored as the drive under way before
 * the page is opened, since the page takes the drive up from there. Hazards are placed by metres
 * along that same route, so spoken lines and card texts can be compared with the distance driven.
 * Readings are fed in stretches, with taps, changes of window size and lost connections in
 * between.
 */
import { readFileSync } from 'node:fs';
import { expect } from 'vitest';
import { NETWORK_HEADER } from '../../../gateway/networks.ts';
import type { LngLat } from '../../../lib/geo.ts';
import { lineOf } from '../../../lib/route/route-line.ts';
import { lengthOf, pointAlong } from '../../../lib/route/route-progress.ts';
import { FEET_PER_METRE, METRES_PER_MILE } from '../../../lib/units.ts';
import { type App, driveAlong, during, jitter, test } from '../../kit/test.ts';
import { outOfReach } from '../out-of-reach.ts';

const HOME = { lat: 42.3601, lng: -71.0589 };
const WORK = { lat: 42.3488, lng: -71.0852 };
/**
 * The path is relative to the working directory, so the tests have to be started from the folder
 * that holds `backend`. The picture is read once, while the module loads.
 */
const PHOTO = `data:image/webp;base64,${readFileSync('backend/social/pictures/rain.webp', 'base64')}`;

/** Another driver's report. */
async function report({ backend }: App, type: string, { lat, lng }: { lat: number; lng: number }, heading?: number, by = type): Promise<void> {
  // `by` falls back to the type, so reports of different types come from different devices and
  // networks. A second report of the same type needs its own `by` to come from another driver, as
  // 'it later' does below. An undefined heading drops out of the JSON altogether.
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/community-hazards`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', [NETWORK_HEADER]: by },
    body: JSON.stringify({ type, lat, lng, heading, deviceId: `ktd-who-saw-${by}`, evidenceImage: PHOTO }),
  });
  // A refused report stops the test here, instead of showing up much later as a card that never
  // came.
  expect(response.ok).toBe(true);
}

/** What the card lies on, of all that a driver has to read. */
const covered = () => {
  // `evaluate` sends the whole function to the page as text, so it can use nothing from this
  // module, and `box` has to be defined inside.
  const box = (selector: string) => document.querySelector(selector)!.getBoundingClientRect();
  const card = box('.kt-hazard-alert');
  return ['.kt-maneuver', '#ktSpeedDisplay', '#kt-eta-surface'].filter((selector) => {
    const { left, right, top, bottom } = box(selector);
    // Both comparisons are strict, so boxes that only touch at an edge don't count as covered.
    return left < card.right && right > card.left && top < card.bottom && bottom > card.top;
  });
};

/**
 * Takes the first route offered from HOME to WORK and stores it as an active drive; call it before
 * opening the page. `at` turns metres from the start into a position on that route, on the same
 * scale as `length`.
 */
async function startRoute(app: App) {
  const [route] = await app.routes(HOME, WORK);
  await app.store('kt_route_state', { active: true, destination: WORK, selectedRoute: route });
  const line = lineOf(route!.geometry!.coordinates as LngLat[]);
  return { track: driveAlong(route!), at: (metres: number) => pointAlong(line, metres), length: lengthOf(line) };
}

/** Metres as the card tells them. */
function metresOn(card: string): number {
  // "500 ft" gives about 152 m and "0.3 mi" about 483 m. Text without a distance gives NaN, which
  // fails the comparison that uses it.
  const [, number, unit] = /([\d.]+) (ft|mi)/.exec(card) ?? [];
  return unit === 'ft' ? Number(number) / FEET_PER_METRE : Number(number) * METRES_PER_MILE;
}

test('an accident stays on the card until it is passed, and is asked about there; the next hazard waits', async ({ app }) => {
  const { track, at, length } = await startRoute(app);
  // With the accident at 2000 m, the flood is at 2700 m and the ice at 2770 m: the flood is well
  // clear of the accident, but the ice follows it by only 70 m.
  const [accident, flood, ice] = [0.4 * length, 0.4 * length + 700, 0.4 * length + 770] as const;
  await report(app, 'accident', at(accident));
  // Tapped by one driver and spoken by another.
  await report(app, 'flooding', at(flood));
  // Another word for the same thing, 40 m further on; the list of heard lines below allows for one
  // flood only.
  await report(app, 'flood', at(flood + 40));
  await report(app, 'ice', at(ice));
  // By somebody who came towards the driver, and in the next street.
  await report(app, 'pothole', at(accident - 300), 87);
  // 0.0012 degrees of latitude are about 130 m. Neither this report nor the pothole may turn up
  // among the lines heard.
  await report(app, 'fire', { ...at(accident - 200), lat: at(accident - 200).lat + 0.0012 });
  await app.open('/kt2');
  const card = app.page.locator('.kt-hazard-alert');
  const heard: Array<{ metres: number; text: string }> = [];
  const seen: Array<{ metres: number; text: string }> = [];
  let driven = 0;
  let rest = 0;
  /** Drives on until the driver is so far along the way. */
  const driveTo = async (metres: number) => {
    // `app.drive` counts its metres from zero in each stretch, so what was driven before is added
    // to get metres from the start of the route.
    const from = driven;
    const { heard: lines, read } = await app.drive(track.filter((reading) => reading.at >= rest), {
      watch: { card: '.kt-hazard-alert header div' },
      each: (moment) => {
        // The next stretch begins after this reading, so none is driven twice, even when the page
        // has been opened again in between.
        rest = moment.at + 1;
        driven = from + moment.metres;
        return driven < metres;
      },
    });
    // Leaves out turns and greetings. Pothole and fire stay in the pattern so that a wrong warning
    // of them is noticed.
    const warnings = lines.filter(({ text }) => /accident|flood|ice|pothole|fire/i.test(text));
    heard.push(...warnings.map(({ text, metres }) => ({ text, metres: from + metres })));
    seen.push(...read.card.map((one) => ({ metres: from + one.metres, text: one.text })));
  };

  await driveTo(accident - 900);
  for (const [width, height] of [[390, 844], [360, 640], [844, 390], [640, 360]] as const) {
    await app.page.setViewportSize({ width, height });
    await app.screenshot(`hazard-${width}x${height}`);
    // The width is in the array only so that a failed comparison names the window size.
    expect([width, await card.isVisible(), await app.page.evaluate(covered), await app.page.evaluate(outOfReach)]).toEqual([width, true, [], []]);
  }
  await app.page.setViewportSize({ width: 390, height: 844 });
  await driveTo(accident - 500);
  await app.screenshot('hazard-on-the-way');
  await driveTo(accident + 30);
  // Portrait comes last, so the rest of the test goes on in that size.
  for (const [width, height] of [[844, 390], [640, 360], [390, 844]] as const) {
    await app.page.setViewportSize({ width, height });
    await app.screenshot(`hazard-passed-${width}`);
    expect([width, await card.locator('b').isVisible(), await app.page.evaluate(covered), await app.page.evaluate(outOfReach)]).toEqual([width, true, [], []]);
  }
  expect(await card.innerText()).toMatch(/ACCIDENT\s+Do you still see it\?/);

  // Without a connection the vote waits, also through the end of the page.
  await app.page.route('**/confirm', (route) => route.abort());
  await card.getByText('STILL THERE').tap();
  await app.until(async () => /sent later/.test(await app.page.innerText('#kt-toast')));
  await app.pass(5);
  await app.page.unroute('**/confirm');
  const votes = () => app.backend.faults.received.filter(({ path }) => path.endsWith('/confirm'));
  // The votes are read from what the backend received, so an aborted one doesn't count. The way is
  // free again by now, yet nothing has been sent; opening the page again is what sends it.
  expect(votes()).toEqual([]);
  await app.open('/kt2');
  await app.until(() => votes()[0]?.body);
  expect(votes()[0]!.body).toMatchObject({ unsentFor: expect.any(Number) });

  await driveTo(flood + 400);
  // The list is exact: a second flood line, or one for the pothole or the fire, would fail it.
  expect(heard.map(({ text }) => text)).toEqual([
    'Accident reported ahead.',
    expect.stringMatching(/^Accident in \d+ feet\.$/),
    'Flooding reported ahead.',
    expect.stringMatching(/^Flooding in \d+ feet\.$/),
    'Ice reported ahead.',
  ]);
  // Close behind the flood, so it is told of before the card shows it.
  expect(heard.at(-1)!.metres).toBeLessThan(flood - 50);
  const places: Record<string, number> = { ACCIDENT: accident, FLOODING: flood, ICE: ice };
  for (const { metres, text } of seen.filter((one) => /AHEAD/.test(one.text))) {
    const place = places[/\w+/.exec(text)![0]]!;
    // For an accident at 2000 m, a card that says 0.3 mi at 1500 m is 17 m off, as 483 m are told
    // and 500 m are left.
    expect(Math.abs(metresOn(text) - (place - metres))).toBeLessThan(120);
  }
});

test('no hazard is told of while hazard alerts are off, nor one that the driver has said to be gone until others see it again', async ({ app }) => {
  const { track, at, length } = await startRoute(app);
  await report(app, 'pothole', at(length / 3));
  const card = app.page.locator('.kt-hazard-alert');
  const drive = async () => {
    await startRoute(app);
    await app.open('/kt2');
    // Stops as soon as the card shows, or after 50 readings without one, so the result says
    // whether the hazard was shown at all.
    await app.drive(track.slice(0, 50), { each: async () => !(await card.isVisible()) });
    return card.isVisible();
  };
  await app.store('kt_settings', { announce_traffic: false });
  expect(await drive()).toBe(false);
  await app.store('kt_settings', { announce_traffic: true });
  expect(await drive()).toBe(true);
  // The answer is given in the browser and the backend never hears of the dismissal. The report is
  // still there, so only what the phone remembers can keep the card away on the next drive.
  await app.page.route('**/dismiss', (route) => route.fulfill({ json: { ok: true } }));
  await card.getByText('CLEARED').tap();
  await app.until(async () => (await app.page.innerText('#kt-toast')) === 'Pothole marked cleared');
  expect(await drive()).toBe(false);
  // 20 m from the first report and by another driver, which is what brings the pothole back.
  await report(app, 'pothole', at(length / 3 + 20), undefined, 'it later');
  expect(await drive()).toBe(true);
  await startRoute(app);
  await app.open('/kt?nav=1');
  const { heard } = await app.drive(track.slice(0, 90));
  expect(heard.filter(({ text }) => /pothole/i.test(text))).toHaveLength(1);
});

test('with a weak signal all the way the driver still hears of a hazard, a light and a railway on it', async ({ app }) => {
  // A street with a railway across it.
  const [from, to] = [{ lat: 42.3598, lng: -71.036 }, { lat: 42.3598, lng: -71.018 }];
  const [route] = await app.routes(from, to);
  await app.store('kt_route_state', { active: true, destination: to, selectedRoute: route });
  const line = lineOf(route!.geometry!.coordinates as LngLat[]);
  const hazard = 0.8 * lengthOf(line);
  await report(app, 'pothole', pointAlong(line, hazard));
  await app.phone.moveTo(from);
  await app.open('/kt2');
  await app.pass(2);
  const track = driveAlong(route!).map((reading) => ({ ...reading, accuracy: 60 }));
  // The range covers the whole drive, so no reading is exact: each has an accuracy of 60 and is
  // jittered as well.
  const { heard } = await app.drive(during(track, [0, Infinity], jitter(40)));
  const texts = heard.map(({ text }) => text);
  // Exactly one, as a position that jumps to and fro could otherwise set off the same line again.
  expect(texts.filter((text) => text === 'Pothole reported ahead.')).toHaveLength(1);
  expect(texts.filter((text) => text === 'Railroad crossing ahead')).toHaveLength(1);
  expect(texts).toContain('Traffic light ahead');
});
