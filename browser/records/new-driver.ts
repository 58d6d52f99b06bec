import { deviceStore } from '../storage.ts';
import { DEVICE_ID_KEY } from './device-id.ts';
import { forgetSecrets } from './secrets.ts';

/**
 * Hands the phone to another driver, who starts as on a new one: without the places, contacts and cars of the one before,
 * and under an identity of their own, `id` or one still to be made. Songs and recordings of traffic stops stay.
 */
export function startAsNewDriver(id?: string): void {
  deviceStore.clear();
  forgetSecrets();
  if (id) deviceStore.writeText(DEVICE_ID_KEY, id);
}
