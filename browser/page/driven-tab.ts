import { theJourney } from '../journey.ts';
import { kt2 } from '../kt2.ts';
import { isDriveElsewhere, isRouteStored, onDriveTaken } from '../records/route-store.ts';
import { keepQuiet, silenceSpeech } from '../voice/speech.ts';

interface Guidance {
  /** Ends it on this page alone. */
  leave: () => void;
  /** Guides along the stored drive, as after a reload. */
  goOn: () => void;
}

/** Where the driver was when they left this tab says nothing of where they are. */
const forgetPlace = () => Object.assign(kt2(), { newestReading: undefined, gpsPosition: undefined });

/** Only one tab guides: where a drive was begun last, or the one that the driver has turned to since. The others are silent. */
export function guideInOneTab({ leave, goOn }: Guidance): void {
  let speakAgain: (() => void) | undefined;
  const leaveToOther = () => {
    if (theJourney()) leave();
  };
  onDriveTaken(() => {
    leaveToOther();
    if (speakAgain) return;
    silenceSpeech();
    speakAgain = keepQuiet();
  });
  const turnTo = () => {
    const isElsewhere = isDriveElsewhere();
    if (isElsewhere) leaveToOther();
    speakAgain?.();
    speakAgain = undefined;
    if (!isElsewhere || !isRouteStored()) return;
    forgetPlace();
    goOn();
  };
  document.addEventListener('visibilitychange', () => document.hidden || turnTo());
  // Two windows may be in sight at once.
  window.addEventListener('focus', turnTo);
}
