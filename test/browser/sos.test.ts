import type { Route } from 'playwright-core';
import { expect } from 'vitest';
import { type App, standAt, test } from '../kit/test.ts';

const HERE = { lat: 42.3601, lng: -71.0589 };
const THERE = { lat: 42.3701, lng: -71.0589 };
const FURTHER = { lat: 42.3711, lng: -71.0589 };
const call = ({ page }: App) => page.evaluate(() => void window.KT2!.sosTrigger!());
const alerts = ({ backend }: App) => backend.faults.received.filter(({ path }) => path === '/sos/alert').map(({ body }) => body);
const shows = ({ page }: App, selector: string) => page.isVisible(selector);

test('a call for help can be cancelled, and is sent once however often it is made', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  await call(app);
  await app.pass(2.5);
  await app.screenshot('sos-countdown');
  expect(await app.page.textContent('#kt-sos-count')).toBe('3');
  await app.page.getByRole('alertdialog', { name: 'EMERGENCY ALERT' }).locator('#kt-sos-cancel:focus').tap();
  expect(await shows(app, '#kt-sos-countdown')).toBe(false);
  // It was cancelled by mistake.
  await call(app);
  expect(await shows(app, '#kt-sos-countdown')).toBe(true);
  await app.page.keyboard.press('Escape');
  expect(await shows(app, '#kt-sos-countdown')).toBe(false);
  await app.until(() => app.page.evaluate(() => history.state === null));
  await call(app);
  await app.page.goBack();
  expect(await shows(app, '#kt-sos-countdown')).toBe(false);
  expect(new URL(app.page.url()).pathname).toBe('/kt');
  await app.pass(20);
  expect(alerts(app)).toEqual([]);

  await app.page.route('**/sos/alert', (route) => route.fulfill({ json: { ok: true } }));
  const sent = app.page.waitForRequest('**/sos/alert');
  await call(app);
  await app.pass(2);
  await call(app);
  expect(await app.page.locator('#kt-sos-countdown').count()).toBe(1);
  await app.pass(4);
  expect((await sent).postDataJSON()).toEqual({ ...HERE, ts: expect.any(Number) });
  await app.until(async () => (await app.page.textContent('#ktKorvelBubble')) === '🆘 SOS alert sent. Emergency services notified.');
  expect(app.heard.at(-1)?.text).toBe('SOS alert sent. Emergency services notified.');
});

/** Gives what each try sends; the service takes the call after so many that `fail`. */
async function failFirst({ page }: App, count: number, fail: (route: Route) => unknown): Promise<unknown[]> {
  const bodies: unknown[] = [];
  await page.route('**/sos/alert', (route) => {
    bodies.push(route.request().postDataJSON());
    return bodies.length > count ? route.fulfill({ json: { ok: true } }) : fail(route);
  });
  return bodies;
}

test.for(['/kt', '/kt2'])('a call for help on %s leads to where the phone is at each try, as the same call', async (path, { app }) => {
  await app.open(path);
  await app.drive(standAt(HERE, 2));
  const bodies = await failFirst(app, 1, () => {});
  await call(app);
  await app.pass(4.5);
  // A phone call takes the screen meanwhile, and the car goes on.
  await app.phone.freeze(600_000);
  await app.pass(2);
  expect(bodies).toEqual([]);
  await app.phone.moveTo(THERE);
  await app.until(() => bodies.length === 1, 1);
  await app.phone.moveTo(FURTHER);
  await app.until(() => app.heard.some(({ text }) => text === 'SOS alert sent. Emergency services notified.'), 12);
  const ts = (bodies[0] as { ts: number }).ts;
  expect(bodies).toEqual([{ ...THERE, ts }, { ...FURTHER, ts }]);
});

test('a call for help that found no signal gets through once there is one, while the driver reads that nobody knows', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  const bodies = await failFirst(app, 2, (route) => route.abort());
  await call(app);
  await app.until(() => shows(app, '#kt-sos-failed'), 16);
  await app.until(() => app.heard.some(({ text }) => text === 'SOS alert sent. Emergency services notified.'), 16);
  expect(await shows(app, '#kt-sos-failed')).toBe(false);
  expect(bodies).toEqual([bodies[0], bodies[0], bodies[0]]);
  // Called off while it still tries, it isn't sent.
  bodies.length = 0;
  await call(app);
  await app.until(() => shows(app, '#kt-sos-failed'), 16);
  const tries = bodies.length;
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('cancel it, it was a mistake'));
  await app.pass(20);
  expect(bodies).toHaveLength(tries);

  // It is out, and who wanted it back learns what to do.
  await app.page.evaluate(() => void window.KT2!.eyeCommand!('cancel the SOS'));
  await app.until(() => app.heard.at(-1)!.text.startsWith("The SOS can't be called back."));
});

