import { byId } from '../../browser/dom.ts';
import { storedDeviceId } from '../../browser/records/device-id.ts';
import { randomDigits } from '../../lib/random-digits.ts';
import { openSheet } from '../../ui/sheet.ts';
import { removeVehicle, type Saved, saveVehicle } from './garage-service.ts';
import type { GarageVehicle } from './vehicle.ts';
import { type Edit, sayGone, watchForm } from './vehicle-form.ts';

/** The vehicle that the sheet shows, another object at each opening. A new one has its id before it is sent. */
let opened: { vehicleId: string; edit: () => Edit };

const sheet = () => byId<HTMLDialogElement>('vehicleSheet')!;
const form = () => byId<HTMLFormElement>('vehicleForm')!;

/** While an answer is awaited, the sheet can only be closed. */
function wait(isAwaited: boolean): void {
  for (const button of form().querySelectorAll<HTMLButtonElement>('button:not([data-close])')) button.disabled = isAwaited;
}

export function openModal(vehicle?: GarageVehicle): void {
  wait(false);
  form().reset();
  for (const field of form().querySelectorAll<HTMLInputElement | HTMLSelectElement>('[name]')) {
    const value = vehicle?.[field.name];
    if (value) field.value = String(value);
  }
  const vehicleId = vehicle?.vehicleId ?? `veh_${Date.now()}_${randomDigits(6)}`;
  opened = { vehicleId, edit: watchForm(form(), { vehicleId, isNew: !vehicle }) };
  byId('vehicleSheetTitle')!.textContent = vehicle ? 'Edit Vehicle' : 'Add Vehicle';
  byId('removeVehicle')!.hidden = !vehicle;
  openSheet(sheet());
}

/** Tells what the garage has taken: the vehicle as it is then, or none when it was removed. */
export function installVehicleSheet(changed: (vehicleId: string, vehicle?: GarageVehicle) => void): void {
  /** The sheet stays open with what was typed until the garage has it. */
  const change = async (asking: Promise<Saved>, otherwise: string) => {
    const asked = opened;
    wait(true);
    const { ok, error, vehicle, isGone } = await asking;
    // The driver may have opened another vehicle meanwhile.
    const isStillOpen = opened === asked;
    if (isStillOpen) wait(false);
    if (!ok && !isGone) return alert(error || otherwise);
    if (isStillOpen) sheet().close();
    if (isGone) sayGone();
    changed(asked.vehicleId, vehicle);
  };

  form().addEventListener('submit', (event) => {
    event.preventDefault();
    if (!storedDeviceId()) return alert('Please sign in to save a vehicle.');
    void change(saveVehicle(opened.edit()), 'Save failed');
  });
  byId('removeVehicle')!.addEventListener('click', () => {
    if (confirm('Remove this vehicle from your garage?')) void change(removeVehicle(opened.vehicleId), 'Remove failed');
  });
}
