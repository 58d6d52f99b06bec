import './switch.css';

/**
 * A choice that is on or off; the whole row is the target:
 * `<button class="kt-switch-row" role="switch"><span>Allow Tolls<small>Off by default</small></span><i></i></button>`
 */
export function paintSwitch(row: HTMLElement, isOn: boolean, mark = 'on'): void {
  row.classList.toggle(mark, isOn);
  row.setAttribute('aria-checked', String(isOn));
}
