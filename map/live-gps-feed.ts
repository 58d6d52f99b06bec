/*
 * Watches the position and turns each reading into one flat record with plain numbers or null. The
 * record is stored first, on the bridge, the window and `KT2`, and only then announced to the bus,
 * to the page's events and last to the reroute controller, so a listener that looks at the stored
 * record finds the new one. A failure on the bus or in the reroute controller is logged and
 * doesn't keep the record from the others.
 */
import { kt2 } from '../browser/kt2.ts';
import { watchPosition } from '../browser/position.ts';
import { whenReady } from '../browser/page/ready.ts';
import { hasPosition } from '../lib/geo.ts';
import type { GpsReading, LiveGpsRecord } from '../lib/gps-fix.ts';
import { MPH_PER_MPS_EXACT } from '../lib/units.ts';

const WATCH: PositionOptions = { maximumAge: 1000, timeout: 10_000 };
const START_DELAY_MS = 250;
const BUS_EVENTS = ['gps', 'gps:update', 'location:update'];
const PAGE_EVENTS = ['kt:gps', 'kt:gps:update'];

export interface LiveGpsBridge {
  active: boolean;
  last: LiveGpsRecord | null;
  /** Records published since the page was loaded. */
  count: number;
}

const finiteOrNull = (value: number) => (Number.isFinite(value) ? value : null);

export function toLiveRecord(reading: GpsReading, ts: number): LiveGpsRecord {
  // `Number(null)` is 0 but `Number(undefined)` is NaN, so a null heading becomes north and an
  // absent one stays null.
  const heading = finiteOrNull(Number(reading.heading));
  const speedMps = finiteOrNull(Number(reading.speed)) ?? 0;
  const speedMph = speedMps * MPH_PER_MPS_EXACT;
  return {
    lat: Number(reading.latitude),
    lng: Number(reading.longitude),
    heading,
    bearing: heading,
    speed: speedMph,
    speedMps,
    speedMph,
    accuracy: finiteOrNull(reading.accuracy ?? Number.NaN),
    ts,
    source: 'v109_live_gps_bridge',
  };
}

/**
 * A second watch beside the GPS owner's, which passes every reading on as it is: rerouting and the speed consumers
 * want a steady feed, whatever the owner's accuracy filter drops.
 */
export function installLiveGpsFeed(): void {
  // A second call would otherwise start another watch and reset the count.
  if (window.KTLiveGpsBridgeV109) return;
  const bridge: LiveGpsBridge = { active: false, last: null, count: 0 };
  window.KTLiveGpsBridgeV109 = bridge;

  const start = () => {
    // Once active, `||=` doesn't even call `watchPosition`, so one bridge can't get two watches.
    bridge.active ||= !!watchPosition({
      ...WATCH,
      onReading: (coords) => publish(bridge, toLiveRecord(coords, Date.now())),
      onFailure: (error) => console.warn('[KT V109] GPS bridge watch error', error.message),
    });
  };
  if (document.readyState === 'complete') setTimeout(start, START_DELAY_MS);
  else whenReady(start);
}

function publish(bridge: LiveGpsBridge, record: LiveGpsRecord): void {
  // A record without a position leaves the last good one and the count as they were.
  if (!hasPosition(record)) return;
  bridge.last = record;
  bridge.count += 1;
  const shared = kt2();
  window.KT_LATEST_GPS = window.KT_CURRENT_GPS = record;
  shared.latestGps = shared.currentGps = shared.lastGps = record;
  // The `try` sits inside the loop: an error under `gps` doesn't cost the listeners of
  // `gps:update` their record.
  for (const name of BUS_EVENTS) {
    try {
      shared.emit?.(name, record);
    } catch (error) {
      console.warn('[KT V109] a route bus listener failed', error);
    }
  }
  for (const target of [window, document]) {
    // These don't bubble: the window would hear the document's events again.
    for (const name of PAGE_EVENTS) target.dispatchEvent(new CustomEvent(name, { detail: record }));
  }
  try {
    shared.rerouteController?.onGps(record);
  } catch (error) {
    console.warn('[KT V109] reroute gps feed failed', error instanceof Error ? error.message : error);
  }
}
