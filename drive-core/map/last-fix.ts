import { deviceStore } from '../../browser/storage.ts';
import { hasPosition } from '../../lib/geo.ts';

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

/** Where the driver was last, for the next start of this page. */
export function ktSaveLastGps(fix: Partial<LastFix>): void {
  if (!hasPosition(fix)) return;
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
  const fix = deviceStore.readJson<Partial<LastFix>>(KT_LAST_GPS_KEY);
  const isFresh = Date.now() - (fix?.ts ?? 0) <= KEPT_MS;
  return hasPosition(fix) && isFresh ? (fix as LastFix) : null;
}
