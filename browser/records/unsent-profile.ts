import { type DriverProfile, PROFILE_KEY } from '../../lib/driver-profile.ts';
import { deviceStore } from '../storage.ts';

/**
 * There while the backend may lack what the driver has changed in their profile, when its older copy must not undo it: the
 * time of the change and, unless all of it is to be sent, the fields' names. The driver may have changed the others on
 * another phone.
 */
const UNSENT_KEY = 'kt_profile_unsent';

const read = () => {
  const [time, fields] = (deviceStore.readText(UNSENT_KEY) ?? '').split(' ');
  return time ? { fields: fields?.split(',') } : null;
};

export function markProfileUnsent(fields?: Array<keyof DriverProfile>): void {
  const earlier = read();
  const isAll = !fields || (earlier && !earlier.fields);
  deviceStore.writeText(UNSENT_KEY, isAll ? String(Date.now()) : `${Date.now()} ${[...new Set([...(earlier?.fields ?? []), ...fields])].join(',')}`);
}
export const isProfileUnsent = () => read() !== null;

/** Sends again what the backend lacks of the phone's profile. False when it didn't get through. */
export async function sendUnsentProfile(save: (profile: DriverProfile) => Promise<unknown>): Promise<boolean> {
  const mark = deviceStore.readText(UNSENT_KEY);
  if (!mark) return true;
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  const fields = read()?.fields;
  const unsent = profile && fields ? Object.fromEntries(fields.map((name) => [name, profile[name]])) : profile;
  if (unsent && !(await save(unsent))) return false;
  if (deviceStore.readText(UNSENT_KEY) === mark) deviceStore.remove(UNSENT_KEY);
  return true;
}
