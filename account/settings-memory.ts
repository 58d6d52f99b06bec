import { storedDeviceId } from '../browser/device-id.ts';
import { byId } from '../browser/dom.ts';
import { askJson } from '../browser/requests.ts';
import { deviceStore } from '../browser/storage.ts';
import { showToast } from '../ui/toast.ts';

function clearEyeMemory(): void {
  if (!confirm('Clear all Korvel Eye memory? This cannot be undone.')) return;
  const deviceId = storedDeviceId();
  if (deviceId) askJson('/api/korvel-tambo/korvel-eye/memory/clear', { body: { deviceId } }).catch(() => {});
  deviceStore.remove('kt_eye_memory');
  showToast('Korvel Eye memory cleared');
}

export function installMemoryClearing(): void {
  byId('clearEyeMemory')!.addEventListener('click', clearEyeMemory);
}
