import { isSignedIn } from '../browser/records/driver-name.ts';
import { pullSettings } from '../browser/records/settings-exchange.ts';
import { isAnswerMissing } from '../browser/sign-in/signing-in.ts';
import { whenBack } from '../browser/page/when-back.ts';

/** The next route is to be as the driver wants it, wherever they have said so. */
export function installSettingsOfOtherPhones(): void {
  const pull = () => {
    if (isSignedIn() || isAnswerMissing()) void pullSettings();
  };
  pull();
  whenBack(pull);
}
