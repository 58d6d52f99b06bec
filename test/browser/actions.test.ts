/*
 * Drives the page's actions in a browser over a few small screens and checks which screen is
 * active, what was announced and what was stored. openScreens loads the page, appends the markup
 * and swaps four functions of window.KT2 for recorders that push into one array on the window. The
 * tests then tap or call KT2 and read that array through told, which empties it as it reads, so a
 * reading covers just what happened since the last one.
 */
import { expect } from 'vitest';
import type { KT2 } from '../../browser/kt2.ts';
import { type App, test } from '../kit/test.ts';

/** The screens of the one-page app, in small, on a page that loads the same actions. */
const SCREENS = `
  <div class="kt-screen active" data-screen="map"><button data-action="nav-search">Search</button></div>
  <div class="kt-screen" data-screen="search"><input data-search-input value="coffee" /><b data-action="search-execute"><i id="icon">go</i></b></div>
  <div class="kt-screen" data-screen="settings">
    <input type="checkbox" class="kt-toggle" data-setting="voice_guidance" />
    <button data-action="setting-units" data-value="KMH"></button>
    <button data-action="setting-units" data-value="MPH"></button>
    <button data-action="setting-night"></button><b data-night-mode-label></b>
  </div>
  <button data-action="toString" id="unknown"></button>`;

async function openScreens(app: App): Promise<void> {
  await app.open('/kt');
  await app.page.evaluate((screens) => {
    const told: unknown[] = [];
    document.body.insertAdjacentHTML('beforeend', screens);
    Object.assign(window, { told });
    Object.assign(window.KT2!, {
      hudShowToast: (text: string) => told.push(text),
      searchQuery: (text: string) => told.push(`search ${text}`),
      arStart: () => told.push('AR on'),
      arStop: () => told.push('AR off'),
    } satisfies KT2);
  }, SCREENS);
}
const told = ({ page }: App) => page.evaluate(() => (window as unknown as { told: unknown[] }).told.splice(0));
const tap = ({ page }: App, selector: string) => page.evaluate((selector) => document.querySelector<HTMLElement>(selector)!.click(), selector);
/**
 * Joins the names of the active screens: '' means none, and two at once would give 'map,search',
 * so comparing with a single name also proves that no second screen is open.
 */
const shown = ({ page }: App) =>
  page.evaluate(() => [...document.querySelectorAll<HTMLElement>('.kt-screen.active')].map(({ dataset }) => dataset['screen']).join());
const show = ({ page }: App, name: string) => page.evaluate((name) => window.KT2!.screenShow!(name), name);
const back = ({ page }: App) => page.evaluate(() => window.KT2!.goBack!());

test('taps lead through the screens and back', async ({ app }) => {
  await openScreens(app);
  await tap(app, '[data-action=nav-search]');
  expect(await shown(app)).toBe('search');
  // The tap lands on the icon inside the element that carries data-action, so the action has to be
  // found from an ancestor of what was hit.
  await tap(app, '#icon');
  // Every plain object inherits a toString, so looking this action up carelessly would find a
  // function. Nothing may be told for it.
  await tap(app, '#unknown');
  expect(await told(app)).toEqual(['search coffee']);
  await app.pass(0.1);
  expect(await app.page.locator('[data-screen=search] > .kt-page-back-btn').count()).toBe(1);

  // The camera is a layer, no screen to come back to.
  await show(app, 'ar');
  await app.pass(0.1);
  expect([await shown(app), ...(await told(app))]).toEqual(['search', 'AR on']);
  await show(app, 'help');
  // No screen is active under this name, hence ''. Leaving for it must still switch the camera
  // layer off.
  expect([await shown(app), ...(await told(app))]).toEqual(['', 'AR off']);
  await back(app);
  expect(await shown(app)).toBe('search');
  await tap(app, '.kt-page-back-btn');
  // One step more than there are screens to return to; the map has to stay.
  await back(app);
  expect(await shown(app)).toBe('map');
});

test('settings are kept, shown and told once they are set', async ({ app }) => {
  // Stored before the page opens, because the brightness is expected to be applied without any
  // tap: 60 becomes an opacity of 0.6.
  await app.store('kt_settings', { hud_brightness: 60, voice_guidance: true });
  await openScreens(app);
  expect(await app.page.evaluate(() => document.documentElement.style.getPropertyValue('--kt-hud-opacity'))).toBe('0.6');
  await tap(app, '[data-value=KMH]');
  expect(await app.page.getAttribute('[data-value=KMH]', 'class')).toContain('kt-btn-primary');
  // The markup leaves this box unchecked while the stored value is true. The tap has to turn the
  // setting off, so the stored value counts and not the bare markup.
  await tap(app, '[data-setting]');
  expect(await app.page.evaluate(() => document.body.classList.contains('kt-setting-voice-off'))).toBe(true);
  expect((await told(app)).at(-1)).toBe('Off: voice guidance');
  await tap(app, '[data-action=setting-night]');
  expect(await app.page.textContent('[data-night-mode-label]')).toBe('Day ›');
  // The whole record is compared: the untouched brightness survives, and the night button adds no
  // key here.
  expect(await app.stored('kt_settings')).toEqual({ hud_brightness: 60, voice_guidance: false, units: 'KMH' });
});
