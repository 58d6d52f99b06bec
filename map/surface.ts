import { byId } from '../browser/dom.ts';
import type { Surface } from '../browser/drivers-choice.ts';
import type { Layer } from '../ui/phone-back.ts';

export type { Surface };

/** Shows a surface; the source is for the log. */
export type ShowSurface = (mode: string, source: string) => void;

const CONTROLS = '#ktTabEye, #ktTabMap, #ktViewBar, #ktEyeBtn';

/** The surface as the page's modules know it: a class on the body. */
export function shownSurface(): Surface {
  return document.body.classList.contains('kt-surface-eye') ? 'eye' : 'map';
}

/** An Eye surface that the page chose by itself and that has no picture is still the map to the driver. */
export function seenSurface(): Surface {
  const isSeen = document.body.classList.contains('kt-eye-live') || window.KTPowerModeV18?.state.userEyeOptIn;
  return isSeen ? shownSurface() : 'map';
}

/** The view control offers the other view. */
export function labelControls(): void {
  const isEye = seenSurface() === 'eye';
  const tab = byId('ktTabEye');
  if (tab) tab.textContent = isEye ? 'MAP VIEW' : 'EYE VIEW';
  byId('ktEyeBtn')?.classList.toggle('active', isEye);
}

export const isRouteFollowed = () => document.body.classList.contains('ktRouteActive');

/** On a route the page changes between the two by itself, and there is nothing to close. */
export const eyeLayer: Layer = {
  isOpen: () => seenSurface() === 'eye' && !isRouteFollowed(),
  close: () => byId('ktTabEye')?.click(),
};

export function markSurface(surface: Surface): void {
  document.body.classList.toggle('kt-surface-eye', surface === 'eye');
  document.body.classList.toggle('kt-surface-map', surface === 'map');
}

/** The Map/Eye control that a tap lies in. */
export function tappedControl({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(CONTROLS) : null;
}
