import { askAsDriver } from '../browser/driver-requests.ts';
import { lastAccount, noteSession, SIGNED_OUT } from '../browser/records/signed-out.ts';
import { learnAnswer } from '../browser/records/signing-in.ts';
import { showToast } from '../ui/toast.ts';

const ANSWER_WITHIN_MS = 15_000;
const NOTICE_MS = 8000;

async function askWhetherSignedIn(): Promise<void> {
  await learnAnswer();
  if (!lastAccount()) return;
  const { signedIn } = await askAsDriver<{ signedIn?: boolean }>('user/profile', { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
  if (noteSession(signedIn)) showToast(SIGNED_OUT, { ms: NOTICE_MS });
}

/** Asks once whether a new password has signed this phone out: whoever has it then sees nothing of its driver any more. */
export function installSignedOutNotice(): void {
  askWhetherSignedIn().catch(() => {});
}
