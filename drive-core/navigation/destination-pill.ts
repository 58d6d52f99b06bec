import { byId } from '../../browser/dom.ts';
import { silenceSpeech } from '../../browser/voice/speech.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { clockTime } from '../../lib/figures.ts';
import type { Layer } from '../../ui/phone-back.ts';
import { showToast } from '../../ui/toast.ts';
import { drive } from '../state/drive.ts';
import { endDrive, onDriveChange } from './drive-control.ts';
import { onNavPass } from './nav-tick.ts';
import { wayLeft } from './way-left.ts';
import { distanceText } from './wording.ts';

const write = (id: string, text: string) => void (byId(id)!.textContent = text);

/** Nobody doubts which half of the day it is. */
const clock = (at: number) => clockTime(at, 'numeric').replace(/\s?[AP]M$/, '');

function update(): void {
  const { metres, seconds } = wayLeft();
  write('ktRouteDist', distanceText(metres));
  write('ktRouteTime', `${Math.max(1, Math.round(seconds / 60))} min`);
  write('ktRouteETA', clock(Date.now() + seconds * 1000));
}

/** Nobody leaves the page in the middle of a drive by the phone's Back. */
export const driveLayer: Layer = { isOpen: () => drive.navigating, close: () => showToast('Tap End to stop the drive.') };

/** Where the drive goes to and how far it still is; its button ends the drive. */
export function installDestinationPill(): void {
  onDriveChange(() => {
    byId('ktNoDestPill')!.hidden = drive.navigating;
    byId('ktRouteDestPill')!.hidden = !drive.navigating;
    byId('ktEyeStatus')!.textContent = drive.arrival.phase === 'arrived' ? 'You have arrived.' : "I'm here. Where to?";
    if (!drive.navigating) return;
    write('ktRouteDestName', drive.route?.dest.name || 'Destination');
    update();
  });
  onNavPass(update);
  whenReady(() => {
    byId('ktBtnEndRoute')!.addEventListener('click', () => {
      endDrive();
      silenceSpeech();
    });
  });
}
