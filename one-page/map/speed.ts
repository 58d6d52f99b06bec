import { kt2 } from '../../browser/kt2.ts';
import { showSpeed } from '../../ui/speed.ts';

/** Shows how fast the driver is. */
export function installSpeed(): void {
  const display = document.querySelector('[data-hud="speed"] .kt-speed-value');
  (kt2()._gpsSubscribers ??= []).push(({ speed }) => showSpeed(display, speed));
}
