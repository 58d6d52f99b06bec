/*
 * Watches GPS fixes, asks the server for work zones around the driver and speaks up when one comes
 * near. A fix starts a paced read without waiting for it, then runs the zones already held through
 * nextZoneStage, so a reply serves the fixes that come after it. Stages are kept by hazard id
 * while the page lives, and the step from idle to announced is what calls announce. The isEnabled
 * flag decides whether that ends in speech or in a console line.
 */
import { fetchInTime } from '../browser/fetch-in-time.ts';
import { kt2 } from '../browser/kt2.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { pacedRead } from '../browser/page/paced-read.ts';
import { say } from '../browser/voice/page-voice.ts';
import { spokenName } from '../browser/records/driver-name.ts';
import { hasPosition, type LatLng } from '../lib/geo.ts';
import { type AnyFix, mphOf } from '../lib/gps-fix.ts';

const READ_EVERY_MS = 12_000;
const READ_RADIUS_M = 1200;
const ANNOUNCE_BELOW_M = 400;
/**
 * The gap between 400 and 600 metres absorbs a wavering distance: a zone announced at 380 is still
 * announced at 590 and clears at 610.
 */
const CLEARED_ABOVE_M = 600;
const LEAST_MPH = 2;

export interface WorkZone {
  hazardId?: string;
  distanceMeters?: number;
  lanes?: Array<{ status?: string }>;
  workZoneName?: string;
  directionDeltaDeg?: number;
}

export type ZoneStage = 'idle' | 'announced' | 'cleared';

/** Each zone is announced once, when it is near, and stays quiet after it has been left. */
export function nextZoneStage(stage: ZoneStage, metres: number): ZoneStage {
  // Both comparisons are strict and false for NaN, so a zone that came without a distance keeps
  // the stage it had.
  if (stage === 'idle' && metres < ANNOUNCE_BELOW_M) return 'announced';
  return stage === 'announced' && metres > CLEARED_ABOVE_M ? 'cleared' : stage;
}

export function zoneSentence({ lanes = [] }: WorkZone, name: string): string {
  const closed = lanes.filter((lane) => lane.status === 'closed').length;
  const note = closed > 0 ? ` ${closed === 1 ? 'One' : closed} of ${lanes.length} lanes reported closed.` : '';
  const text = `${name ? `${name}, ` : ''}Work zone ahead.${note} Use caution.`;
  // Matters when a name leads: "sam, Work zone ahead." becomes "Sam, Work zone ahead." Without one
  // the text already starts with a capital.
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** Follows the work zones near the driver. What it would say stays on the console until it is switched on. */
export function installWorkZones(): void {
  markPage('KT_MASSDOT_WARNINGS_LIVE_LOADED');
  const stages = new Map<string, ZoneStage>();
  let isEnabled = false;
  let zones: WorkZone[] = [];

  const read = pacedRead({ everyMs: READ_EVERY_MS }, '[MassDOTLive] fetch failed', async ({ lat, lng, heading }: LatLng & { heading: number }) => {
    const query = `lat=${lat}&lng=${lng}&heading=${Math.round(heading)}&radius=${READ_RADIUS_M}`;
    const response = await fetchInTime(`/api/korvel-tambo/road/massdot-nearby?${query}`, {
      cache: 'no-store',
      timeoutMs: READ_EVERY_MS,
    });
    // An unreadable answer tells of no zones; a failed request leaves those known.
    const reply = (await response.json().catch(() => null)) as { results?: WorkZone[] } | null;
    zones = Array.isArray(reply?.results) ? reply.results : [];
  });

  const announce = (zone: WorkZone) => {
    // onFix has stored the new stage by now, so a zone passed while this is off is not spoken when
    // warnings are switched on later.
    if (!isEnabled) {
      const { workZoneName, distanceMeters, directionDeltaDeg } = zone;
      console.log('[MassDOTLive] (disabled -- would have announced)', workZoneName, `${distanceMeters}m`, `${directionDeltaDeg}deg`);
      return;
    }
    const sentence = zoneSentence(zone, spokenName());
    // An error let out of here would end the loop in onFix and skip the zones after this one.
    try {
      say(sentence, ['ktSpeak', 'voiceSpeak'], { isUrgent: true });
      kt2().hudShowToast?.('🚧 Work zone ahead');
    } catch (error) {
      console.warn('[MassDOTLive] speak failed', error);
    }
    console.log('[MassDOTLive] (ENABLED)', sentence);
  };

  const onFix = (fix: AnyFix) => {
    // An unknown speed counts as 0, and exactly 2 mph is still too slow, so a standing car neither
    // reads nor announces.
    if (!hasPosition(fix) || (mphOf(fix) ?? 0) <= LEAST_MPH) return;
    const shared = kt2();
    // A heading of 0 is a real direction and is kept, because ?? passes over null and undefined
    // alone.
    void read({ lat: fix.lat, lng: fix.lng, heading: shared.activeHeading ?? shared.compassHeading ?? fix.heading ?? 0 });
    for (const zone of zones) {
      if (!zone.hazardId) continue;
      const before = stages.get(zone.hazardId) ?? 'idle';
      const stage = nextZoneStage(before, Number(zone.distanceMeters));
      stages.set(zone.hazardId, stage);
      if (before === 'idle' && stage === 'announced') announce(zone);
    }
  };

  kt2().setMassdotWarningsEnabled = (on) => {
    isEnabled = Boolean(on);
    console.log('[MassDOTLive] warnings enabled set to', isEnabled);
  };
  window.addEventListener('kt:gps', ({ detail }) => onFix(detail));
  console.log('[MassDOTLive] loaded — DISABLED by default, data-only mode (see console for what would announce)');
}
