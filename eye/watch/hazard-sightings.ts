import type { VisionDetection } from '../../lib/vision-detection.ts';
import type { SceneSummaryItem } from '../scene.ts';

export interface SightedHazard {
  type: 'pedestrian' | 'animal';
  description: string;
}

const PEDESTRIAN: SightedHazard = { type: 'pedestrian', description: 'Pedestrian detected near roadway' };
const ANIMAL: SightedHazard = { type: 'animal', description: 'Animal detected on or near road' };
const KINDS: Record<string, { hazard: SightedHazard; aboveMph: number } | undefined> = {
  person: { hazard: PEDESTRIAN, aboveMph: 10 },
  dog: { hazard: ANIMAL, aboveMph: 0 },
  cat: { hazard: ANIMAL, aboveMph: 0 },
};
/** Whether such a thing on the road may bring a question. */
export const isAskedAbout = (name: string) => Object.hasOwn(KINDS, name);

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
    pick(scene: SceneSummaryItem[], mph: number, now: number): { hazard: SightedHazard; item: SceneSummaryItem } | null {
      for (const item of scene) {
        const kind = isAskedAbout(item.class) ? KINDS[item.class] : undefined;
        if (!kind || item.freq <= OFTEN || mph <= kind.aboveMph || (passes.get(item.class) ?? 0) < PASSES) continue;
        if (now - (proposedAt.get(kind.hazard.type) ?? -Infinity) < AGAIN_MS) continue;
        proposedAt.set(kind.hazard.type, now);
        return { hazard: kind.hazard, item };
      }
      return null;
    },
  };
}
