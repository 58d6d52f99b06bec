import { deviceStore } from '../storage.ts';
import { clearPhone, whatClearingTakes } from './clear-phone.ts';
import { DEVICE_ID_KEY } from './device-id.ts';
import { shownName } from './driver-name.ts';

/**
 * Hands the phone to another driver, who starts as on a new one: without the places, contacts and cars of the one before,
 * and under an identity of their own, `id` or one still to be made. False when somebody says no.
 */
export function startAsNewDriver(id?: string): boolean {
  const name = shownName();
  const who = name === 'Driver' ? 'the present driver' : name;
  if (!confirm(`Hand this phone over to another driver? ${whatClearingTakes(`${who}'s`, `${who} signs in`)}`)) return false;
  clearPhone();
  if (id) deviceStore.writeText(DEVICE_ID_KEY, id);
  return true;
}
