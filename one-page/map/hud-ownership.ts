import { byId } from '../../browser/dom.ts';
import { kt2 } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';

const SCREENS = ['map', 'search', 'opendrive', 'settings', 'music', 'profile', 'ar'];
const CHECK_EVERY_MS = 1000;

/** What belongs to the map, with the display that it has there. */
const OWNED: Array<[find: () => HTMLElement | null, display: string]> = [
  [() => byId('kt-right-stack'), ''],
  [() => byId('kt-top-right-hud'), ''],
  [() => byId('kt-route-eta-hud'), ''],
  [() => document.querySelector<HTMLElement>('.kt-korvel-eye-widget'), 'flex'],
  [() => byId('kt-bottom-route-pill'), 'block'],
];

/** The map's instruments show only while the map, or the camera's layer over it, is in front. */
function applyOwnership(): void {
  const { classList } = document.body;
  const screen = document.querySelector<HTMLElement>('.kt-screen.active')?.dataset['screen'] ?? 'map';
  const isMapInFront = screen === 'map' || classList.contains('kt-ar-layer-active');
  for (const name of SCREENS) classList.toggle(`kt-screen-${name}`, name === screen || (name === 'map' && isMapInFront));
  for (const [find, display] of OWNED) {
    const element = find();
    if (element) element.style.display = isMapInFront ? display : 'none';
  }
}

export function installHudOwnership(): void {
  kt2().applyHudOwnership = applyOwnership;
  window.addEventListener('kt-screen-change', applyOwnership);
  window.addEventListener('load', applyOwnership);
  whenReady(applyOwnership);
  setInterval(applyOwnership, CHECK_EVERY_MS);
}
