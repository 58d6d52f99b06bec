/*
 * Gets the camera and the position going again when the page comes back into view or is shown
 * anew, as from the browser's history cache.
 */
import { askAgainForPosition } from '../../browser/position.ts';
import { note } from '../state/diagnostics.ts';
import { drive } from '../state/drive.ts';

const resumeCameraIn = (ms: number) => void setTimeout(() => window.KTAR?.resumeCamera(), ms);

/** Phones take the camera away from a page that is put aside. */
export function installPageResume(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      note('LIFE', 'Page hidden; browser may pause camera');
      return;
    }
    const { arActive, navigating, guidance } = drive;
    note('LIFE', 'Page visible; restoring AR camera/navigation state', { arActive, navigating });
    askAgainForPosition();
    // The second try covers a camera that isn't free yet after 250 ms. If the first one worked, it
    // merely plays the live stream again.
    if (arActive) for (const ms of [250, 1200]) resumeCameraIn(ms);
    if (navigating && guidance.currentInstruction) {
      note('LIFE', 'Resume skipped legacy KTTopHUD writer; NavTick remains HUD authority');
    }
  });
  window.addEventListener('pageshow', () => drive.arActive && resumeCameraIn(350));
}
