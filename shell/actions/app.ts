import { kt2 } from '../../browser/kt2.ts';

export type TransportMode = 'car' | 'bike' | 'walk';

const NOTICE_MS = 5000;

/** In the toast of the shell, or the bubble of the map page. */
export function notify(text: string): void {
  const { hudShowToast } = kt2();
  if (hudShowToast) hudShowToast(text);
  else window.ktBubble?.(text, NOTICE_MS);
}

export function speakUrgently(line: string): void {
  if (window.ktSpeak) window.ktSpeak(line, { isUrgent: true });
  else kt2().voiceSpeak?.(line);
}
