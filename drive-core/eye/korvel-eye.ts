/*
 * Speaks to the driver and sends their commands to the server. A command travels with the position
 * and whether a route is being driven, and its answer is handed to the navigation's speech through
 * `speak`. `_rawSpeak` does the talking in the browser and moves the Eye's mode along with it.
 * Messages for `bubble` end up in the diagnostics.
 */
import { askJson } from '../../browser/requests.ts';
import { cancelSpeech, sayLine } from '../../browser/voice/speech.ts';
import { speech } from '../navigation/speech.ts';
import { note } from '../state/diagnostics.ts';
import { drive } from '../state/drive.ts';
import { eyeState } from './eye-state.ts';

const ANSWERED_MS = 15_000;

/**
 * Counts the lines given to the browser's speech, so that an ending can be matched to its own
 * line.
 */
let lines = 0;

/** The co-pilot's voice. Its words aren't shown: a driver has no time to read them. */
export const korvelEye = {
  bubble: (text: string): void => note('EYE', 'Bubble suppressed', { text }),
  speak: (text?: string, options?: { force?: boolean; isAsked?: boolean }): boolean | undefined => (text ? speech.eye(text, options) : undefined),
  _rawSpeak(text?: string): void {
    if (!text) return;
    korvelEye.bubble(text);
    eyeState.speak();
    // The browser keeps quiet here so that two voices don't talk over each other.
    if (window.KTVoice?.active) {
      note('VOICE', 'Browser speech suppressed while Realtime active', { text });
      return;
    }
    cancelSpeech();
    lines += 1;
    const number = lines;
    // The end of a line that a newer one has cut off says nothing about the Eye.
    const onEnd = () => number === lines && eyeState.mode === 'speaking' && eyeState.idle();
    const isHeard = sayLine(text, { rate: 0.96, pitch: 0.92, onWord: eyeState.wordPulse, onEnd });
    if (isHeard) return;
    note('EYE', 'Speech failed', { text });
    // A line that didn't start has no end to wait for, so the mode is set back here.
    eyeState.idle();
  },
  async processCommand(transcript: string): Promise<void> {
    if (drive.safetyMode) return;
    note('EYE', 'Command outbound', { transcript });
    try {
      const body = { transcript, context: { gps: drive.gps, navigating: drive.navigating } };
      const { response } = await askJson<{ response?: string }>('/api/kt/command', { body, timeoutMs: ANSWERED_MS });
      if (response) korvelEye.speak(response, { isAsked: true });
      else korvelEye.bubble('Korvel Eye is online, but no response came back.');
    } catch (error) {
      note('EYE', 'Command failed', { error: String(error) });
      korvelEye.bubble('EYE OFFLINE');
    }
  },
};

export function installKorvelEye(): void {
  window.KorvelEye = korvelEye;
}
