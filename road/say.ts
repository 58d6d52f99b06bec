import { kt2 } from '../browser/kt2.ts';
import type { Speak } from '../browser/speech.ts';

type Manner = Parameters<Speak>[1];

const CHANNELS = {
  ktSpeakOnce: () => window.ktSpeakOnce,
  ktSpeak: () => window.ktSpeak,
  voiceSpeak: () => kt2().voiceSpeak,
  eyeSpeak: () => kt2().eyeSpeak,
};

/**
 * Speaks through the first of these that the page has; looked up each time, since later modules wrap them. False when
 * it has none.
 */
export function say(line: string, channels: Array<keyof typeof CHANNELS>, manner?: Manner): boolean {
  for (const channel of channels) {
    const speak: ((line: string, manner?: Manner) => void) | undefined = CHANNELS[channel]();
    if (!speak) continue;
    speak(line, manner);
    return true;
  }
  return false;
}
