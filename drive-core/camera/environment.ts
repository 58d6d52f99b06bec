import { showCard } from '../navigation/route-cards.ts';
import { setMode } from '../navigation/drive-control.ts';
import { note } from '../state/diagnostics.ts';
import { drive, type DriveGps, own } from '../state/drive.ts';
import type { DriveDestination } from '../state/route.ts';

const { environment } = own('environment');
const CLEAN_M = 45;
const MOVING_MPH = 1.2;
const INDOORS_M = 80;
const STANDING_MPH = 0.5;
const CHOICE_MS = 20_000;

export const isClean = ({ accuracy }: Readonly<DriveGps>) => accuracy !== null && accuracy <= CLEAN_M;
export const isMoving = ({ speedMph }: Readonly<DriveGps>) => speedMph >= MOVING_MPH;
/** Between ready and not ready lies a span in which nothing changes. */
const isIndoors = ({ accuracy, speedMph }: Readonly<DriveGps>) => speedMph < STANDING_MPH && accuracy !== null && accuracy > INDOORS_M;

function markReady(): void {
  Object.assign(environment, { outdoorReady: true, lastReadyAt: Date.now() });
  setMode(drive.navigating ? 'NAV' : 'READY');
}

/** Whether the driver is outdoors and about to leave. Whoever finds that out first also lets go of a held destination. */
export function becomeReady(): void {
  if (environment.outdoorReady) return;
  markReady();
  const { accuracy, speedMph } = drive.gps;
  const dest = environment.pendingDest;
  note('CTX', 'Outdoor readiness detected', { accuracy, speedMph, pending: Boolean(dest) });
  if (!dest || environment.notified) return;
  environment.notified = true;
  window.KorvelEye?.bubble('You look ready to leave. I can pull up the route now.');
  void window.KTRoute?.fetchRoute(dest);
}

/** Runs after each fix, before anything that depends on it. */
export function updateEnvironment(): void {
  const { gps } = drive;
  if (isClean(gps) || isMoving(gps)) {
    becomeReady();
  } else if (environment.outdoorReady && isIndoors(gps)) {
    environment.outdoorReady = false;
    setMode('EYE');
    note('CTX', 'Indoor / not-ready state detected', { accuracy: gps.accuracy, speedMph: gps.speedMph });
  }
}

/** Keeps a destination that was found indoors, where no route would fit. */
export function holdDestination(dest: DriveDestination): void {
  Object.assign(environment, { pendingDest: dest, notified: false });
  setMode('EYE');
  const handsFree = window.KTHandsFree;
  if (handsFree) {
    handsFree.pendingRouteChoice = true;
    handsFree.arm(CHOICE_MS);
    note('VOICE', 'Voice route choice armed');
  }
  showCard('Destination remembered', 'Korvel Eye will wait until you are ready to leave.');
  window.KorvelEye?.bubble('I have the destination. I will hold it until you are ready to leave.');
  note('CTX', 'Destination held indoors', { dest });
}
