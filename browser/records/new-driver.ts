import { deviceStore } from '../storage.ts';
import { DEVICE_ID_KEY } from './device-id.ts';
import { shownName } from './driver-name.ts';
import { forgetSecrets } from './secrets.ts';

/**
 * Hands the phone to another driver, who starts as on a new one: without the places, contacts and cars of the one before,
 * and under an identity of their own, `id` or one still to be made. Songs and recordings of traffic stops stay. False when
 * somebody says no, since nothing brings back what wasn't in an account.
 */
export function startAsNewDriver(id?: string): boolean {
  const name = shownName();
  const whose = name === 'Driver' ? 'The places, settings and profile on it' : `${name}'s places, settings and profile`;
  if (!confirm(`Hand this phone over to another driver? ${whose} will be removed.`)) return false;
  deviceStore.clear();
  forgetSecrets();
  if (id) deviceStore.writeText(DEVICE_ID_KEY, id);
  return true;
}
