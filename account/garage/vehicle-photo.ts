import { byId } from '../../browser/dom.ts';
import { readPhoto } from '../../browser/photo-file.ts';
import { openSheet } from '../../ui/sheet.ts';
import type { GarageVehicle } from './vehicle.ts';

const LONGEST_SIDE = 640;
const QUALITY = 0.8;

let target: GarageVehicle | null = null;

export function openPhotoSheet(vehicle: GarageVehicle): void {
  target = vehicle;
  openSheet(byId<HTMLDialogElement>('photoSheet')!);
}

/** Hands over each photo that the driver takes or chooses, with the vehicle that it shows. */
export function installVehiclePhoto(take: (vehicle: GarageVehicle, photoBase64: string) => void): void {
  for (const id of ['takePhoto', 'choosePhoto']) {
    const chooser = byId<HTMLInputElement>(`${id}File`)!;
    byId(id)!.addEventListener('click', () => {
      byId<HTMLDialogElement>('photoSheet')!.close();
      chooser.click();
    });
    chooser.addEventListener('change', async () => {
      const [file] = chooser.files ?? [];
      const vehicle = target;
      const photo = file && (await readPhoto(file, LONGEST_SIDE, QUALITY).catch(() => null));
      // The same file can be chosen again.
      chooser.value = '';
      if (photo && vehicle) take(vehicle, photo);
    });
  }
}
