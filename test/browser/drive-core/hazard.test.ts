/*
 * Sends hazard reports through four situations in one session: delivered, lost on the network,
 * made from too vague a position, and made with the camera refused. The same taps are repeated by
 * `report`, while the backend's record of requests tells a real delivery from a mere message on
 * screen. The steps depend on their order, because the second delivery is counted on top of the
 * first.
 */
import { expect } from 'vitest';
import { pointAt } from '../../../lib/geo.ts';
import { standAt, test } from '../../kit/test.ts';
import { enterDrive } from './enter.ts';

const home = { lat: 42.3601, lng: -71.0589 };

test('a hazard is reported with its place and a picture of the road; without a camera the driver learns why not', async ({ app }) => {
  await app.phone.moveTo(home);
  await enterDrive(app);
  const report = async () => {
    await app.page.click('#ktBtnHazard');
    await app.pass(2);
    await app.screenshot('ar-hazard');
    await app.page.getByRole('button', { name: 'Pothole' }).click();
    await app.pass(2);
  };
  await report();
  await app.until(async () => /Pothole reported/.test((await app.page.textContent('#ktToast')) ?? ''));
  // Filters the record anew at each call, so a later call also sees reports that arrived in the
  // meantime.
  const reports = () => app.backend.faults.received.filter(({ path, method }) => path === '/community-hazards' && method === 'POST');
  expect(reports()).toHaveLength(1);
  expect(reports()[0]!.body).toMatchObject({ type: 'pothole', ...home, evidence: expect.stringContaining('data:image/jpeg') });

  // One that gets lost waits with its picture.
  await app.phone.moveTo(pointAt(home.lat, home.lng, 90, 500));
  // Aborts one request and then lets the rest pass. The lost attempt never reaches the backend, so
  // a count of 2 means the first report plus the successful retry.
  await app.page.route('**/community-hazards', (route) => route.abort(), { times: 1 });
  await report();
  await app.screenshot('ar-hazard-unsent');
  expect(await app.page.textContent('#ktToast')).toBe('No connection. Your report will be sent later.');
  await app.until(() => reports().length === 2, 60);
  expect(reports()[1]!.body).toMatchObject({ evidence: expect.stringContaining('data:image/jpeg') });

  // Keeps the place and changes just the accuracy, so nothing but the vague position can hold the
  // report back.
  await app.drive(standAt(home, 3).map((reading) => ({ ...reading, accuracy: 900 })));
  await report();
  expect(await app.page.textContent('.kt-unsent-report')).toMatch(/Pothole not reported yet: Korvel can't tell where you are/);
  await app.page.getByRole('button', { name: 'Discard' }).click();

  await app.phone.refuse('camera');
  await app.open('/korvel-tambo-map');
  await app.page.waitForFunction(() => window.KTState?.arActive);
  await app.pass(1);
  await report();
  expect(await app.page.textContent('#ktToast')).toMatch(/Allow the camera/);
});
