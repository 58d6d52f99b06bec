import { contactPicker } from '../browser/contact-picker.ts';

interface Store {
  getState(kind: string): string;
  set(kind: string, answer: unknown): string;
}

const QUERIES: Record<string, PermissionName | undefined> = { location: 'geolocation', camera: 'camera', microphone: 'microphone' };

/** Safari wants to ask again after each load for what the driver has allowed, and does so by itself when it is needed. */
const forgetsWithEachLoad = () => navigator.vendor.startsWith('Apple');

/** The state of a permission without a prompt. Throws where the web view doesn't know the permission. */
export async function checkPhone(kind: string, isNative: boolean, store: Store): Promise<string> {
  const stored = store.getState(kind);
  if (kind === 'contacts') {
    return isNative || !contactPicker() ? store.set(kind, 'unavailable') : stored;
  }
  const query = QUERIES[kind];
  if (!query && kind !== 'notifications') return stored;
  // A native shell's web view answers for itself, not for the phone: only what a request has shown counts.
  if (isNative) return ['granted', 'denied'].includes(stored) ? stored : 'prompt';
  if (!query && !('Notification' in window)) return store.set(kind, 'unavailable');
  if (!query) {
    const { permission } = Notification;
    store.set(kind, permission === 'default' ? 'prompt' : permission);
    return permission;
  }
  if (kind === 'location' && !('permissions' in navigator)) return stored;
  const status = await navigator.permissions.query({ name: query });
  const take = () =>
    store.set(kind, status.state === 'prompt' && forgetsWithEachLoad() && store.getState(kind) === 'granted' ? 'granted' : status.state);
  if (kind === 'location') status.addEventListener('change', take);
  return take();
}
