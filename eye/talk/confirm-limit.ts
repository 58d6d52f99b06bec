/*
 * Puts a heard speed limit on a yes-or-no card and saves it through the shared app object after a
 * yes, reporting the outcome through answer.
 */
import { kt2 } from '../../browser/kt2.ts';
import { askWithCard } from '../question-card.ts';

/** Asks whether a limit that was only heard is right. */
export function confirmLimit(mph: number, transcript: string, answer: (line: string) => void): void {
  askWithCard({
    question: `I heard ${mph} miles per hour. Should I save that correction?`,
    title: '🚦 Speed Limit Correction',
    text: `Save ${mph} MPH for this road?`,
    agree: '✓ Save',
    yes() {
      if (!kt2().correctSpeedLimit) return answer("Speed limits can't be saved here.");
      const isKept = kt2().correctSpeedLimit!(mph, { sourceType: 'voice', transcript });
      // Strictly false means failure; a save that returns undefined is reported as saved.
      answer(isKept === false ? 'The speed limit could not be saved.' : `Speed limit saved as ${mph} miles per hour.`);
    },
    no: () => answer('Speed limit correction cancelled.'),
  });
}
