import type { Surface } from './published.ts';

const CONTROLS = '#ktTabEye, #ktTabMap, #ktViewBar, #ktEyeBtn';

/** The surface as the page's modules know it: a class on the body. */
export function shownSurface(): Surface {
  return document.body.classList.contains('kt-surface-eye') ? 'eye' : 'map';
}

export function markSurface(surface: Surface): void {
  document.body.classList.toggle('kt-surface-eye', surface === 'eye');
  document.body.classList.toggle('kt-surface-map', surface === 'map');
}

/** The Map/Eye control that a tap lies in. */
export function tappedControl({ target }: Event): Element | null {
  return target instanceof Element ? target.closest(CONTROLS) : null;
}
