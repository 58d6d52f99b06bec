import { sceneAnswer, summarize } from '../scene.ts';

/** The first look opens the camera and loads the detector's model. */
const LONGEST_LOOK_MS = 5500;
const REASON = 'eye-question';

async function look(): Promise<void> {
  const camera = window.KTCameraBrokerV20;
  const wasLive = camera?.live();
  await camera?.ensure({ reason: REASON, force: true });
  await window.KTVision?.detectOnce?.();
  // A camera that was opened for the question closes with it, unless somebody else has come to use it.
  if (!wasLive && camera?.getState().owner.startsWith(REASON)) camera.stop(REASON);
}

/** Pages without a detector show the road, but nobody looks at it there. */
export const canLook = () => Boolean(window.KTVision);
export const CANNOT_LOOK = "I can't watch the road on this page.";

/** Lets the camera look once more, so that the driver hears of what is there now. */
export async function lookNow(): Promise<void> {
  const late = new Promise((resolve) => setTimeout(resolve, LONGEST_LOOK_MS));
  try {
    await Promise.race([look(), late]);
  } catch (error) {
    console.warn('[Korvel Eye] no look at the road', error);
  }
}

export const hasSeenSomething = () => summarize(window.KTVisionSceneMemory, Date.now()) !== null;

export const describeScene = () => sceneAnswer(window.KTVisionSceneMemory, Date.now());
