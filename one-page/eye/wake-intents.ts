/*
 * Turns transcripts into intents and passes them on. Each loses its wake call, is compared with
 * the table of triggers, goes to the handler registered for the intent, if there is one, and is
 * then announced as a window event, recognised or not. Transcripts arrive by a direct call to the
 * service or through the kt-voice-transcript event.
 */
import { kt2 } from '../../browser/kt2.ts';
import { canListen } from '../../browser/voice/recognition.ts';
import { withoutCall } from '../../lib/speech/wake-words.ts';

/** The first word found anywhere in the command decides. */
const INTENT_ROUTES: Array<[trigger: string, intent: string]> = [
  ['navigate', 'navigation'],
  ['go to', 'navigation'],
  ['take me to', 'navigation'],
  ['directions', 'navigation'],
  ['play', 'music'],
  ['music', 'music'],
  ['report', 'hazard'],
  ['hazard', 'hazard'],
  ['open drive', 'opendrive'],
  ['start drive', 'opendrive'],
  ['settings', 'settings'],
  ['profile', 'profile'],
  ['stop', 'navigation_stop'],
  ['end', 'navigation_stop'],
  ['cancel', 'navigation_stop'],
];

type Handler = (command: string, intent: string) => void;

/**
 * Lower case is needed because the triggers are compared letter by letter.
 */
export const commandIn = (transcript: string): string => withoutCall(transcript.toLowerCase());

/**
 * The order of the table decides, not that of the spoken words: "stop the music" gives music, as
 * that row stands above "stop".
 */
export const intentOf = (command: string): string | null => INTENT_ROUTES.find(([trigger]) => command.includes(trigger))?.[1] ?? null;

/** Sorts transcripts that others hand it into a few coarse intents; it hears nothing itself. */
export function installWakeIntents(): void {
  const handlers = new Map<string, Handler>();
  const service = {
    active: false,
    // An intent has one handler at most; registering again replaces the former.
    on: (intent: string, handler: Handler) => void handlers.set(intent, handler),
    start() {
      if (!window.KTPermissions?.get('microphone')) console.warn('[WakeWord] no microphone permission');
      else if (!canListen()) console.warn('[WakeWord] no speech recognition');
      else {
        service.active = true;
        window.dispatchEvent(new CustomEvent('kt-wake-word-ready'));
      }
    },
    stop: () => void (service.active = false),
    // The active flag isn't consulted, so transcripts are sorted before start and after stop too.
    process(transcript?: string): string | null {
      if (!transcript) return null;
      const command = commandIn(transcript);
      const intent = intentOf(command);
      // The handler runs before the event goes out, so listeners to the event find its work begun.
      if (intent) handlers.get(intent)?.(command, intent);
      const detail = intent ? { transcript, command, intent } : { transcript, command };
      window.dispatchEvent(new CustomEvent(intent ? 'kt-voice-intent' : 'kt-voice-unrecognized', { detail }));
      return intent;
    },
  };
  window.KTWakeWordService = kt2().wakeWord = service;
  window.addEventListener('kt-voice-transcript', (event) => void service.process((event as CustomEvent<{ transcript?: string }>).detail?.transcript));
}

export type WakeWordService = {
  process(transcript?: string): string | null;
  start(): void;
  stop(): void;
  on(intent: string, handler: Handler): void;
};
