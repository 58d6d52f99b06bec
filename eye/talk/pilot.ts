/*
 * Finds the name by which the driver is addressed and builds the greeting for the hour. A stored
 * name is also copied to the shared page object whenever a greeting is made.
 */
import { kt2 } from '../../browser/kt2.ts';
import { deviceStore } from '../../browser/storage.ts';
import { NAME_KEY } from '../../lib/driver-profile.ts';

export const storedPilotName = () => deviceStore.readText(NAME_KEY);

/** What the Eye calls the driver, or null. */
export function getPilotName(): string | null {
  const host = window.KT2_PROFILE_BOOTSTRAP;
  const own = kt2().profile?.data;
  const names = [storedPilotName(), own?.name, own?.preferredName].map((name) => name?.trim());
  // The host's names go first. A stored name of mere spaces is trimmed to nothing and passed over
  // for the profile's.
  return host?.preferredName || host?.name || names.find(Boolean) || null;
}

export function pilotGreeting(): string {
  const stored = storedPilotName();
  if (stored) kt2()._pilotNameOverride = stored;
  const name = getPilotName();
  const hour = new Date().getHours();
  const greeting = hour < 12 ? 'Good morning' : hour < 17 ? 'Good afternoon' : 'Good evening';
  return name ? `${greeting}, ${name}.` : `${greeting}.`;
}
