/*
 * Brings the stored settings to the inputs, the body's classes and the map, and stores what the
 * driver changes. Changes caught on the document go through `realSettingSet` on the shared kt2
 * object, which saves, then has `applySettings` repaint everything from the record. Both are
 * looked up there at each call, so a function put in their place later is the one that runs.
 */
import type { Map as MapInstance } from 'maplibre-gl';
import { kt2, provide } from '../browser/kt2.ts';
import { whenReady } from '../browser/page/ready.ts';
import { changeShellSetting, readNightMode, readShellSettings, type ShellSettings } from '../browser/records/shell-settings.ts';
import { shellMap } from '../browser/map/shell-map.ts';

const MAP_STYLES = 'mapbox://styles/mapbox/';

function paintInputs(settings: ShellSettings): void {
  for (const input of document.querySelectorAll<HTMLInputElement>('[data-setting]')) {
    const key = input.dataset['setting']!;
    // An input whose setting isn't in the record keeps the state that the markup gave it.
    if (!Object.hasOwn(settings, key)) continue;
    if (input.type === 'checkbox') input.checked = Boolean(settings[key]);
    else if (input.type === 'range') input.value = String(settings[key]);
  }
  for (const button of document.querySelectorAll<HTMLElement>('[data-action="setting-units"]')) {
    const isChosen = button.dataset['value'] === (settings['units'] || 'MPH');
    button.classList.toggle('kt-btn-primary', isChosen);
    button.classList.toggle('kt-btn-ghost', !isChosen);
  }
  for (const card of document.querySelectorAll<HTMLElement>('[data-action="setting-route-pref"]')) {
    card.classList.toggle('active', card.dataset['value'] === (settings['route_pref'] || 'fastest'));
  }
}

function paintPage(settings: ShellSettings): void {
  // A stored 80 becomes an opacity of 0.8. A missing value turns into NaN, and like 0 it leaves
  // the property untouched.
  const brightness = Number(settings['hud_brightness']);
  if (brightness) document.documentElement.style.setProperty('--kt-hud-opacity', String(brightness / 100));
  const { classList } = document.body;
  // The first three count as on until exactly `false` is stored, so a missing value adds no class.
  // Object awareness is the other way round: off until something truthy is stored.
  classList.toggle('kt-setting-voice-off', settings['voice_guidance'] === false);
  classList.toggle('kt-setting-lanes-off', settings['lane_guidance'] === false);
  classList.toggle('kt-setting-eye-off', settings['eye_awareness'] === false);
  classList.toggle('kt-setting-objects-on', Boolean(settings['object_awareness']));
}

function mapStyle(settings: ShellSettings): string {
  // Satellite view wins over night mode, which is only looked at without it.
  if (settings['satellite_view']) return 'standard-satellite';
  return readNightMode() === 'night' ? 'navigation-night-v1' : 'standard';
}

function paintMap(settings: ShellSettings, map: MapInstance): void {
  // The style and the labels are tried apart, so a failure in one doesn't keep the other from
  // being set, nor the traffic class below.
  try {
    map.setStyle(MAP_STYLES + mapStyle(settings));
  } catch {
    // The map stays as it is.
  }
  try {
    for (const { id, type } of map.getStyle().layers) {
      // Only symbol layers whose id contains `label` or `poi`, in upper or lower case, are
      // switched: `road-label` follows the setting just as `poi-label` does.
      if (type !== 'symbol' || !/label|poi/i.test(id) || !map.getLayer(id)) continue;
      map.setLayoutProperty(id, 'visibility', settings['poi_labels'] === false ? 'none' : 'visible');
    }
  } catch {
    // A style that is still loading has no layers yet.
  }
  document.body.classList.toggle('kt-traffic-layer-on', settings['traffic_layer'] !== false);
}

function applySettings(settings: ShellSettings = readShellSettings()): void {
  paintInputs(settings);
  paintPage(settings);
  const map = shellMap(['KT2.map', 'KT_V2_MAP', 'map']);
  if (map) paintMap(settings, map);
  // An existing `settings` object stays the same one, and only its `data` is replaced.
  (kt2().settings ??= {}).data = settings;
}

function realSettingSet(key: string, value: unknown): void {
  // Throwing here leaves the page as it was and skips the toast, so nothing is shown as saved that
  // wasn't kept.
  if (!changeShellSetting(key, value)) throw new Error(`the device has no room for the setting ${key}`);
  kt2().applySettings?.(readShellSettings());
  kt2().hudShowToast?.(`Saved: ${key.replaceAll('_', ' ')}`);
}

function onChange({ target }: Event): void {
  if (!(target instanceof HTMLInputElement || target instanceof HTMLSelectElement)) return;
  const key = target.dataset['setting'];
  if (!key) return;
  const isBox = target instanceof HTMLInputElement && target.type === 'checkbox';
  // A range or a menu hands over text, such as '80', which is why `paintPage` turns the brightness
  // into a number.
  kt2().realSettingSet?.(key, isBox ? target.checked : target.value);
}

function onClick({ target }: Event): void {
  // `closest` also finds the button when the tap lands on something inside it.
  const tapped = (action: string) => (target instanceof Element ? target.closest<HTMLElement>(`[data-action="${action}"]`) : null);
  const units = tapped('setting-units');
  const route = tapped('setting-route-pref');
  if (units) kt2().realSettingSet?.('units', units.dataset['value'] || 'MPH');
  if (route) kt2().realSettingSet?.('route_pref', route.dataset['value'] || 'fastest');
}

/** Applies the one-page app's settings to the page and keeps what the driver changes. */
export function installShellSettings(): void {
  const shared = kt2();
  provide({ realSettingSet, applySettings });
  // With the flag already set, the `prefSet` and `prefToggle` that are there stay in place.
  if (!shared._settingsFullWireLoaded) {
    shared.prefSet = (key, value) => kt2().realSettingSet?.(key, value);
    // A boolean is stored as given; anything else means turning the stored value round, and a
    // missing one becomes true.
    shared.prefToggle = (key, value) =>
      kt2().realSettingSet?.(key, typeof value === 'boolean' ? value : !readShellSettings()[key]);
  }
  // In the capture phase the document hears the event before the elements inside it, so a handler
  // of theirs that stops it can't hide a change from here.
  document.addEventListener('change', onChange, true);
  document.addEventListener('click', onClick, true);
  whenReady(() => kt2().applySettings?.());
}
