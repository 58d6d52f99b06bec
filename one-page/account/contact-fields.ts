import { announce } from '../../browser/events.ts';
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';

const KEY = 'kt2.profile.settings.v1';

/** How the driver can be reached, for whoever asks this app. */
export interface ContactFields {
  name?: string;
  phone?: string;
  email?: string;
  emergencyContact?: string;
}

const read = (): ContactFields => ({ ...deviceStore.readJson<ContactFields>(KEY) });

function save(patch: ContactFields): ContactFields {
  const fields = { ...read(), ...patch };
  if (!deviceStore.writeJson(KEY, fields)) throw new Error('the device has no room for the profile');
  kt2().profileSettings = fields;
  announce('kt:profile-settings-changed', fields);
  return fields;
}

export function installContactFields(): void {
  Object.assign(kt2(), { profileSettings: read(), getProfileSettings: read, saveProfileSettings: save });
}
