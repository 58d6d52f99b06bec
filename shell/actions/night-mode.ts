/*
 * Keeps the page and the map in day or night colors. The stored mode is applied shortly after the
 * page is ready, then a check each minute compares the body's class with what the hour asks for.
 * Calls go through `kt2().applyNightMode`, so a replacement set there is used by the timer and the
 * button alike.
 */
import { kt2 } from '../../browser/kt2.ts';
import { followLight } from '../../browser/map/map-light.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { isNightNow, readNightMode, writeNightMode } from '../../browser/records/shell-settings.ts';
import { shellMap } from '../../browser/map/shell-map.ts';

const START_MS = 800;
const CHECK_EVERY_MS = 60_000;
const MODES = ['auto', 'day', 'night'];
const STYLES = { night: 'mapbox://styles/mapbox/navigation-night-v1', day: 'mapbox://styles/mapbox/standard' };

function label(mode: string): void {
  const element = document.querySelector('[data-night-mode-label]');
  if (element) element.textContent = `${mode.charAt(0).toUpperCase()}${mode.slice(1)} ›`;
}

function applyNightMode(mode = readNightMode()): void {
  const light = isNightNow(mode) ? 'night' : 'day';
  document.body.classList.toggle('kt-night-mode', light === 'night');
  void followLight();
  const map = shellMap(['KT2.map', 'KT_V2_MAP', 'map']);
  if (!map) return;
  const configurable = map as unknown as { setConfigProperty?: (part: string, name: string, value: string) => void };
  try {
    // A style that takes the light as a setting keeps its layers; the return avoids loading a
    // whole style, which is left for maps without this method or where it throws.
    if (configurable.setConfigProperty) {
      configurable.setConfigProperty('basemap', 'lightPreset', light);
      return;
    }
  } catch {
    // Another style has no such light.
  }
  try {
    map.setStyle(STYLES[light]);
  } catch (error) {
    console.warn('[NightMode] failed', error);
  }
}

/** Day and night change during a drive, too. */
function keepUp(): void {
  const isShown = document.body.classList.contains('kt-night-mode');
  // Applying only on a difference spares the map a new style every minute.
  if (isShown !== isNightNow()) kt2().applyNightMode?.();
}

export function stepNightMode(): void {
  // After "night", index 2, comes 3 % 3 = 0, "auto"; an unknown mode has index -1 and so leads to
  // "auto" too.
  const mode = MODES[(MODES.indexOf(readNightMode()) + 1) % MODES.length]!;
  writeNightMode(mode);
  label(mode);
  kt2().applyNightMode?.(mode);
  kt2().hudShowToast?.(`Night Mode: ${mode}`);
}

export function installNightMode(): void {
  kt2().applyNightMode = applyNightMode;
  whenReady(() =>
    setTimeout(() => {
      label(readNightMode());
      kt2().applyNightMode?.(readNightMode());
      setInterval(keepUp, CHECK_EVERY_MS);
    }, START_MS),
  );
}
