import { expect } from 'vitest';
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
  const sent = app.backend.faults.received.filter(({ path, method }) => path === '/community-hazards' && method === 'POST');
  expect(sent).toHaveLength(1);
  expect(sent[0]!.body).toMatchObject({ type: 'pothole', ...home, evidence: expect.stringContaining('data:image/jpeg') });

  await app.drive(standAt(home, 3).map((reading) => ({ ...reading, accuracy: 900 })));
  await report();
  expect(await app.page.textContent('#ktToast')).toMatch(/can't tell where you are/);

  await app.phone.refuse('camera');
  await app.open('/korvel-tambo-map');
  await app.page.waitForFunction(() => window.KTState?.arActive);
  await app.pass(1);
  await report();
  expect(await app.page.textContent('#ktToast')).toMatch(/Allow the camera/);
});
