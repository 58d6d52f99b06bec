import { CAMERA_QUESTIONS } from '../../lib/hazards/kinds.ts';
import type { CameraQuestion } from '../../lib/hazards/table.ts';
import { largestFirst, type VisionDetection } from '../../lib/vision-detection.ts';
import type { SceneSummaryItem } from '../scene.ts';

/** Whether such a thing on the road may bring a question. */
export const isAskedAbout = (name: string) => CAMERA_QUESTIONS.has(name);

const OFTEN = 0.7;
const PASSES = 2;
const AGAIN_MS = 600_000;

export interface Sighting {
  hazard: CameraQuestion;
  item: SceneSummaryItem;
}

/** Decides what is worth asking the driver about. One glance at somebody on the pavement is not. */
export function hazardSightings() {
  /** In how many passes in a row each kind was there. */
  let passes = new Map<string, number>();
  /** The nearest that the latest pass saw. Who stands far behind a dog is not what the driver looks at. */
  let nearest: { hazard: CameraQuestion; name: string } | undefined;
  const proposedAt = new Map<string, number>();

  const isDue = ({ type, aboveMph }: CameraQuestion, mph: number, now: number) =>
    mph > aboveMph && (passes.get(type) ?? 0) >= PASSES && now - (proposedAt.get(type) ?? -Infinity) >= AGAIN_MS;

  return {
    /** Takes in a pass, and says what can't wait for the next: by then the car is past an animal. */
    note(detections: VisionDetection[]): 'look again' | 'ask now' | null {
      const seen = largestFirst(detections).flatMap(({ class: name }) => {
        const hazard = CAMERA_QUESTIONS.get(name);
        return hazard ? [{ hazard, name }] : [];
      });
      [nearest] = seen;
      const types = new Set(seen.map(({ hazard }) => hazard.type));
      passes = new Map([...types].map((type) => [type, (passes.get(type) ?? 0) + 1]));
      const rare = seen.find(({ hazard }) => hazard.isRare);
      if (!rare) return null;
      return passes.get(rare.hazard.type) === 1 ? 'look again' : 'ask now';
    },
    /** What two passes in a row have seen and the driver hasn't been asked about: of people, only who stays in the picture. */
    pick(scene: SceneSummaryItem[], mph: number, now: number): Sighting | null {
      const item = scene.find((one) => one.class === nearest?.name);
      if (!nearest || !item || !isDue(nearest.hazard, mph, now) || (!nearest.hazard.isRare && item.freq <= OFTEN)) return null;
      proposedAt.set(nearest.hazard.type, now);
      return { hazard: nearest.hazard, item };
    },
  };
}
