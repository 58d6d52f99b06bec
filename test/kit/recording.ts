import { expect } from 'vitest';
import type { LatLng } from '../../lib/geo.ts';
import type { App } from './app.ts';
import { standAt } from './track.ts';

/** Taps one of the map's buttons and lets the recording run until it has something to show. */
export async function record(app: App, button: string, at: LatLng): Promise<void> {
  await app.open('/kt');
  await app.drive(standAt(at, 2));
  await app.page.tap(button);
  await app.until(() => app.page.isVisible('#ktBundleRecHUD'));
  // The camera records in real time.
  await expect.poll(() => app.phone.recorded(), { timeout: 30_000 }).toBeGreaterThan(40_000);
  await app.pass(4);
}

/** Ends it, and answers the question what it is. */
export async function stopAndSay(app: App, words: string): Promise<void> {
  const questions = () => app.heard.filter(({ text }) => text.endsWith('?')).length;
  const before = questions();
  await app.page.tap('#ktBundleStopBtn');
  await app.until(() => questions() > before);
  await app.until(() => app.page.evaluate(() => !speechSynthesis.speaking));
  await app.pass(1);
  await app.phone.say(words);
  await app.until(() => app.page.isVisible('.kt-confirm-card'));
}
