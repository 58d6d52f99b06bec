/*
 * Clears the Korvel Eye memory once the driver has confirmed. The device's own record goes first,
 * then the backend is asked to clear what it holds for this device id, and a toast tells the
 * outcome.
 */
import { byId } from '../browser/dom.ts';
import { storedDeviceId } from '../browser/records/device-id.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { showToast } from '../ui/toast.ts';

const PATH = '/api/korvel-tambo/korvel-eye/memory/clear';
const LONGEST_WAIT_MS = 10_000;

async function clearEyeMemory(): Promise<void> {
  if (!confirm('Clear all Korvel Eye memory? This cannot be undone.')) return;
  deviceStore.remove('kt_eye_memory');
  const deviceId = storedDeviceId();
  // A request that fails or times out becomes null, which gets the same message as a refusal.
  const reply = deviceId && (await askJson<{ ok?: boolean }>(PATH, { body: { deviceId }, timeoutMs: LONGEST_WAIT_MS }).catch(() => null));
  showToast(reply === null || (reply && !reply.ok) ? 'Not cleared: no answer from Korvel Eye. Try again.' : 'Korvel Eye memory cleared');
}

export function installMemoryClearing(): void {
  byId('clearEyeMemory')!.addEventListener('click', clearEyeMemory);
}
