/*
 * Checks the way from opening the map page to a running drive: the sound gate has the focus, one
 * entry starts position and sound, and a second page then starts without asking again. The last
 * part relies on the choice made in the first.
 */
import { expect } from 'vitest';
import { test } from '../../kit/test.ts';
import { enterDrive } from './enter.ts';

const home = { lat: 42.3601, lng: -71.0589 };

test('one tap opens the drive within seconds, and the choice of sound is kept', async ({ app }) => {
  await app.phone.moveTo(home);
  await app.open('/korvel-tambo-map');
  expect(await app.page.evaluate(() => document.activeElement!.id)).toBe('ktAudioGate');
  await enterDrive(app);
  await app.pass(1);
  const state = () => app.page.evaluate(() => ({ gps: window.KTState!.gps, sound: window.KTState!.audioEnabled, begun: performance.now() }));
  expect(await state()).toMatchObject({ gps: home, sound: true });
  // Reads the page's own boot mark, so the limit of 5000 ms covers the page's start and not the
  // test's waiting.
  expect(await app.page.evaluate(() => window.KTBootMark!.marks.find(({ name }) => name === 'GPS init requested')!.ms)).toBeLessThan(5000);
  expect(await app.page.isVisible('#ktAudioGate')).toBe(false);

  await app.open('/kt-map');
  await app.page.waitForFunction(() => window.KTState?.arActive);
  expect(await app.page.isVisible('#ktAudioGate')).toBe(false);
});
