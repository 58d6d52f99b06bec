import { kt2 } from '../browser/kt2.ts';
import { pacedRead } from '../browser/page/paced-read.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { say } from '../browser/voice/page-voice.ts';
import { askJson } from '../browser/requests.ts';
import { hasPosition, type LatLng } from '../lib/geo.ts';
import { type AnyFix, mphOf } from '../lib/gps-fix.ts';
import { lineOf, type RouteLine } from '../lib/route/route-line.ts';
import { placeOn } from '../lib/route/route-place.ts';
import { cleanControl, controlKey, type TrafficControl } from '../lib/traffic-control.ts';
import { readDriver } from './driver-reading.ts';
import { railwayToAnnounce, sentenceOnRoute } from './railway-warnings.ts';

const READ_RADIUS_M = 1200;
const READ_EVERY_MS = 10_000;
const CROSSING_CORRIDOR_M = 35;
const DRIVER_CORRIDOR_M = 120;
const ANNOUNCE_WITHIN_M = 200;
const PASSED_M = -50;
const LEAST_MPH = 2;

export type CrossingStage = 'idle' | 'announced' | 'cleared';

/** Metres along the route from the driver to a crossing, or null when either is off the route. */
export function metresAhead(line: RouteLine, driver: LatLng & { heading?: number | null }, crossing: TrafficControl): number | null {
  // Phones without a course report north.
  const here = placeOn(line, driver, driver.heading || null, null);
  if (!here || here.offLine > DRIVER_CORRIDOR_M) return null;
  // A route there and back passes it twice.
  const there = placeOn(line, crossing, null, { from: here.along + PASSED_M * 2, to: here.along + READ_RADIUS_M, along: here.along })!;
  return there.offLine > CROSSING_CORRIDOR_M ? null : there.along - here.along;
}

/** A crossing is announced once, and never again on this visit once it has been passed. */
export function nextStage(stage: CrossingStage, aheadM: number | null): CrossingStage {
  if (aheadM === null) return stage;
  if (aheadM < PASSED_M) return stage === 'announced' ? 'cleared' : stage;
  return stage === 'idle' && aheadM >= 0 && aheadM <= ANNOUNCE_WITHIN_M ? 'announced' : stage;
}

/** Speaks of each rail crossing on the route ahead. */
export function installRailCrossings(): void {
  markPage('KT_RAILROAD_LIVE_LOADED', 'KT_RAILROAD_ROUTE_LOCK_V2');
  const stages = new Map<string, CrossingStage>();
  let crossings: TrafficControl[] = [];

  const read = pacedRead({ everyMs: READ_EVERY_MS }, '[RailroadLive] fetch failed', async ({ lat, lng }) => {
    const query = `lat=${lat}&lng=${lng}&radius=${READ_RADIUS_M}`;
    const reply = await askJson<{ controls?: TrafficControl[] }>(`/api/korvel-tambo/road/traffic-controls?${query}`, {
      cache: 'no-store',
      timeoutMs: READ_EVERY_MS,
    });
    // An error tells nothing of the crossings, so those known stay.
    if (!Array.isArray(reply?.controls)) return;
    crossings = reply.controls.map(cleanControl).filter((control) => control?.type === 'level_crossing') as TrafficControl[];
  });

  const onFix = (fix: AnyFix) => {
    const route = kt2().routeGet?.();
    if (!hasPosition(fix) || !route?.active || route.geometry.length < 2) return;
    void read(fix);
    if ((mphOf(fix) ?? 0) < LEAST_MPH) return;
    // A new way to the destination brings its own line.
    const line = lineOf(route.geometry);
    for (const crossing of crossings) {
      const key = controlKey(crossing);
      const before = stages.get(key) ?? 'idle';
      const aheadM = metresAhead(line, fix, crossing);
      const stage = nextStage(before, aheadM);
      // Kept before any speech, so that nothing can warn twice.
      stages.set(key, stage);
      if (before !== 'idle' || stage !== 'announced') continue;
      if (railwayToAnnounce([crossing], crossings, { ...fix, heading: readDriver()?.heading })) warn(key, aheadM!);
    }
  };

  const warn = (crossing: string, aheadM: number) => {
    try {
      const sentence = sentenceOnRoute();
      say(sentence, ['ktSpeakOnce', 'ktSpeak', 'voiceSpeak'], { isUrgent: true });
      kt2().hudShowToast?.('🚂 Railroad crossing ahead');
      console.log('[RailroadLive V2]', sentence, { crossing, routeDistanceAheadM: Math.round(aheadM) });
    } catch (error) {
      console.warn('[RailroadLive V2] speak failed', error);
    }
  };

  window.addEventListener('kt:gps', ({ detail }) => onFix(detail));
  console.log('[RailroadLive] loaded — Phase 1: railroad crossing voice only, no markers, no other control types');
}
