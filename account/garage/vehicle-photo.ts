/*
 * Gets a photo for one vehicle from either of two file choosers and hands it to the callback given
 * at installation. Opening the sheet sets the shared target, which the choosers' handlers read
 * later.
 */
import { byId } from '../../browser/dom.ts';
import { readPhoto } from '../../browser/media/photo-file.ts';
import { openSheet } from '../../ui/sheet.ts';
import type { GarageVehicle } from './vehicle.ts';

const LONGEST_SIDE = 640;
const QUALITY = 0.8;

let target: GarageVehicle | null = null;

export function openPhotoSheet(vehicle: GarageVehicle): void {
  target = vehicle;
  openSheet(byId<HTMLDialogElement>('photoSheet')!);
}

type Take = (vehicle: GarageVehicle, photoBase64: string) => void;

async function handlePhotoFile(file: File | undefined, take: Take): Promise<void> {
  // Taken before the await: the sheet may be opened for another vehicle while the photo is read,
  // and the photo must stay with the one it was chosen for.
  const vehicle = target;
  if (!file || !vehicle) return;
  const photo = await readPhoto(file, LONGEST_SIDE, QUALITY).catch(() => null);
  if (photo) take(vehicle, photo);
}

/** Hands over each photo that the driver takes or chooses, with the vehicle that it shows. */
export function installVehiclePhoto(take: Take): void {
  for (const id of ['takePhoto', 'choosePhoto']) {
    const chooser = byId<HTMLInputElement>(`${id}File`)!;
    byId(id)!.addEventListener('click', () => {
      byId<HTMLDialogElement>('photoSheet')!.close();
      chooser.click();
    });
    chooser.addEventListener('change', async () => {
      await handlePhotoFile(chooser.files?.[0], take);
      // The same file can be chosen again.
      chooser.value = '';
    });
  }
}
