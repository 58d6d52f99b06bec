import { kt2 } from '../../browser/kt2.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { GpsFix } from '../../lib/gps-fix.ts';

/** Where the driver is drawn now: the last fix, moved on. */
export interface ShownPlace extends GpsFix {
  readonly smooth: true;
}

export function publishShownPlace({ lat, lng }: LatLng): ShownPlace {
  const { speed = 0, heading = Number.NaN, accuracy = 999 } = kt2().gpsPosition ?? {};
  const place: ShownPlace = { lat, lng, speed, heading, accuracy, ts: Date.now(), smooth: true };
  kt2().displayPosition = place;
  return place;
}
