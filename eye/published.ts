import type { DismissedPrediction } from './dismissed-report.ts';
import type { ObjectDetector } from './object-detector.ts';
import type { ProactiveState } from './page-hooks.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** The Eye tile's status: "speaking", "listening" and others. */
    eyeWaveform?: { setStatus(mode: string): void };
  }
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