const heard = ({ heard }: App, line: RegExp) => heard.some(({ text }) => line.test(text));
const command = ({ page }: App, words: string) => page.evaluate((words) => void window.KT2!.eyeCommand!(words), words);

/** Calls where nobody answers, and closes the notice. */
async function callInVain(app: App): Promise<void> {
  await call(app);
  await app.until(() => shows(app, '#kt-sos-failed'));
  await app.page.tap('#kt-sos-failed button');
  expect(await shows(app, '#kt-sos-failed')).toBe(false);
}

test.for(['/kt', '/kt2'])('behind its closed notice, a call for help on %s goes on until it is called off, on the next page too', async (path, { app }) => {
  await app.open(path);
  await app.drive(standAt(HERE, 2));
  let isReachable = false;
  const calls: number[] = [];
  await app.page.route('**/sos/alert', (route) => {
    calls.push((route.request().postDataJSON() as { ts: number }).ts);
    return isReachable ? route.fulfill({ json: { ok: true } }) : route.abort();
  });
  for (const callOff of [() => command(app, 'cancel'), () => app.page.tap('#kt-sos-sign button')]) {
    await callInVain(app);
    const { length } = calls;
    await app.until(() => calls.length > length);
    expect(await shows(app, '#kt-sos-sign')).toBe(true);
    await callOff();
    expect(await shows(app, '#kt-sos-sign')).toBe(false);
    const after = calls.length;
    await app.pass(20);
    expect(calls).toHaveLength(after);
  }
  // In another tab
  await callInVain(app);
  await app.page.evaluate(() => {
    localStorage.removeItem('kt_open_sos');
    dispatchEvent(new StorageEvent('storage', { key: 'kt_open_sos' }));
  });
  const after = calls.length;
  await app.pass(20);
  expect(calls).toHaveLength(after);
  // A new call takes the place of the one before.
  await callInVain(app);
  const before = calls.at(-1);
  await callInVain(app);
  const { length } = calls;
  await app.until(() => calls.length > length + 1);
  expect(calls.slice(length)).not.toContain(before);

  // The way to a hospital begins there.
  await app.open('/korvel-tambo-shell/search-v2');
  await app.until(() => shows(app, '#kt-sos-sign'));
  isReachable = true;
  await app.until(() => heard(app, /^SOS alert sent/));
  expect(calls.at(-1)).toBe(calls[length]);
  expect(await shows(app, '#kt-sos-sign')).toBe(false);
});

test('a driver learns when a call for help arrives that they had called off, and none goes out after the phone has slept', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  const calls: Route[] = [];
  let isSlow = false;
  await app.page.route('**/sos/alert', (route) => {
    calls.push(route);
    return isSlow ? undefined : route.abort();
  });
  await callInVain(app);
  isSlow = true;
  const { length } = calls;
  await app.until(() => calls.length > length);
  await command(app, 'cancel the SOS');
  await calls.at(-1)!.fulfill({ json: { ok: true } });
  await app.until(() => heard(app, /^The SOS was sent after all\./));

  isSlow = false;
  await callInVain(app);
  await app.phone.freeze(900_000);
  await app.until(() => shows(app, '#kt-sos-failed'));
  const before = calls.length;
  await app.pass(20);
  expect(calls).toHaveLength(before);
});

test.for<[path: string, minutesAgo: number]>([
  ['/kt', 9],
  ['/kt2', 11],
])('who calls for help on %s, %i minutes after the phone last knew its place, is told that nobody knows it', async ([path, minutesAgo], { app }) => {
  const ageMs = minutesAgo * 60_000;
  await app.store('kt_last_gps', { ...HERE, ts: (await app.phone.now()) - ageMs });
  await app.open(path);
  const bodies = await failFirst(app, 0, () => {});
  await call(app);
  await app.until(() => shows(app, '#kt-sos-unplaced'));
  expect(heard(app, /^SOS alert sent, but nobody knows exactly where you are\. Please call 911 and say so\.$/)).toBe(true);
  expect(heard(app, /notified/)).toBe(false);
  const { ts, placeAgeMs, ...place } = bodies[0] as { ts: number; placeAgeMs?: number };
  expect(place).toEqual(minutesAgo < 10 ? HERE : {});
  if (minutesAgo < 10) expect(placeAgeMs! - ageMs).toBeLessThan(20_000);
  await app.screenshot('sos-unplaced');

  await app.pass(20);
  expect(bodies).toHaveLength(1);
  await app.phone.moveTo(THERE);
  await app.until(() => heard(app, /^Your location has been sent\.$/));
  expect(bodies.slice(1)).toEqual([{ ...THERE, ts }]);
  expect(await shows(app, '#kt-sos-unplaced')).toBe(false);
});

