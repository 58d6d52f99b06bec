import { kt2 } from '../browser/kt2.ts';
import type { Speak } from '../map/published.ts';

const CHANNELS = {
  ktSpeakOnce: () => window.ktSpeakOnce,
  ktSpeak: () => window.ktSpeak,
  voiceSpeak: () => kt2().voiceSpeak,
  eyeSpeak: () => kt2().eyeSpeak,
};

/** Speaks through the first of these that the page has; looked up each time, since later modules wrap them. */
export function say(line: string, channels: Array<keyof typeof CHANNELS>, manner?: Parameters<Speak>[1]): void {
  for (const channel of channels) {
    const speak = CHANNELS[channel]() as Speak | undefined;
    if (typeof speak === 'function') {
      speak(line, manner);
      return;
    }
  }
}
