import { theJourney } from '../journey.ts';
import { kt2 } from '../kt2.ts';
import { whereLeft } from '../position.ts';
import { isDriveElsewhere, isRouteStored, onDriveHere, onDriveTaken, tellWhetherSeen } from '../records/route-store.ts';
import { keepQuiet, silenceSpeech } from '../voice/speech.ts';

interface Guidance {
  /** Ends it on this page alone. */
  leave: () => void;
  /** Guides along the stored drive, as after a reload. */
  goOn: () => void;
}

/** Older, a reading of this tab says nothing of where the driver is. */
const CURRENT_MS = 3000;
/** Longer ago, the phone may have been carried anywhere. */
const STILL_THERE_MS = 60_000;

/** Where another tab has seen the driver since they left this one. */
function updatePlace(): void {
  const now = Date.now();
  if (now - (kt2().newestReading?.ts ?? 0) < CURRENT_MS) return;
  const last = whereLeft();
  const isThere = last && now - last.at < STILL_THERE_MS;
  const gpsPosition = isThere ? { lat: last.lat, lng: last.lng, speed: 0, heading: Number.NaN, accuracy: 0, ts: last.at } : undefined;
  Object.assign(kt2(), { newestReading: undefined, gpsPosition });
}

/**
 * Only one tab guides, and the others are silent: where a drive was begun last, or the one that the driver has turned to since.
 * One in sight never waits for one that isn't.
 */
export function guideInOneTab({ leave, goOn }: Guidance): void {
  let speakAgain: (() => void) | undefined;
  const endSilence = () => {
    speakAgain?.();
    speakAgain = undefined;
  };
  const leaveToOther = () => {
    if (theJourney()) leave();
  };
  const turnTo = () => {
    const isElsewhere = isDriveElsewhere();
    if (isElsewhere) leaveToOther();
    endSilence();
    if (!isElsewhere || !isRouteStored()) return;
    updatePlace();
    goOn();
  };
  onDriveHere(endSilence);
  onDriveTaken((isSeen) => {
    if (!isSeen && !document.hidden) {
      turnTo();
      return;
    }
    leaveToOther();
    if (speakAgain) return;
    silenceSpeech();
    speakAgain = keepQuiet();
  });
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) turnTo();
    tellWhetherSeen();
  });
  // Two windows may be in sight at once, and a touch on the one that was used last is no new focus.
  window.addEventListener('focus', turnTo);
  window.addEventListener('pointerdown', () => speakAgain && turnTo(), { capture: true });
}
