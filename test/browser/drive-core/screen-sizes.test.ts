/*
 * Checks on several phone sizes, upright and sideways, that controls can really be reached. The
 * first test walks from the gate through the search to the drive and asks `outOfReach` on the way.
 * The second puts an SOS notice on the page and probes chosen controls for anything lying over
 * them.
 */
import { expect } from 'vitest';
import { driveAlong, test } from '../../kit/test.ts';
import { outOfReach } from '../out-of-reach.ts';
import { enterDrive, findWays } from './enter.ts';

test.for([
  [390, 844],
  [360, 640],
  [844, 390],
  [640, 360],
])('on a screen of %i x %i every button stays in reach, from the search to the drive', async ([width, height], { app }) => {
  await app.page.setViewportSize({ width: width!, height: height! });
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  await app.open('/korvel-tambo-map');
  expect(await app.page.evaluate(outOfReach), 'at the gate').not.toEqual(expect.arrayContaining(['enableAudio', 'skipAudio']));
  await enterDrive(app);
  expect(await app.page.evaluate(outOfReach)).toEqual([]);
  await findWays(app, 'Hazel Grill');
  expect(await app.page.evaluate(outOfReach)).toEqual([]);
  await app.screenshot(`ar-ways-${width}x${height}`);
  await app.page.click('.route-card[data-route="0"]');
  await app.drive(driveAlong(await app.page.evaluate(() => window.KTState!.route!.geometry)).slice(0, 10));
  expect(await app.page.evaluate(outOfReach)).toEqual([]);
  await app.screenshot(`ar-drive-${width}x${height}`);
  // What opens on the way leaves the next turn readable.
  await app.page.click('#ktBtnHazard');
  const [turn, sheet] = await Promise.all(['#topManeuverHud', '#ktHazardSheet'].map((part) => app.page.locator(part).boundingBox()));
  // Either the sheet begins below the turn or it begins to its right. A turn from y 10 with height
  // 90 ends at 100, so a sheet starting at y 400 passes.
  expect(turn!.y + turn!.height <= sheet!.y || turn!.x + turn!.width <= sheet!.x).toBe(true);
});

test.for(['sign', 'failed'])('neither an SOS that is still tried nor a lost one (%s) covers where to, the microphone and the way out of the cards', async (shown, { app }) => {
  const { page } = app;
  await app.phone.moveTo({ lat: 42.3601, lng: -71.0589 });
  // An aborted request leaves the SOS still being tried, while a 403 answer makes it a failed one;
  // the two cases show different notices.
  await page.route('**/sos/alert', (route) => (shown === 'sign' ? route.abort() : route.fulfill({ status: 403, json: {} })));
  const now = await app.phone.now();
  await app.store('kt_open_sos', { ts: now, isSent: false, triedAt: now });
  await enterDrive(app);
  await app.until(() => page.isVisible(`#kt-sos-${shown}`));
  // Returns entries such as "#voiceBtn at 390". The width alone names the screen, because the
  // three widths differ.
  const covered = async (...parts: string[]) => {
    const all = [];
    for (const [width, height] of [[390, 844], [360, 640], [844, 390]] as const) {
      await page.setViewportSize({ width, height });
      await app.pass(0.5);
      await app.screenshot(`ar-sos-${shown}-${parts.length}-${width}x${height}`);
      const found = await page.evaluate(
        (parts) =>
          parts.filter((part) => {
            const element = document.querySelector(part)!;
            const { left, top, width, height } = element.getBoundingClientRect();
            // Probes three points at half height. For a button at left 100 and 50 wide they are x
            // 105, 125 and 145, and it counts as covered unless all three hit the button or
            // something inside it.
            return ![0.1, 0.5, 0.9].every((share) => element.contains(document.elementFromPoint(left + width * share, top + height / 2)));
          }),
        parts,
      );
      all.push(...found.map((part) => `${part} at ${width}`));
    }
    return all;
  };
  const own = `#kt-sos-${shown} > :last-child`;
  expect(await covered('#ktNoDestPill', '#voiceBtn', own)).toEqual([]);
  await findWays(app, 'Hazel Grill');
  expect(await covered('#ktBtnSearchClose', own)).toEqual([]);
});
