import { page } from '../app.ts';
import { countClasses, sceneAnswer, summarize } from '../scene.ts';

/** The detector's first pass loads its model. */
const LONGEST_LOOK_MS = 5000;

/** Lets the camera look once more, so that the driver hears of what is there now. */
export async function lookNow(): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, LONGEST_LOOK_MS));
  try {
    await Promise.race([page().KTVision?.detectOnce?.(), late]);
  } catch (error) {
    console.warn('[Korvel Eye] no look at the road', error);
  }
}

export const hasSeenSomething = () =>
  summarize(page().KTVisionSceneMemory, Date.now()) !== null || countClasses(page().KTVision?.lastDetections ?? []).length > 0;

export const describeScene = () => sceneAnswer(page().KTVisionSceneMemory, page().KTVision?.lastDetections, Date.now());
