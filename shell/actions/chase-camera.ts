/*
 * Catches clicks on the chase camera's controls and starts the camera that follows the drive, or
 * recenters the map where `startChase` doesn't exist. The result tells whether either call went
 * through; a camera that is missing or throws gives false and a warning.
 */
import { kt2 } from '../../browser/kt2.ts';

const ZONES = [
  '#chaseCamZone',
  '#chase-cam-zone',
  '#kt-chase-cam',
  '.chase-cam-zone',
  ...['chase-cam', 'start-chase', 'recenter'].map((name) => `[data-action="${name}"]`),
].join();

function startChaseCam(): boolean {
  const { navCam } = kt2();
  try {
    if (typeof navCam?.startChase === 'function') {
      navCam.startChase();
      console.log('[ChaseCam] startChase triggered');
      return true;
    }
    if (typeof navCam?.recenter === 'function') {
      navCam.recenter();
      console.log('[ChaseCam] fallback recenter triggered');
      return true;
    }
    console.warn('[ChaseCam] navCam not ready');
  } catch (error) {
    console.warn('[ChaseCam] failed', error);
  }
  return false;
}

export function installChaseCameraTrigger(): void {
  kt2().startChaseCam = startChaseCam;
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest(ZONES)) return;
      event.preventDefault();
      // Listening in the capture phase, this keeps the click from the router's bubbling listener,
      // which would act on the same `data-action`.
      event.stopPropagation();
      kt2().startChaseCam?.();
    },
    true,
  );
}
