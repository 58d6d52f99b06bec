/** The object detector that watches the rear camera's picture. */
export interface ObjectDetector {
  start(video: HTMLVideoElement): unknown;
  stop(): unknown;
}

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The Eye tile's status: "speaking", "listening" and others. */
    eyeWaveform?: { setStatus(mode: string): void };
  }
}

/** The pace of what the Eye says and proposes by itself. */
export interface ProactiveState {
  enabled: boolean;
  /** Times in ms. */
  lastNarration: number;
  lastHazardCheck: number;
  narrationIntervalMs: number;
  hazardCheckMs: number;
  /** The hazard proposal that waits for the driver's answer. */
  pendingHazard: unknown;
  /** The scenes narrated last. */
  spokenScenes: string[];
}

declare global {
  interface Window {
    KTProactive?: ProactiveState;
    /** The driver lets the Eye act by itself. */
    ktEyeAwarenessEnabled?: () => boolean;
    currentDeviceId?: () => string;
    ktExtractDestinationCommand?: (text?: string | null) => string | null;
    ktDismissHazard?: () => void;
    ktProactiveNarrate?: () => unknown;
    ktCheckForHazardWorthy?: () => unknown;
    ktAskKorvelEye?: (text: string) => unknown;
    /** Takes one spoken command; a second call while it listens ends that. */
    ktListen?: () => void;
    KTVision?: ObjectDetector;
    KTVisionController?: ObjectDetector;
  }
}
