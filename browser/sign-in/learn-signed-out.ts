import { askAsDriver } from '../driver-requests.ts';
import { lastAccount, noteSession } from './signed-out.ts';
import { learnAnswer } from './signing-in.ts';

const ANSWER_WITHIN_MS = 15_000;

/** Asks whether a new password has signed this phone out. True when the phone learns it only now. */
export async function learnSignedOut(): Promise<boolean> {
  await learnAnswer();
  if (!lastAccount()) return false;
  const { signedIn } = await askAsDriver<{ signedIn?: boolean }>('user/profile', { timeoutMs: ANSWER_WITHIN_MS, mustSucceed: true });
  return noteSession(signedIn);
}
