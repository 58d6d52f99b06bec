import { fetchInTime } from '../../browser/fetch-in-time.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { distanceBetween, hasPosition, type LatLng } from '../../lib/geo.ts';
import type { GpsFix, PhoneReading } from '../../lib/gps-fix.ts';
import { DRIVE_END } from '../../lib/open-drive.ts';
import type { LoopRoute } from './loops.ts';

/**
 * A loop ends where it began, so being at its end says nothing until the driver has been away and most of it lies
 * behind.
 */
type LoopState = 'pending_start' | 'started' | 'return_leg' | 'completed';

const DEPART_THRESHOLD_M = 200;
const RETURN_FROM = 0.6;
const COMPLETE_THRESHOLD = 0.75;

interface Loop {
  state: LoopState;
  start: LatLng;
  /** The farthest that the driver has been from the start, in metres. */
  departed: number;
}

type Seen = GpsFix | PhoneReading;

/** As long as it takes to read, while the voice says the same. */
const SUMMARY_MS = 5000;

let loop: Loop | null = null;
let summary: { text: string; until: number } | null = null;
/** Where the last one began, also after its end. */
let home: LatLng | null = null;

const progress = (): number => {
  const { distance = 0, remainingDistance = 0 } = kt2().routeGet?.() ?? {};
  return distance > 0 ? 1 - remainingDistance / distance : 0;
};

function watchLoopProgress(fix: Seen): void {
  if (!loop || loop.state === 'completed' || !hasPosition(fix)) return;
  loop.departed = Math.max(loop.departed, distanceBetween(fix.lat, fix.lng, loop.start.lat, loop.start.lng));
  if (loop.state === 'pending_start' && loop.departed >= DEPART_THRESHOLD_M) {
    loop.state = 'started';
    console.log(`[OD] Loop state: started (departed ${Math.round(loop.departed)}m)`);
    kt2().hudShowToast?.('Open Drive started');
  }
  if (loop.state === 'started' && progress() > RETURN_FROM) {
    loop.state = 'return_leg';
    console.log('[OD] Loop state: return_leg');
  }
}

function odIsArrivalAllowed(_lat: number, _lng: number, share = 0): boolean {
  if (!loop || loop.state === 'completed') return true;
  const reason =
    loop.departed < DEPART_THRESHOLD_M
      ? `not departed enough (${Math.round(loop.departed)}m)`
      : loop.state !== 'return_leg'
        ? `state=${loop.state}`
        : share < COMPLETE_THRESHOLD && `progress=${Math.round(share * 100)}%`;
  if (reason) {
    console.log(`[OD] Arrival blocked: ${reason}`);
    return false;
  }
  loop.state = 'completed';
  console.log('[OD] Arrival allowed. Loop completed.');
  return true;
}

function begin(start: LatLng, state: LoopState): void {
  home = start;
  // Who was on the way when the phone ended the page may be anywhere on it by now, also nearly home.
  loop = { state, start, departed: state === 'started' ? DEPART_THRESHOLD_M : 0 };
  provide({ odIsArrivalAllowed, _odArrivalGuardInstalled: true });
}

async function odSelect(chosen: LoopRoute | undefined): Promise<void> {
  if (!chosen) return;
  const shared = kt2();
  const { category, route, distanceMi, durationMins, startLat: lat, startLng: lng } = chosen;
  const sessionId = `od_${Date.now()}`;
  const destination = { name: `${category.name} Loop`, lat, lng, address: DRIVE_END.loop };
  begin({ lat, lng }, 'pending_start');
  summary = { text: `${category.name} · ${distanceMi} mi · ${durationMins} min`, until: Date.now() + SUMMARY_MS };
  try {
    shared.routeSetDestination?.(destination);
    if (!shared.routeSetRoute?.({ routes: [route] })) throw new Error('routeSetRoute failed');
    shared.routeStart?.(sessionId);
    fetchInTime('/api/korvel-tambo/opendrive/session', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ destination, sessionId }),
    }).catch(() => {});
    shared.screenShow?.('map');
    shared.navCam?.setRouteMode?.();
    shared.voiceStart?.(`Starting your ${category.name}. ${distanceMi} miles, about ${durationMins} minutes. Enjoy the drive.`);
  } catch (error) {
    console.warn('[OD] Start failed:', error);
    shared.hudShowToast?.('Could not start route. Try again.');
  }
}

async function odReturnToStart(): Promise<void> {
  const shared = kt2();
  if (!home || !shared.gpsPosition?.lat || !shared.searchExecuteAutoNav) return;
  const { lat, lng } = home;
  const start = { name: 'Back to start', lat, lng, address: DRIVE_END.wayBack };
  // Straight back, from however near.
  const given = loop;
  if (given) loop = { ...given, state: 'return_leg', departed: Math.max(given.departed, DEPART_THRESHOLD_M) };
  try {
    await shared.searchExecuteAutoNav(start, 'Routing you back to where you started.');
  } catch (error) {
    if (loop) loop = given;
    throw error;
  }
}

/** Drives loops, and tells when one is over. */
export function installLoopDrive(): void {
  const shared = kt2();
  provide({
    odSelect,
    odReturnToStart,
    odSummary: () => (loop && summary && Date.now() < summary.until ? summary.text : undefined),
    odIsRunning: () => loop !== null && loop.state !== 'completed',
    odGoOn: (start: LatLng) => begin(start, 'started'),
  });
  window.addEventListener('kt:gps', ({ detail }) => watchLoopProgress(detail as GpsFix));
  // With a weak signal all the way the loop would never end.
  window.addEventListener('kt:gps:weak', ({ detail }) => watchLoopProgress(detail));
  // Whoever drives off to another place has given the loop up.
  shared.on?.('route:started', () => {
    const to = shared.routeGetDestination?.();
    if (loop && (to?.lat !== loop.start.lat || to.lng !== loop.start.lng)) loop = null;
  });
  shared.on?.('route:stopped', () => {
    if (loop && loop.state !== 'completed') console.log('[OD] Route stopped mid-loop — state was:', loop.state);
    loop = null;
    shared._odArrivalGuardInstalled = false;
  });
}
