/*
 * Checks the garage pages against a running backend, above all when two phones, slow answers or
 * failures meet. The page is used by tapping and typing, while call talks to the backend directly
 * and so plays another phone of the same driver. Both sides use the id in PHONE, which each test
 * stores before the page opens; otherwise they would see different garages. What counts in the end
 * is mostly listed, the vehicles as the backend holds them, and not just what the page shows.
 */
import { expect } from 'vitest';
import { UNLINKED_PAGES } from '../../gateway/unlinked-pages.ts';
import { type App, test } from '../kit/test.ts';

const GARAGE = '/korvel-tambo-shell/garage';
const PHONE = 'ktd-abcdefgh-12345678';
const TRUCK = {
  vehicleId: 'veh_1',
  year: '2020',
  make: 'Ford',
  model: 'F-150',
  vin: '1FTEW1E50KFA00001',
  odometer: '85000',
  lastOilChangeMileage: '82000',
  nextOilChangeMileage: '87000',
  tankSize: '18',
  currentFuelPercent: '75',
  averageMPG: '22',
};

/**
 * With a body it saves and puts the id into the body; without one it reads and puts the id into
 * the address. It runs outside the browser, so routes set on the page do not hold it up.
 */
async function call({ backend }: App, path: string, body?: object) {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo${path}${body ? '' : `?deviceId=${PHONE}`}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify({ deviceId: PHONE, ...body }),
  });
  return response.json();
}
const listed = async (app: App) => (await call(app, '/garage')).vehicles;
/** Nothing that is saved arrives before the answer is called for. */
async function holdSaves({ page }: App): Promise<() => void> {
  // The promise runs its function at once, so answer is already the real resolver when it is
  // returned. The pattern ends at garage and therefore misses the reading address with its
  // question mark. Once answer is called, later saves pass without delay.
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/api/korvel-tambo/garage', (route) => isAnswered.then(() => route.continue()));
  return answer;
}
const text = (app: App) => app.page.innerText('#garage');

test('a first vehicle is kept whole, however often it is edited, and its figures are right', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  await app.open(GARAGE);
  await app.page.tap('text=Add Your First Vehicle');
  await app.page.fill('[name=nickname]', '<b>Ox</b>');
  // Refuses one save only. The reason has to reach the driver, and the sheet has to keep what was
  // typed, because the second tap saves it without filling anything in again.
  app.backend.faults.set('/garage', { refuse: 'busy' }, 1);
  await app.page.tap('text=Save Vehicle');
  await app.until(() => app.dialogs.texts.includes('busy'));
  await app.page.tap('text=Save Vehicle');
  await app.until(async () => (await text(app)).includes('<b>Ox</b>'));
  const [{ vehicleId }] = await listed(app);

  // What this page has no field for.
  await call(app, '/garage', { vehicle: { ...TRUCK, vehicleId } });
  await app.open(GARAGE);
  // Between oil changes lie 87,000 - 82,000 = 5,000 miles, of which 2,000 are left at 85,000: 40%.
  // The fuel is 75% of 18, so 13.5, and times 22 that makes 297 miles.
  expect(await text(app)).toMatch(/2020 Ford F-150[^]*Fair[^]*40%[^]*75%\s+297 mi left[^]*85,000[^]*Next 87,000 mi[^]*2,000/);
  await app.page.tap('text=View Vehicle Details');
  for (const [name, tooMuch] of [['odometer', '-100'], ['currentFuelPercent', '900'], ['year', '99999']]) {
    const field = app.page.locator(`[name=${name}]`);
    const before = await field.inputValue();
    await field.fill(tooMuch!);
    await app.page.tap('text=Save Vehicle');
    // A value out of range must not be saved, and the cursor has to land in the field that is
    // wrong. The old value is put back afterwards, so that the next round has a single wrong
    // field.
    expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
    await field.fill(before);
  }
  // 200 miles beyond the next oil change at 87,000, which is why the page says "Needs Service"
  // after saving.
  await app.page.fill('[name=odometer]', '87200');
  // The phone goes into a pocket with the sheet open, and the driver fills up with another one in hand.
  await call(app, '/garage', { vehicle: { ...TRUCK, vehicleId, currentFuelPercent: '100' } });
  await app.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await app.until(async () => (await text(app)).includes('100%'));
  await app.page.tap('text=Save Vehicle');
  await app.until(async () => (await text(app)).includes('Needs Service'));
  // The odometer comes from the open sheet, the fuel from the other phone. Saving the sheet as a
  // whole would have put the fuel back to 75.
  expect(await listed(app)).toEqual([expect.objectContaining({ ...TRUCK, vehicleId, odometer: '87200', currentFuelPercent: '100' })]);
});

