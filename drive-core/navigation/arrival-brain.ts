import { distanceBetween } from '../../lib/geo.ts';
import { note } from '../state/diagnostics.ts';
import { type ArrivalPhase, drive, own } from '../state/drive.ts';
import { resetArrival } from './drive-control.ts';
import { isLastStretchNews, navTick, onNavPass } from './nav-tick.ts';
import { speech } from './speech.ts';

const { arrival } = own('arrival');
const ARRIVED_M = 25;
const ZONE_M = 90;
const APPROACHING_M = 250;

/** The camera may take any door for the right one, so what it sees counts only where the destination can be. */
export function arrivalPhase(metres: number, hint?: string): ArrivalPhase {
  if (metres < ARRIVED_M || (hint === 'near_entrance' && metres < ZONE_M)) return 'arrived';
  if (metres < ZONE_M || (hint === 'near_destination_frontage' && metres < APPROACHING_M)) return 'arrival_zone';
  return metres < APPROACHING_M ? 'approaching' : 'enroute';
}

const LINES: Partial<Record<ArrivalPhase, string>> = {
  approaching: 'Approaching destination.',
  arrival_zone: 'Destination area ahead. Look for the entrance.',
};

/** A line waits for the last turn, but no longer than it is true. */
let isTold = true;

/** How near the destination is. It ends no drive: that is for the place on the route to say. */
export const arrivalBrain = {
  reset: resetArrival,
  update(): void {
    const { gps, route, navigating, vision } = drive;
    if (!navigating || !route || gps.lat === null || gps.lng === null) return;
    const hint = vision.last?.visualPositionHint;
    // A road may pass close by the destination long before it leads there.
    const metres = Math.max(distanceBetween(gps.lat, gps.lng, route.dest.lat, route.dest.lng), drive.place?.leftM ?? 0);
    const phase = arrivalPhase(metres, hint);
    arrival.frontageSeen ||= hint === 'near_destination_frontage';
    arrival.entranceSeen ||= hint === 'near_entrance';
    if (phase !== arrival.phase) {
      arrival.phase = phase;
      isTold = false;
      note('ARRIVAL', 'Phase change', { phase });
    }
    if (isTold || !isLastStretchNews() || !speech.arrival(LINES[phase])) return;
    isTold = true;
    if (phase === 'arrival_zone') navTick.noteArriving();
  },
};

export function installArrivalBrain(): void {
  window.KTArrivalBrain = arrivalBrain;
  onNavPass(arrivalBrain.update);
}
