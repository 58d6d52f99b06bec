import { kt2 } from '../../browser/kt2.ts';
import { type HazardVote, noteVote } from '../../browser/records/hazard-votes.ts';
import { sentLater } from '../../browser/records/outbox.ts';
import { sendWaiting } from '../../browser/records/send-outbox.ts';
import { lastsMs } from '../../lib/hazards/kinds.ts';

/** A missing warning costs others more than a wrong one, so newcomers can take none away. */
const NOT_YET = {
  confirm: 'Your votes count after your first drive.',
  dismiss: 'Cleared for you. Your votes will count for others from the day after your first drive.',
};

/** Tells the driver what has become of the vote: it counts, it is kept for later, or it doesn't count. */
export async function vote(choice: HazardVote, hazard: { id: string; type?: string }, counted: string): Promise<void> {
  noteVote(hazard.id, choice, lastsMs(hazard.type ?? ''));
  try {
    const reply = await sendWaiting('vote', hazard.id);
    if (reply?.ok === true) return kt2().hudShowToast?.(counted);
    kt2().hudShowToast?.(reply?.error === 'drive_first' ? NOT_YET[choice] : "Your vote didn't go through.");
  } catch (error) {
    console.warn('[HazardNearby] Confirm failed:', error instanceof Error ? error.message : error);
    kt2().hudShowToast?.(sentLater('Your vote will be sent later.'));
  }
}
