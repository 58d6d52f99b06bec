import { markBoot } from '../state/boot-marks.ts';
import { note } from '../state/diagnostics.ts';
import { own } from '../state/drive.ts';

const VISION_AFTER_MS = 1200;

/** What the drive is opened with besides the objects that the window names. */
export interface Opening {
  wireControls: () => void;
  startVision: () => void;
}

const mine = own('arActive');

/** Starts what drives, in this order: a part that fails keeps the later ones from starting. */
export function openDrive({ wireControls, startVision }: Opening): void {
  mine.arActive = true;
  markBoot('AR active flag set');
  wireControls();
  window.KTEyeDock?.init();
  markBoot('HUD init complete');
  window.KTVoice?.init();
  markBoot('Voice init complete');
  window.KTGPSManager?.init();
  markBoot('GPS init requested');
  // The road may be asked for the camera while everything else goes on.
  void window.KTAR?.init().then(
    () => markBoot('AR/camera init resolved'),
    (error: unknown) => note('AR', 'AR init failed non-blocking', { error: String(error) }),
  );
  setTimeout(() => {
    startVision();
    markBoot('Vision start delayed/background');
  }, VISION_AFTER_MS);
  note('AR', 'AR opened');
  markBoot('AR open routine complete');
}