test('without an answer the garage is neither empty nor changed', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  await call(app, '/garage', { vehicle: TRUCK });
  await call(app, '/garage', { vehicle: { vehicleId: 'veh_2', nickname: 'Bike' } });
  app.backend.faults.set('/garage', { garbled: true });
  await app.open(GARAGE);
  expect(await text(app)).toMatch(/can't be loaded/);
  // An unreadable answer must not look like an empty garage, or the driver would enter the
  // vehicles again.
  expect(await text(app)).not.toMatch(/No vehicles yet/);
  app.backend.faults.clear();
  await app.page.tap('text=Try again');
  await app.until(async () => (await text(app)).includes('2 / 3 Vehicles'));

  app.backend.faults.set('/garage', { status: 503 });
  await app.page.tap('.kt-hero-photo');
  // Waiting for the file chooser begins together with the tap, because the event could be over if
  // the waiting came after it.
  const [chooser] = await Promise.all([app.page.waitForEvent('filechooser'), app.page.tap('text=Choose From Library')]);
  await chooser.setFiles('public/images/korvel-tambo-icon-512.png');
  await app.until(async () => /wasn't saved/.test(await app.page.innerText('#ktToast')));
  expect(await app.page.locator('.kt-hero-photo img').count()).toBe(0);

  await app.page.tap('text=Set Active');
  // After a failed answer the page cannot know which vehicle is active, so it says that much and
  // reads again before showing one.
  await app.until(async () => (await text(app)).includes('may have changed'));
  app.backend.faults.clear();
  await app.page.tap('text=Try again');
  await app.until(async () => /ACTIVE VEHICLE\s+Bike/.test(await text(app)));
});

test('a damaged entry costs nobody the rest of the garage', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  // The null stands first, so a page that stops at the damaged entry would never come to the bike.
  await app.page.route('**/garage?*', (route) => route.fulfill({ json: { ok: true, vehicles: [null, { vehicleId: 'a', nickname: 'Bike' }] } }));
  await app.open(GARAGE);
  await app.until(async () => /Bike/.test(await text(app)));
});

test('a slow answer leaves alone what the driver has opened meanwhile', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  await call(app, '/garage', { vehicle: TRUCK });
  await call(app, '/garage', { vehicle: { vehicleId: 'veh_2', nickname: 'Bike' } });
  await app.open(GARAGE);
  const answer = await holdSaves(app);
  await app.page.tap('text=View Vehicle Details');
  await app.page.fill('[name=odometer]', '86000');
  await app.page.tap('text=Save Vehicle');
  // The sheet is closed while its save is still held, so the answer will arrive when another
  // vehicle's sheet is open.
  await app.page.tap('#vehicleSheet [data-close] >> nth=0');
  await app.pass(1);
  await app.page.tap('text="Edit"');
  await app.page.fill('[name=nickname]', 'Big bike');
  answer();
  await app.until(async () => (await listed(app))[0].odometer === '86000');
  // Gives the page time to handle the late answer. If that closed or redrew the sheet, the new
  // nickname would be lost before the next tap.
  await app.pass(2);
  await app.page.tap('text=Save Vehicle');
  await app.until(async () => (await text(app)).includes('Big bike'));
  expect(await listed(app)).toMatchObject([{ odometer: '86000' }, { nickname: 'Big bike' }]);
});

test.for([
  [GARAGE, 'View Vehicle Details'],
  [UNLINKED_PAGES['unlinked/scored-garage.html'][0], 'KORVEL GARAGE'],
  [UNLINKED_PAGES['unlinked/grouped-garage.html'][0], 'KORVEL GARAGE'],
] as const)('%s changes only what was typed there, and brings back no vehicle that another phone has removed', async ([address, edit], { app }) => {
  await app.store('kt_device_id', PHONE);
  await call(app, '/garage', { vehicle: TRUCK });
  await app.open(address!);
  // Fills in just the colour and waits until no dialog is open, so that the backend is asked only
  // after the page is done.
  const save = async (color: string) => {
    await app.page.fill('[name=color]', color);
    await app.page.tap('dialog[open] .kt-button >> nth=0');
    await app.until(async () => !(await app.page.locator('dialog[open]').count()));
  };
  await app.page.tap(`text=${edit}`);
  // Sent after the sheet was opened, so the sheet still shows 85000 and knows no trim. Both have
  // to survive the saving of the colour.
  await call(app, '/garage', { vehicle: { ...TRUCK, odometer: '86000', trim: 'XL' } });
  await save('Red');
  expect(await listed(app)).toEqual([expect.objectContaining({ ...TRUCK, odometer: '86000', trim: 'XL', color: 'Red' })]);

  await app.page.tap(`text=${edit}`);
  // The vehicle disappears while its sheet is open. Saving must then tell the driver so, and not
  // create it anew.
  await call(app, '/garage', { vehicleId: TRUCK.vehicleId, remove: true });
  await save('Blue');
  expect(await app.page.innerText('#ktToast')).toMatch(/has been removed/);
  expect(await listed(app)).toEqual([]);
});

test('of two saves in a row the second keeps what the first has changed', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  await call(app, '/garage', { vehicle: TRUCK });
  await app.open(GARAGE);
  const answer = await holdSaves(app);
  // The second sheet is opened before the first save has an answer, so it may still be based on
  // 85000. Both saves are let go together, and the one with the colour must not bring the old
  // odometer back.
  for (const [name, value] of [['odometer', '86000'], ['color', 'Red']] as const) {
    await app.page.tap('text=View Vehicle Details');
    await app.page.fill(`[name=${name}]`, value);
    await app.page.tap('text=Save Vehicle');
    await app.page.tap('#vehicleSheet [data-close] >> nth=0');
  }
  answer();
  await app.until(async () => (await listed(app))[0].color === 'Red');
  expect(await listed(app)).toMatchObject([{ odometer: '86000', color: 'Red' }]);
});
