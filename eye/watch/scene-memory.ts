import type { VisionDetection } from '../../lib/vision-detection.ts';

/** What one pass of the detector saw. */
export interface VisionSceneFrame {
  ts: number;
  predictions: VisionDetection[];
}

const KEPT_MS = 12_000;

/** Whoever tells of the scene reads these frames; older ones are no longer what the driver sees. */
export function rememberScene(predictions: VisionDetection[], ts: number): void {
  const recent = (window.KTVisionSceneMemory ?? []).filter((frame) => ts - frame.ts < KEPT_MS);
  window.KTVisionSceneMemory = [...recent, { ts, predictions }];
}
