import { storedDeviceId } from '../../browser/records/device-id.ts';
import { askJson } from '../../browser/requests.ts';
import { app, type SavedPlace } from '../app.ts';

const PATIENCE_MS = 8000;

interface Reply {
  ok?: boolean;
  places?: SavedPlace[];
}

/** Home or work as the driver saved it: on the device or in the backend, and maybe only the address. */
export async function savedPlace(type: 'home' | 'work'): Promise<SavedPlace | null> {
  const { store } = app();
  const own = type === 'home' ? store?.getHome?.() : store?.getWork?.();
  if (own?.lat || own?.address) return own;
  const deviceId = storedDeviceId();
  if (!deviceId) return null;
  const address = `/api/korvel-tambo/saved-places/list?deviceId=${encodeURIComponent(deviceId)}`;
  const reply = await askJson<Reply | null>(address, { timeoutMs: PATIENCE_MS, mustSucceed: true });
  return reply?.places?.find((place) => place.type === type && place.address) ?? null;
}
