import { NAME_KEY } from '../../lib/driver-profile.ts';
import type { Change } from '../../lib/outbox.ts';
import { tellBackend } from '../driver-requests.ts';
import { deviceStore } from '../storage.ts';
import { isWaiting, note, waitedSince } from './outbox.ts';

/** The backend's when it last told it: once it tells another one, that is newer than the phone's own. */
const KNOWN_KEY = 'kt_profile_name_known';

/** Keeps the name that the driver gives on the one-page app. Answers whether the phone took it. */
export function keepName(name: string): boolean {
  if (!deviceStore.writeText(NAME_KEY, name)) return false;
  note('name', 'name', name);
  return true;
}

export async function sendName([change]: Change[]): Promise<void> {
  const name = String(change!.told);
  await tellBackend('user/profile/update', { body: { name, ...waitedSince(change!.at) } });
  deviceStore.writeText(KNOWN_KEY, name);
}

export const knownName = () => deviceStore.readText(KNOWN_KEY);

/** Drivers change their names on other phones and pages, too. `known` is from before the backend was asked. */
export function takeNewerName(name: string | undefined, known: string | null): void {
  if (!name || name === known || isWaiting('name') || knownName() !== known) return;
  if (known && deviceStore.readText(NAME_KEY)) deviceStore.writeText(NAME_KEY, name);
  deviceStore.writeText(KNOWN_KEY, name);
}
