import { learnSignedOut } from '../browser/sign-in/learn-signed-out.ts';
import { SIGNED_OUT } from '../browser/sign-in/signed-out.ts';
import { showToast } from '../ui/toast.ts';

const NOTICE_MS = 8000;

/** Asks once whether a new password has signed this phone out: whoever has it then sees nothing of its driver any more. */
export function installSignedOutNotice(): void {
  learnSignedOut().then(
    (isNews) => isNews && showToast(SIGNED_OUT, { ms: NOTICE_MS }),
    () => {},
  );
}
