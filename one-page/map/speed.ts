/*
 * Shows the speed of each fix handed to KT2's subscribers, looking the element up anew every time.
 */
import { kt2 } from '../../browser/kt2.ts';
import { showSpeed } from '../../ui/speed.ts';

const display = () => document.querySelector('[data-hud="speed"] .kt-speed-value');

export const showDriverSpeed = (mph: number | null) => showSpeed(display(), mph);

/** Shows how fast the driver is. */
export function installSpeed(): void {
  (kt2()._gpsSubscribers ??= []).push(({ speed }) => showDriverSpeed(speed));
}
