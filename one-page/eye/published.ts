import type { ChosenThreat, Threat } from './reflex-voice.ts';
import type { WakeWordService } from './wake-intents.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    eyeListeningStatus?: () => { enabled: boolean; state: string; available: boolean };
    eyeReadyState?: string;
    /** Called once, when the Eye listens for the first time. */
    _onEyeReady?: () => void;
    _greetedThisSession?: boolean;
    audioFocus?: { requestFocus(channel: string): void; releaseFocus(channel: string): void; hasFocus(channel: string): boolean };
    eyeCapabilities?: Record<string, object>;
    wakeWord?: WakeWordService;
    msgCenterClose?: () => void;

    arStart?: () => unknown;
    arStop?: () => void;
    arUpdateGuidance?: () => void;
    eyeCameraStream?: MediaStream;
    eyeCameraVideo?: HTMLVideoElement;
  }
}

declare global {
  interface Window {
    KTReflexVoice?: {
      alert: (given: Threat | Threat[], options?: { phrase?: string }) => boolean;
      chooseThreat: (given: Threat | Threat[]) => ChosenThreat | null;
      normalizeType: (text: unknown) => string;
    };
    ktSpeakUrgent?: (line: string) => void;
    KTWakeWordService?: WakeWordService;
  }
  interface WindowEventMap {
    'kt:reflex-alert': CustomEvent<ChosenThreat & { phrase: string; ts: number }>;
  }
}

