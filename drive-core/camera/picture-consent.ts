import { deviceStore } from '../../browser/storage.ts';
import { own } from '../state/drive.ts';

const KEY = 'ktRoadPicturesAllowed';

const { vision } = own('vision');

/** Pictures of the road, and with them the driver's position, leave the phone only after a yes, which can be taken back. */
export function installPictureConsent(): void {
  vision.enabled = deviceStore.readText(KEY) === '1';
  const switches = [...document.querySelectorAll<HTMLInputElement>('[data-road-pictures]')];
  const show = () => {
    for (const one of switches) one.checked = vision.enabled;
  };
  for (const one of switches) {
    one.addEventListener('change', () => {
      vision.enabled = one.checked;
      deviceStore.writeText(KEY, one.checked ? '1' : '0');
      show();
    });
  }
  show();
}
