import { type DriverProfile, PROFILE_KEY } from '../../lib/driver-profile.ts';
import { deviceStore } from '../storage.ts';

/**
 * There while the backend may lack what the driver has changed in their profile, when its older copy must not undo it: the
 * time of each change and, unless all of it is to be sent, the fields' names, as in "1766534400000 avatar,bio;1766534500000
 * phone". The driver may have changed the others on another phone.
 */
const UNSENT_KEY = 'kt_profile_unsent';

interface Change {
  time: number;
  /** None for all. */
  fields?: string[];
}

const read = (): Change[] =>
  (deviceStore.readText(UNSENT_KEY) ?? '').split(';').flatMap((change) => {
    const [time, fields] = change.split(' ');
    return time ? [{ time: Number(time), fields: fields?.split(',') }] : [];
  });

export function markProfileUnsent(fields?: Array<keyof DriverProfile>): void {
  const names = fields?.map(String);
  const earlier = names ? read().map((change) => ({ ...change, fields: change.fields?.filter((name) => !names.includes(name)) })) : [];
  const changes = [...earlier.filter((change) => change.fields?.length !== 0), { time: Date.now(), fields: names }];
  deviceStore.writeText(UNSENT_KEY, changes.map((change) => [change.time, ...(change.fields ? [change.fields.join()] : [])].join(' ')).join(';'));
}
export const isProfileUnsent = () => read().length > 0;

/** Says with a change how long it has waited: another phone may have made a later one. */
export const waitedSince = (time: number) => ({ unsentFor: Math.max(0, Date.now() - time) });

/** Sends again what the backend lacks of the phone's profile. False when it didn't get through. */
export async function sendUnsentProfile(save: (profile: DriverProfile) => Promise<unknown>): Promise<boolean> {
  const mark = deviceStore.readText(UNSENT_KEY);
  for (const { time, fields } of read()) {
    const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
    const unsent = profile && fields ? Object.fromEntries(fields.map((name) => [name, profile[name]])) : profile;
    if (unsent && !(await save({ ...unsent, ...waitedSince(time) }))) return false;
  }
  if (deviceStore.readText(UNSENT_KEY) === mark) deviceStore.remove(UNSENT_KEY);
  return true;
}
