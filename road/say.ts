import { kt2 } from '../browser/kt2.ts';

const CHANNELS = {
  ktSpeakOnce: () => window.ktSpeakOnce,
  ktSpeak: () => window.ktSpeak,
  voiceSpeak: () => kt2().voiceSpeak,
  eyeSpeak: () => kt2().eyeSpeak,
};

/** Speaks through the first of these that the page has; looked up each time, since later modules wrap them. */
export function say(line: string, channels: Array<keyof typeof CHANNELS>): void {
  for (const channel of channels) {
    const speak = CHANNELS[channel]();
    if (typeof speak === 'function') {
      speak(line);
      return;
    }
  }
}
