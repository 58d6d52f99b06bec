import { kt2 } from '../kt2.ts';
import { cancelSpeech, sayLine, type Speak } from './speech.ts';

type ShowBubble = (text: string, ms?: number) => void;

declare module '../kt2.ts' {
  interface KT2 {
    /** Cancels what is being said and speaks the line. */
    voiceSpeak?: Speak;
    /** The Eye's own voice, where it listens for its name. */
    eyeSpeak?: Speak;
    /** The driver's toast where a page has one. */
    hudShowToast?: (text: string, mustBeRead?: boolean) => void;
  }
}

declare global {
  interface Window {
    /** Speaks a line in its turn; both names reach the same queue. */
    ktSpeak?: Speak;
    ktSpeakOnce?: Speak;
    ktBubble?: ShowBubble;
    ktShowBubble?: ShowBubble;
    ktBubbleClear?: () => void;
  }
}

type Channel = 'ktSpeakOnce' | 'ktSpeak' | 'voiceSpeak' | 'eyeSpeak';

const speakerOf = (channel: Channel): Speak | undefined =>
  channel === 'ktSpeakOnce' || channel === 'ktSpeak' ? window[channel] : kt2()[channel];

/**
 * Speaks a warning through the first of these that the page has; looked up each time, since later modules wrap them.
 * False when it has none.
 */
export function say(line: string, channels: readonly Channel[], manner?: Parameters<Speak>[1]): boolean {
  for (const channel of channels) {
    const speak = speakerOf(channel);
    if (!speak) continue;
    speak(line, manner);
    return true;
  }
  return false;
}

/** Speaks on any page, also one without a queue. */
export function tell(line: string): void {
  try {
    if (say(line, ['ktSpeakOnce', 'ktSpeak'])) return;
    cancelSpeech();
    sayLine(line);
  } catch {
    // Whatever is told aloud stands on the screen, too.
  }
}

export function showBubble(text: string, ms = 3000): void {
  const bubble = window.ktBubble ?? window.ktShowBubble;
  if (bubble) bubble(text, ms);
  else console.log('[KT Bubble]', text);
}
