import { byId } from '../../browser/dom.ts';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { openSheet } from '../../ui/sheet.ts';
import { removeVehicle, saveVehicle } from './garage-service.ts';
import type { GarageVehicle } from './vehicle.ts';

/**
 * The record under the sheet's fields, another object at each opening. It holds more than the sheet shows, and a new one
 * has its id before it is sent.
 */
let opened: GarageVehicle;

const sheet = () => byId<HTMLDialogElement>('vehicleSheet')!;
const form = () => byId<HTMLFormElement>('vehicleForm')!;

/** While an answer is awaited, the sheet can only be closed. */
function wait(isAwaited: boolean): void {
  for (const button of form().querySelectorAll<HTMLButtonElement>('button:not([data-close])')) button.disabled = isAwaited;
}

export function openModal(vehicle?: GarageVehicle): void {
  opened = vehicle ? { ...vehicle } : { vehicleId: `veh_${Date.now()}_${randomDigits(6)}` };
  wait(false);
  form().reset();
  for (const field of form().querySelectorAll<HTMLInputElement | HTMLSelectElement>('[name]')) {
    const value = opened[field.name];
    if (value) field.value = String(value);
  }
  byId('vehicleSheetTitle')!.textContent = vehicle ? 'Edit Vehicle' : 'Add Vehicle';
  byId('removeVehicle')!.hidden = !vehicle;
  openSheet(sheet());
}

type Changed = (before: GarageVehicle, vehicle?: GarageVehicle) => void;

/**
 * Asks how a vehicle is listed now: another phone of the driver may have changed what isn't changed here. Tells what the
 * garage has taken: the vehicle as it is then, or none when it was removed.
 */
export function installVehicleSheet(listedNow: (vehicleId: string) => GarageVehicle | undefined, changed: Changed): void {
  /** The sheet stays open with what was typed until the garage has it. */
  const change = async (asking: ReturnType<typeof saveVehicle>, otherwise: string, vehicle?: GarageVehicle) => {
    const asked = opened;
    wait(true);
    const { ok, error } = await asking;
    // The driver may have opened another vehicle meanwhile.
    const isStillOpen = opened === asked;
    if (isStillOpen) wait(false);
    if (!ok) return alert(error || otherwise);
    if (isStillOpen) sheet().close();
    changed(asked, vehicle);
  };

  form().addEventListener('submit', (event) => {
    event.preventDefault();
    if (!storedDeviceId()) return alert('Please sign in to save a vehicle.');
    const typed = Object.fromEntries(new FormData(form())) as Record<string, string>;
    const changes = Object.entries(typed).filter(([name, text]) => text !== String(opened[name] ?? ''));
    const vehicle = { ...opened, ...typed, ...listedNow(opened.vehicleId), ...Object.fromEntries(changes) };
    void change(saveVehicle(vehicle), 'Save failed', vehicle);
  });
  byId('removeVehicle')!.addEventListener('click', () => {
    if (confirm('Remove this vehicle from your garage?')) void change(removeVehicle(opened.vehicleId), 'Remove failed');
  });
}
