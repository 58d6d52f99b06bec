import { deviceStore } from '../storage.ts';
import { clearPhone, whatClearingTakes } from './clear-phone.ts';
import { DEVICE_ID_KEY } from '../records/device-id.ts';
import { shownName } from '../records/driver-name.ts';

export function agreesToHandOver(): boolean {
  const name = shownName();
  const who = name === 'Driver' ? 'the present driver' : name;
  return confirm(`Hand this phone over to another driver? ${whatClearingTakes(`${who}'s`, `${who} signs in`)}`);
}

/**
 * The next driver starts as on a new phone: without the places, contacts and cars of the one before, and under an identity
 * of their own, `id` or one still to be made.
 */
export function clearForNewDriver(id?: string): void {
  clearPhone();
  if (id) deviceStore.writeText(DEVICE_ID_KEY, id);
}

/** False when somebody says no. */
export function startAsNewDriver(): boolean {
  if (!agreesToHandOver()) return false;
  clearForNewDriver();
  return true;
}
