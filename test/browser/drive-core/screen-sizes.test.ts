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
  expect(turn!.y + turn!.height <= sheet!.y || turn!.x + turn!.width <= sheet!.x).toBe(true);
});