test('an SOS that is sent without a place is known as sent on the next page, and its place can be called off after minutes', async ({ app }) => {
  await app.open('/kt');
  const bodies = await failFirst(app, 0, () => {});
  await call(app);
  await app.until(() => shows(app, '#kt-sos-unplaced'));
  await app.open('/kt2');
  await app.pass(150);
  expect(await shows(app, '#kt-sos-sign')).toBe(false);
  // One that is cancelled leaves it as it is.
  await call(app);
  await app.page.tap('#kt-sos-cancel');
  expect(bodies).toHaveLength(1);
  await command(app, 'cancel the SOS');
  await app.until(() => heard(app, /^The SOS can't be called back\./));
  await app.phone.moveTo(THERE);
  await app.pass(20);
  expect(bodies).toHaveLength(1);
});

test('"cancel" while the alert is being sent is about that, and the driver learns when it arrives all the same', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  const calls: Route[] = [];
  await app.page.route('**/sos/alert', (route) => void calls.push(route));
  await call(app);
  await app.until(() => calls.length === 1);
  await command(app, 'cancel');
  await app.until(() => heard(app, /^SOS cancelled\.$/));
  await app.pass(6);
  expect(calls).toHaveLength(1);
  await calls[0]!.fulfill({ json: { ok: true } });
  await app.until(() => heard(app, /^The SOS was sent after all\./));
  expect(await shows(app, '#kt-sos-failed')).toBe(false);
});

test('a phone that has fallen silent leads nobody to where the driver was minutes ago as if they were there', async ({ app }) => {
  await app.open('/kt');
  await app.drive(standAt(HERE, 2));
  await app.page.evaluate(() => (Geolocation.prototype.getCurrentPosition = () => {}));
  const bodies = await failFirst(app, 0, () => {});
  await app.pass(300);
  await call(app);
  await app.until(() => shows(app, '#kt-sos-unplaced'));
  expect(bodies[0]).toMatchObject({ ...HERE, placeAgeMs: expect.any(Number) });
  expect((bodies[0] as { placeAgeMs: number }).placeAgeMs).toBeGreaterThan(299_000);
});

const LONDON = { lat: 51.5074, lng: -0.1278 };

test.for<[why: string, prepare: (app: App) => unknown, goesOn: boolean, number: string, spoken: string]>([
  ['the service reaches nobody', () => {}, false, '911', '911'],
  ['the service refuses it', ({ backend }) => backend.faults.set('/sos/alert', { status: 403 }), false, '911', '911'],
  ['the service fails', ({ backend }) => backend.faults.set('/sos/alert', { status: 503 }), true, '911', '911'],
  ['no answer comes in London', ({ phone }) => phone.delayReplies({ 'sos/alert': 9999 }), true, '112', '1 1 2'],
])('a driver whose call for help is not sent since %s is told so, and can call', async ([, prepare, goesOn, number, spoken], { app }) => {
  if (number === '112') await app.phone.moveTo(LONDON);
  await app.open('/kt');
  await prepare(app);
  await call(app);
  await app.until(() => shows(app, '#kt-sos-failed'), 16);
  expect(app.heard.map(({ text }) => text)).toEqual([`The SOS alert was not sent. Nobody has been told. Please call ${spoken}.`]);
  const [alert, ...again] = alerts(app);
  expect(alert).toMatchObject({ ts: expect.any(Number) });
  expect(again).toEqual(number === '112' ? [alert] : []);
  await app.screenshot('sos-failed');
  await app.page.tap('#kt-sos-failed a:focus');
  expect(app.leftFor).toContain(`tel:${number}`);
  await app.page.tap('#kt-sos-failed button');
  expect(await shows(app, '#kt-sos-failed')).toBe(false);
  expect(await shows(app, '#kt-sos-sign')).toBe(goesOn);
});
