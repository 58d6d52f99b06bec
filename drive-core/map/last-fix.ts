import { whereLeft } from '../../browser/position.ts';
import { deviceStore } from '../../browser/storage.ts';
import { hasPosition } from '../../lib/geo.ts';
import type { LastDriven } from '../../lib/route/parking.ts';

const KT_LAST_GPS_KEY = 'kt_last_known_gps_v1';
const KEPT_MS = 12 * 3_600_000;

export interface LastFix {
  lat: number;
  lng: number;
  heading: number;
  /** Miles per hour. */
  speed: number;
  accuracy: number;
  ts: number;
}

const stored = () => deviceStore.readJson<Partial<LastFix>>(KT_LAST_GPS_KEY);
/** As it was when the page was opened. */
let before: ReturnType<typeof stored> | undefined;

/** Where and when a page with a map saw the driver last before this one was opened. */
export function whereSeenLast(): LastDriven | null {
  const own = before === undefined ? stored() : before;
  const elsewhere = whereLeft();
  return own?.ts && hasPosition(own) && own.ts > (elsewhere?.at ?? 0) ? { lat: own.lat, lng: own.lng, at: own.ts } : elsewhere;
}

/** Where the driver was last, for the next start of this page. */
export function ktSaveLastGps(fix: Partial<LastFix>): void {
  if (!hasPosition(fix)) return;
  if (before === undefined) before = stored();
  const { lat, lng, heading, speed, accuracy } = fix;
  deviceStore.writeJson(KT_LAST_GPS_KEY, {
    lat,
    lng,
    heading: Number(heading) || 0,
    speed: Number(speed) || 0,
    accuracy: Number(accuracy) || 999,
    ts: Date.now(),
  });
}

export function ktLoadLastGps(): LastFix | null {
  const fix = stored();
  const isFresh = Date.now() - (fix?.ts ?? 0) <= KEPT_MS;
  return hasPosition(fix) && isFresh ? (fix as LastFix) : null;
}
