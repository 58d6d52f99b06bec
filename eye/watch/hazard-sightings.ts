import { CAMERA_QUESTIONS } from '../../lib/hazards/kinds.ts';
import type { VisionDetection } from '../../lib/vision-detection.ts';
import type { SceneSummaryItem } from '../scene.ts';

/** Whether such a thing on the road may bring a question. */
export const isAskedAbout = (name: string) => CAMERA_QUESTIONS.has(name);

const OFTEN = 0.7;
const PASSES = 2;
const AGAIN_MS = 600_000;

/** Decides what is worth asking the driver about. One glance at somebody on the pavement is not. */
export function hazardSightings() {
  const passes = new Map<string, number>();
  const proposedAt = new Map<string, number>();
  return {
    /** Counts in how many passes in a row each class was there. */
    note(detections: VisionDetection[]): void {
      const seen = new Set(detections.map(({ class: name }) => name));
      for (const name of passes.keys()) if (!seen.has(name)) passes.delete(name);
      for (const name of seen) passes.set(name, (passes.get(name) ?? 0) + 1);
    },
    pick(scene: SceneSummaryItem[], mph: number, now: number) {
      for (const item of scene) {
        const hazard = CAMERA_QUESTIONS.get(item.class);
        if (!hazard || item.freq <= OFTEN || mph <= hazard.aboveMph || (passes.get(item.class) ?? 0) < PASSES) continue;
        if (now - (proposedAt.get(hazard.type) ?? -Infinity) < AGAIN_MS) continue;
        proposedAt.set(hazard.type, now);
        return { hazard, item };
      }
      return null;
    },
  };
}
