/** The object detector that watches the rear camera's picture. */
export interface ObjectDetector {
  start(video: HTMLVideoElement): unknown;
  stop(): unknown;
}

/** A hazard that the Eye proposed or a driver began to report, and the driver then dismissed. */
export interface DismissedPrediction {
  type?: string;
  label?: string;
  note?: string;
  description?: string;
  lat?: number | null;
  lng?: number | null;
  confidence?: number;
  severity?: string;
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
    ktSaveDismissedKorvelEyePredictionV2?: (prediction: DismissedPrediction) => void;
    ktProactiveNarrate?: () => unknown;
    ktCheckForHazardWorthy?: () => unknown;
    /** Takes one spoken command; a second call while it listens ends that. */
    ktListen?: () => void;
    KTVision?: ObjectDetector;
  }
}
