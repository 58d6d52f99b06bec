import { askAsDriver } from '../../browser/driver-requests.ts';
import { kt2 } from '../../browser/kt2.ts';
import { type HazardVote, keepUnsentVotes, unsentVotes } from '../../browser/records/unsent-votes.ts';

/** By then a hazard that nobody confirms is gone. */
const WORTH_SENDING_MS = 6 * 3_600_000;
const TRY_AGAIN_MS = 30_000;
const ANSWER_WITHIN_MS = 10_000;

interface Reply {
  ok?: boolean;
  error?: string;
}

/** Rejects when the backend couldn't be asked, and the vote is worth another try. */
async function send({ id, choice, at }: HazardVote): Promise<Reply | null> {
  const ageMs = Date.now() - at;
  let status = 0;
  const vote = {
    method: 'POST',
    cache: 'no-store',
    timeoutMs: ANSWER_WITHIN_MS,
    mustSucceed: true,
    onStatus: (told: number) => (status = told),
    ...(ageMs > 1000 && { body: { ageMs } }),
  } as const;
  try {
    return await askAsDriver<Reply | null>(`reports/${encodeURIComponent(id)}/${choice}`, vote);
  } catch (error) {
    // What is refused now would be refused again, and keep the votes after it waiting.
    if (status >= 400 && status < 500) return null;
    throw error;
  }
}

/** A missing warning costs others more than a wrong one, so newcomers can take none away. */
const NOT_YET = {
  confirm: 'Your votes count after your first drive.',
  dismiss: 'Cleared for you. For others it counts from the day after your first drive.',
};

/** Tells the driver what has become of the vote: it counts, it is kept for later, or it doesn't count. */
export async function vote(choice: HazardVote['choice'], id: string, counted: string): Promise<void> {
  const given: HazardVote = { id, choice, at: Date.now() };
  try {
    const reply = await send(given);
    if (reply?.ok === true) return kt2().hudShowToast?.(counted);
    kt2().hudShowToast?.(reply?.error === 'drive_first' ? NOT_YET[choice] : "Your vote wasn't taken.");
  } catch (error) {
    console.warn('[HazardNearby] Confirm failed:', error instanceof Error ? error.message : error);
    keepUnsentVotes([...unsentVotes().filter((other) => other.id !== id), given]);
    kt2().hudShowToast?.('No connection. Your vote is sent later.');
  }
}

let isSending = false;

async function sendKept(): Promise<void> {
  if (isSending || !unsentVotes().length) return;
  isSending = true;
  try {
    for (const kept of unsentVotes()) {
      if (Date.now() - kept.at < WORTH_SENDING_MS) await send(kept);
      // The driver may have voted again meanwhile.
      keepUnsentVotes(unsentVotes().filter(({ id, at }) => id !== kept.id || at !== kept.at));
    }
  } catch {
    // The next try comes by itself.
  } finally {
    isSending = false;
  }
}

/** Sends what a phone without a connection has kept, also from before it closed the page. */
export function installHazardVotes(): void {
  window.addEventListener('online', () => void sendKept());
  setInterval(() => void sendKept(), TRY_AGAIN_MS);
  void sendKept();
}
