import { type DriverProfile, PROFILE_KEY } from '../../lib/driver-profile.ts';
import { deviceStore } from '../storage.ts';
import { note } from '../records/outbox.ts';

/**
 * A new password signs a driver's other phones out, and one of them may be lost. What such a phone has stored itself then lies
 * under other keys, where no page finds it, until its driver signs in again.
 */
const HIDDEN = 'kt_until_sign_in:';
export const SIGNED_OUT = 'You are signed out. Sign in again to get everything back.';

/**
 * Many pages keep places, searches and contacts, each under keys of its own that say so. What waits to be sent is the
 * driver's, too, and goes to no account but theirs.
 */
const PRIVATE_KEY = /place|recent_?search|search_?history|saved_(?:home|work)|contact|outbox/i;
const PROFILE_RECORD = /profile/i;
const PRIVATE_FIELDS = ['email', 'phone', 'phoneNumber', 'emergencyContact'];

type Fields = Record<string, unknown>;
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value);

/** The address of the account that this phone is in, or was in until a new password signed it out. */
export function lastAccount(): string | undefined {
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  const hidden = deviceStore.readJson<DriverProfile>(HIDDEN + PROFILE_KEY);
  return hidden?.email || (profile?.signedIn || profile?.wasSignedIn ? profile.email : undefined);
}

/** Whether a new password has signed the phone out: what it lacks since then, its driver still has. */
export const isSignedOut = () => deviceStore.readJson<DriverProfile>(PROFILE_KEY)?.wasSignedIn === true;

/** Hides what the phone has of its driver. Answers whether it hasn't known yet that it is signed out. */
export function noteSignedOut(): boolean {
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  if (profile?.signedIn !== true || !deviceStore.writeJson(PROFILE_KEY, { ...profile, signedIn: false, wasSignedIn: true })) return false;
  for (const key of deviceStore.allKeys()) {
    if (key.startsWith(HIDDEN)) continue;
    if (PRIVATE_KEY.test(key)) move(key, HIDDEN + key, deviceStore.readText(key)!);
    else if (PROFILE_RECORD.test(key)) hideFields(key);
  }
  return true;
}

function hideFields(key: string): void {
  const record = deviceStore.readJson<unknown>(key);
  if (!isRecord(record)) return;
  const [hidden, shown] = [true, false].map((isPrivate) =>
    Object.fromEntries(Object.entries(record).filter(([field]) => PRIVATE_FIELDS.includes(field) === isPrivate)),
  );
  if (Object.keys(hidden!).length && deviceStore.writeJson(HIDDEN + key, hidden)) deviceStore.writeJson(key, shown);
}

/** Gives back what was hidden, beside what has been added since. */
export function noteSignedIn(): void {
  const hiddenKeys = deviceStore.allKeys().filter((key) => key.startsWith(HIDDEN));
  // Some may have been changed before they were hidden, and some are new.
  if (hiddenKeys.length) note('places', 'places');
  for (const hiddenKey of hiddenKeys) {
    const key = hiddenKey.slice(HIDDEN.length);
    const hidden = deviceStore.readText(hiddenKey)!;
    const now = deviceStore.readText(key);
    move(hiddenKey, key, now === null ? hidden : together(hidden, now));
  }
}

/**
 * What the backend says of the phone, which may not have heard the answer to its sign-in. True when it learns only now
 * that it is signed out.
 */
export function noteSession(isSignedIn: boolean | undefined): boolean {
  if (!isSignedIn) return isSignedIn === false && noteSignedOut();
  const profile = deviceStore.readJson<DriverProfile>(PROFILE_KEY);
  if (profile && profile.signedIn !== true) deviceStore.writeJson(PROFILE_KEY, { ...profile, signedIn: true, wasSignedIn: undefined });
  noteSignedIn();
  return false;
}

/** A full phone has room for it in one place only. */
function move(from: string, to: string, text: string): void {
  const before = deviceStore.readText(from)!;
  deviceStore.remove(from);
  if (!deviceStore.writeText(to, text)) deviceStore.writeText(from, before);
}

/** What tells an entry of a list from others, whenever it was kept. */
function identityOf(entry: unknown): string {
  if (!isRecord(entry)) return JSON.stringify(entry);
  const { id, name, address, tel, kind, of } = entry;
  return JSON.stringify(id ?? [name, address, tel, kind, of]);
}

function joinedLists(earlier: unknown[], later: unknown[]): unknown[] {
  const known = new Set(later.map(identityOf));
  return [...later, ...earlier.filter((entry) => !known.has(identityOf(entry)))];
}

function together(hidden: string, now: string): string {
  try {
    const [earlier, later]: unknown[] = [JSON.parse(hidden), JSON.parse(now)];
    if (Array.isArray(earlier) && Array.isArray(later)) return JSON.stringify(joinedLists(earlier, later));
    if (!isRecord(earlier) || !isRecord(later)) return now;
    return JSON.stringify({ ...earlier, ...Object.fromEntries(Object.entries(later).filter(([, value]) => value !== '')) });
  } catch {
    return now;
  }
}

/** A list that is out of sight: in an emergency nobody signs in first. */
export function hiddenList(key: string): unknown[] {
  const list = deviceStore.readJson<unknown>(HIDDEN + key);
  return Array.isArray(list) ? list : [];
}
