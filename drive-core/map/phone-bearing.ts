import { watchCompass } from '../../browser/compass.ts';
import { kt2 } from '../../browser/kt2.ts';

/** Share of a confirmed change that is taken over at a time. */
const _KT_BEARING_ALPHA = 0.12;
const _KT_BEARING_MIN_DELTA = 8;
const _KT_BEARING_THROTTLE = 150;
/** How many readings must agree before they count, and to within how many degrees. */
const _KT_CONF_WINDOW = 3;
const _KT_CONF_AGREEMENT = 12;

export interface PhoneBearing {
  bearing: number | null;
  changedAt: number;
  /** Signed changes of the latest readings that may become a turn. */
  changes: number[];
}

export const unknownBearing: PhoneBearing = { bearing: null, changedAt: 0, changes: [] };

function ktNormalizeBearing(value: unknown): number | null {
  const degrees = Number(value);
  return value === null || !Number.isFinite(degrees) ? null : ((degrees % 360) + 360) % 360;
}

/** What a compass reading makes of the phone's bearing. Single readings jump; only several that agree turn it. */
export function turnPhone(before: PhoneBearing, reading: unknown, now: number): PhoneBearing {
  const heading = ktNormalizeBearing(reading);
  if (heading === null || now - before.changedAt < _KT_BEARING_THROTTLE) return before;
  if (before.bearing === null) return { bearing: heading, changedAt: now, changes: [] };

  const change = ((heading - before.bearing + 540) % 360) - 180;
  if (Math.abs(change) < _KT_BEARING_MIN_DELTA) return { ...before, changes: [] };
  const changes = [...before.changes, change].slice(-_KT_CONF_WINDOW);
  if (changes.length < _KT_CONF_WINDOW) return { ...before, changes };
  if (changes.some((one) => one > 0 !== change > 0)) return { ...before, changes: [] };
  const sizes = changes.map(Math.abs);
  if (Math.max(...sizes) - Math.min(...sizes) > _KT_CONF_AGREEMENT) return { ...before, changes };
  return { bearing: (before.bearing + _KT_BEARING_ALPHA * change + 360) % 360, changedAt: now, changes: [] };
}

export function installPhoneBearing(): void {
  const shared = kt2();
  let phone = unknownBearing;
  shared.phoneBearing = null;

  watchCompass(({ heading }) => {
    const before = phone;
    phone = turnPhone(before, heading, Date.now());
    if (phone.bearing === null || phone.bearing === before.bearing) return;
    shared.phoneBearing = shared.compassHeading = phone.bearing;
    if (before.bearing !== null) shared.activeHeading = phone.bearing;
  });
}
