import { isSignedIn } from '../browser/records/driver-name.ts';
import { pullSettings } from '../browser/records/driver-settings.ts';

/** The next route is to be as the driver wants it, wherever they have said so. A page may wait for days between two drives. */
export function installSettingsOfOtherPhones(): void {
  const pull = () => {
    if (!document.hidden && isSignedIn()) void pullSettings();
  };
  pull();
  document.addEventListener('visibilitychange', pull);
}
