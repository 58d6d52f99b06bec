/*
 * Keeps the driver's contact details as one JSON record on the device and ties them to the inputs
 * of the profile screen. Stored values are filled in once the page is ready, and from then on each
 * input event there is saved. Other code reads and saves through the same two functions.
 */
import { announce } from '../../browser/events.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';

const KEY = 'kt2.profile.settings.v1';

/** How the driver can be reached, for whoever asks this app. */
export interface ContactFields {
  name?: string;
  phone?: string;
  email?: string;
  emergencyContact?: string;
}

/**
 * The spread makes a fresh object, empty when nothing is stored, so callers can change it freely.
 */
const read = (): ContactFields => ({ ...deviceStore.readJson<ContactFields>(KEY) });

function save(patch: ContactFields): ContactFields {
  const fields = { ...read(), ...patch };
  // The write comes first: if it fails, neither the shared copy nor the listeners learn of values
  // that were not stored.
  if (!deviceStore.writeJson(KEY, fields)) throw new Error('the device has no room for the profile');
  kt2().profileSettings = fields;
  announce('kt:profile-settings-changed', fields);
  return fields;
}

const FIELDS = [
  ['phone', 'phone'],
  ['email', 'email'],
  ['emergency', 'emergencyContact'],
] as const;

/** The fields on the profile screen, by their names. */
const inputs = () => document.querySelectorAll<HTMLInputElement>('[data-screen="profile"] input[name]');
const fieldsOf = ({ name }: HTMLInputElement) => FIELDS.filter(([word]) => name.toLowerCase().includes(word)).map(([, field]) => field);

function fill(): void {
  const stored = read();
  // Only an empty input is filled, so text already typed stays.
  for (const input of inputs()) for (const field of fieldsOf(input)) input.value ||= stored[field] ?? '';
}

function keep({ target }: Event): void {
  if (![...inputs()].includes(target as HTMLInputElement)) return;
  const { value } = target as HTMLInputElement;
  const patch = Object.fromEntries(fieldsOf(target as HTMLInputElement).map((field) => [field, value]));
  try {
    save(patch);
  } catch {
    kt2().hudShowToast?.("Your phone couldn't save that.");
  }
}

export function installContactFields(): void {
  provide({ profileSettings: read(), getProfileSettings: read, saveProfileSettings: save });
  document.addEventListener('input', keep, true);
  whenReady(fill);
}
