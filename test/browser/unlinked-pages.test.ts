/*
 * Opens older pages at their unlinked addresses and checks that what people type there is kept and
 * overwrites nothing else. The garage tests look at the same garage from two sides: the page saves
 * through its forms, while call() reads and changes it at the backend directly under the same
 * device id. Faults set on the backend make single answers fail, arrive garbled or come late. The
 * profile keeps its data on the phone, so its test reads storage instead, and the drive page is
 * checked for its views and its way to the search.
 */
import { expect } from 'vitest';
import { UNLINKED_PAGES } from '../../gateway/unlinked-pages.ts';
import { type App, test } from '../kit/test.ts';

const PHONE = 'ktd-abcdefgh-12345678';
const [SCORED] = UNLINKED_PAGES['unlinked/scored-garage.html'] as [string];
const [GROUPED] = UNLINKED_PAGES['unlinked/grouped-garage.html'] as [string, string];
const [DRIVE] = UNLINKED_PAGES['unlinked/drive-page.html'] as [string];
const [PROFILE] = UNLINKED_PAGES['unlinked/profile.html'] as [string, string];

/**
 * With a body it posts, and without one it gets the garage of the device. It goes to the backend's
 * port and not through the page, so the page doesn't learn of a change made here.
 */
async function call({ backend }: App, body?: object) {
  const response = await fetch(`http://127.0.0.1:${backend.port}/api/korvel-tambo/garage${body ? '' : `?deviceId=${PHONE}`}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify({ deviceId: PHONE, ...body }),
  });
  return response.json();
}
const vehicles = async (app: App) => (await call(app)).vehicles;

test('the older garages change only what was typed, and never save over a garage they have not seen', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  const truck = { vehicleId: 'a', make: 'Ford', vin: '1FTEW1E50KFA00001', photoBase64: 'data:image/jpeg;base64,/9j/4AAQ' };
  await call(app, { vehicle: truck });
  await app.open(SCORED);
  await app.page.tap('text=Add / Save Vehicle');
  await app.page.fill('[name=fuelLevel]', ' 75 ');
  // This vehicle is added after the page has loaded its garage. The save that follows must not
  // drop it.
  await call(app, { vehicle: { vehicleId: 'b', nickname: 'New' } });
  // The 1 lets a single request fail, so the second tap on Save goes through.
  app.backend.faults.set('/garage', { status: 503 }, 1);
  // The text also matches the button "Add / Save Vehicle", hence the last match.
  await app.page.tap('text=Save Vehicle >> nth=-1');
  await app.until(async () => /Save failed/.test(await app.page.innerText('#ktToast')));
  // After a failed save the field still holds the input with its spaces; they are trimmed when it
  // is stored as '75'.
  expect(await app.page.inputValue('[name=fuelLevel]')).toBe(' 75 ');
  await app.page.tap('text=Save Vehicle >> nth=-1');
  await app.until(async () => /New/.test(await app.page.innerText('#garage')));
  expect(await vehicles(app)).toEqual([expect.objectContaining({ ...truck, fuelLevel: '75' }), expect.objectContaining({ vehicleId: 'b' })]);

  for (const [page, button] of [[SCORED, 'Records'], [GROUPED, 'Records'], [GROUPED, 'Add / Save Vehicle']] as const) {
    // Without a count the fault stays until clear(). A form opened over a garage that couldn't be
    // read would invite saving blanks over it, so no dialog may open.
    app.backend.faults.set('/garage', { garbled: true });
    await app.open(page);
    await app.page.tap(`text=${button}`);
    await app.until(async () => /can't be loaded/.test(await app.page.innerText('#ktToast')));
    expect(await app.page.locator('dialog[open]').count()).toBe(0);
    app.backend.faults.clear();
  }
  // What it shows is what the garage holds by now.
  await app.page.tap('text=Records');
  // The count comes first because inputValue would wait for a field that isn't there yet.
  await app.until(async () => (await app.page.locator('[name=vin]').count()) && (await app.page.inputValue('[name=vin]')) === truck.vin);
  await app.page.fill('[name=plate]', 'ABC 123');
  await app.page.tap('#groupForm .kt-button');
  await app.until(async () => (await vehicles(app))[0].plate === 'ABC 123');
  // Nothing typed for one group is shown, or saved, in the next.
  await app.page.tap('.kt-tile >> text=Fuel');
  await app.page.fill('[name=fuelType]', 'gas');
  await app.page.tap('#groupForm .kt-button');
  await app.until(async () => (await vehicles(app))[0].fuelType === 'gas');
  await app.page.tap('.kt-tile >> text=Appointments');
  await app.page.tap('#groupForm .kt-button');
  // The saved value is an empty string, so the check is for the key and not for a truthy value.
  await app.until(async () => 'nextAppointment' in (await vehicles(app))[0]);
  expect((await vehicles(app))[0]).toMatchObject({ nextAppointment: '', appointmentNotes: '' });
  expect(await vehicles(app)).toEqual([expect.objectContaining({ ...truck, fuelLevel: '75' }), expect.objectContaining({ vehicleId: 'b' })]);
});

test('two taps on Save within a slow answer make one vehicle', async ({ app }) => {
  await app.store('kt_device_id', PHONE);
  for (const [page, button] of [[GROUPED, 'Records'], [SCORED, 'Records']] as const) {
    await app.open(page);
    await app.page.tap(`text=${button}`);
    await app.page.fill('dialog[open] input >> nth=0', page);
    app.backend.faults.set('/garage', { slow: 2500 }, 1);
    // requestSubmit sends the form like a button would, but doesn't depend on whether the button
    // can be tapped at that moment.
    const save = () => app.page.evaluate(() => document.querySelector<HTMLFormElement>('dialog form')!.requestSubmit());
    await save();
    await app.pass(1);
    // The second submit falls into the wait for the first answer.
    await save();
    await app.until(async () => !(await app.page.locator('dialog[open]').count()));
    expect(await vehicles(app)).toHaveLength(1);
    // Empties the garage, so the next page also starts from none and its count of 1 means
    // something.
    await call(app, { vehicle: { vehicleId: (await vehicles(app))[0].vehicleId }, vehicleId: (await vehicles(app))[0].vehicleId, remove: true });
  }
});

test('the profile that lives on the phone keeps what is typed and switched', async ({ app }) => {
  await app.open(PROFILE);
  await app.page.tap('#editProfile');
  await app.page.fill('#kt-edit-modal [name=displayName]', '<i>Ada</i>');
  await app.page.tap('#kt-edit-modal >> text=Save');
  await app.page.waitForURL(/\?t=/);
  await app.arrive(PROFILE);
  // innerText gives the tags back only if the name was inserted as text. Taken as markup it would
  // read just "Ada".
  expect(await app.page.innerText('#profileName')).toBe('<i>Ada</i>');
  await app.page.tap('#openSettings');
  await app.page.tap('[data-preference=pref-3d]');
  await app.page.tap('text=Nautical');
  await app.open(PROFILE);
  expect(await app.stored('kt_user_preferences_v1')).toMatchObject({ 'pref-3d': true, 'pref-sat': false, units: 'nautical' });

  await app.page.tap('#openGarage');
  // Five taps fill the garage, and the sixth brings the message and no card.
  for (let i = 0; i < 6; i++) await app.page.tap('#addVehicle .kt-button');
  expect(app.dialogs.texts).toEqual(['You can add up to 5 vehicles.']);
  expect(await app.page.locator('#vehicleList .kt-card').count()).toBe(5);
});

test("the drive page's earlier copy switches between map and Eye, and leads on to the search", async ({ app }) => {
  const { page } = app;
  // Joins the body's classes with the label of the active item, so one pattern checks that both
  // agree.
  const view = () => page.evaluate(() => [document.body.className, document.querySelector('.kt-shell-nav-item.active')?.textContent?.trim()].join(' '));
  await app.open(DRIVE);
  expect(await view()).toMatch(/kt-view-map.*Map/);
  await page.click('[data-target="eye-view"]');
  expect(await view()).toMatch(/kt-view-eye.*Eye View/);
  // A video has a width once its first data has arrived, so this waits for a real picture and not
  // just for the element.
  await app.until(() => page.evaluate(() => document.querySelector<HTMLVideoElement>('#ktEyeCameraLayer')!.videoWidth > 0));
  // A second click on the same item leads back to the map.
  await page.click('[data-target="eye-view"]');
  expect(await view()).toMatch(/kt-view-map/);
  await page.click('#ktNoDestPill');
  await page.fill('#ktSearchInput', 'Harbor Cafe');
  await app.screenshot('earlier-drive-page');
  await page.press('#ktSearchInput', 'Enter');
  await page.waitForURL(/search-v2.*q=Harbor/);
});
