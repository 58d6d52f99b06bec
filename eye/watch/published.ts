import type { VisionDetection, VisionPass } from '../../lib/vision-detection.ts';
import type { DismissedPrediction } from '../dismissed-report.ts';
import type { ProactiveState } from '../page-hooks.ts';
import type { SceneSummaryItem } from '../scene.ts';
import type { ObjectDetector } from './detector.ts';
import type { VisionSceneFrame } from './scene-memory.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    /** What the detector saw last, and when. */
    lastVisionDetections?: VisionDetection[];
    lastVisionAt?: number;
  }
}

declare global {
  interface Window {
    KTProactive?: ProactiveState;
    ktGetSceneSummary?: () => SceneSummaryItem[] | null;
    /** Asks the driver whether to report what the camera saw; one proposal at a time. */
    ktProposeHazard?: (type: string, description: string, visionItem?: SceneSummaryItem) => void;
    ktShowHazardProposal?: (description: string) => void;
    ktConfirmHazard?: () => unknown;
    ktDismissHazard?: () => void;
    ktSaveDismissedKorvelEyePredictionV2?: (prediction: DismissedPrediction) => void;
    ktProactiveNarrate?: () => unknown;
    ktCheckForHazardWorthy?: () => unknown;
    /** One object detector under two names. */
    KTVision?: ObjectDetector;
    KTVisionController?: ObjectDetector;
    KT_SMOOTH_VISION_AUTHORITY_V16?: true;
    KT_SMOOTH_VISION_COOLDOWN_V19?: true;
    /** What the camera saw in the last seconds, one frame a pass. */
    KTVisionSceneMemory?: VisionSceneFrame[];
  }
  interface WindowEventMap {
    /** One pass of the camera's object detector. */
    'kt:vision:detections': CustomEvent<VisionPass>;
    'kt:surface-changed': Event;
  }
}
