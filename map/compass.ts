import { askAtTap, compassRequest, watchCompass } from '../browser/compass.ts';
import { kt2 } from '../browser/kt2.ts';
import { angleBetween } from '../lib/geo.ts';
import { pageState } from './state.ts';

const MIN_INTERVAL_MS = 250;
const DEAD_ZONE_MOVING = 3;
const DEAD_ZONE_STANDING = 8;
const MOVING_MPH = 3;
const LARGE_SWING = 20;
const SETTLE_MS = 150;

interface CompassReading {
  heading: number;
  at: number;
}

interface AcceptedReading extends CompassReading {
  /** A sudden large swing is only believed once it has settled. */
  settles: boolean;
}

/** Null for a reading that came too soon or is mere jitter. */
export function acceptReading(last: CompassReading | null, heading: number, mph: number, now: number): AcceptedReading | null {
  if (last && now - last.at < MIN_INTERVAL_MS) return null;
  const turned = last ? angleBetween(heading, last.heading) : 0;
  if (last && turned < (mph > MOVING_MPH ? DEAD_ZONE_MOVING : DEAD_ZONE_STANDING)) return null;
  return { heading, at: now, settles: turned > LARGE_SWING };
}

export function installCompass(): void {
  let last: CompassReading | null = null;
  let settling: ReturnType<typeof setTimeout> | undefined;

  watchCompass(({ heading }) => {
    const accepted = acceptReading(last, heading, pageState().speedMph, performance.now());
    if (!accepted) return;
    last = accepted;
    if (accepted.settles) {
      clearTimeout(settling);
      settling = setTimeout(() => last && onCompass(last.heading), SETTLE_MS);
    } else {
      onCompass(accepted.heading);
    }
  });
  const ask = compassRequest();
  if (ask) askAtTap(ask);
}

/** The camera never moves here; a standing driver's next fix turns it to where the phone points. */
function onCompass(heading: number): void {
  const state = pageState();
  const shared = kt2();
  state.heading = shared.phoneBearing = shared.compassHeading = heading;
  if (state.speedMph >= MOVING_MPH) return;
  shared.activeHeading = heading;
  if (state.map && state.followUser && !state.facesWay && angleBetween(heading, state._lastEaseBearing ?? 0) > DEAD_ZONE_STANDING) {
    state._lastEaseBearing = heading;
  }
}
