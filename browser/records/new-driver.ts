import { deviceStore } from '../storage.ts';
import { DEVICE_ID_KEY } from './device-id.ts';
import { shownName } from './driver-name.ts';
import { forgetSecrets } from './secrets.ts';

/** Nothing brings back what wasn't in an account. */
export function agreesToHandOver(): boolean {
  const name = shownName();
  const whose = name === 'Driver' ? 'The places, settings and profile on it' : `${name}'s places, settings and profile`;
  return confirm(`Hand this phone over to another driver? ${whose} will be removed.`);
}

/**
 * The next driver starts as on a new phone: without the places, contacts and cars of the one before, and under an identity
 * of their own, `id` or one still to be made. Songs and recordings of traffic stops stay.
 */
export function clearForNewDriver(id?: string): void {
  deviceStore.clear();
  forgetSecrets();
  if (id) deviceStore.writeText(DEVICE_ID_KEY, id);
}

/** False when somebody says no. */
export function startAsNewDriver(): boolean {
  if (!agreesToHandOver()) return false;
  clearForNewDriver();
  return true;
}
