import { kt2 } from '../../browser/kt2.ts';
import { say, tell } from '../../browser/voice/page-voice.ts';
import { showToast } from '../../ui/toast.ts';

export type TransportMode = 'car' | 'bike' | 'walk';

const NOTICE_MS = 5000;

/** In the toast of the shell, the bubble of the map page, or the toast of the pages around it. */
export function notify(text: string): void {
  const { hudShowToast } = kt2();
  if (hudShowToast) hudShowToast(text);
  else if (window.ktBubble) window.ktBubble(text, NOTICE_MS);
  else showToast(text, { ms: NOTICE_MS });
}

/** What is so no more shouldn't stand there until it goes by itself. */
export function endNotice(): void {
  const { hudShowToast } = kt2();
  if (hudShowToast) hudShowToast('');
  else window.ktBubbleClear?.();
}

export function speakUrgently(line: string): void {
  if (!say(line, ['ktSpeak', 'voiceSpeak'], { isUrgent: true })) tell(line);
}
