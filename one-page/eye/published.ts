import type { ChosenThreat, Threat } from './reflex-voice.ts';
import type { WakeWordService } from './wake-intents.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    /** The Eye tile's status: "speaking", "listening" and others. */
    eyeWaveform?: { setStatus: (mode: string) => void; setEyeGlowState?: (mode: string) => void; install?: () => void };
    /** "user" when the driver asks for it. */
    eyeListenStart?: (reason?: string) => void;
    eyeListenStop?: () => void;
    eyeListenToggle?: () => void;
    eyeListenPause?: (reason?: string) => void;
    eyeListenResume?: () => void;
    eyeListeningStatus?: () => { enabled: boolean; state: string; available: boolean };
    eyeReadyState?: string;
    eyeSetReadyState?: (state: string) => void;
    eyeGetReadyState?: () => string;
    /** Called once, when the Eye listens for the first time. */
    _onEyeReady?: () => void;
    wakeWord?: WakeWordService;

    arStart?: () => unknown;
    arStop?: () => void;
    /** One switch under two names. */
    arToggle?: () => void;
    toggleArLayer?: () => void;
    arUpdateGuidance?: () => void;
    eyeCameraStart?: () => Promise<MediaStream | null>;
    eyeCameraStream?: MediaStream;
    eyeCameraVideo?: HTMLVideoElement;

    /** Landmarks along the way are named. */
    guideEnable?: () => void;
    guideDisable?: () => void;
    guideToggle?: () => void;
    guideClearMemory?: () => void;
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

