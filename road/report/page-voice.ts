import { cancelSpeech, sayLine } from '../../browser/speech.ts';
import { say } from '../say.ts';

/** The capture flow tells the driver everything twice: aloud, and in the bubble. */
export function tell(line: string): void {
  try {
    if (say(line, ['ktSpeakOnce', 'ktSpeak'])) return;
    cancelSpeech();
    sayLine(line);
  } catch {
    // The bubble says it too.
  }
}

export function showBubble(text: string, ms = 3000): void {
  const bubble = window.ktBubble ?? window.ktShowBubble;
  if (bubble) bubble(text, ms);
  else console.log('[KT Bubble]', text);
}
