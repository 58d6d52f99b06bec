import { kt2 } from '../../browser/kt2.ts';
import { readPosition } from '../../browser/position.ts';
import { lastSeen } from '../../browser/records/runtime-state.ts';
import { tellBackend } from '../../browser/driver-requests.ts';
import { driverPlace, guessedPlace } from '../../browser/weak-signal.ts';
import type { LatLng } from '../../lib/geo.ts';
import { pause } from '../../lib/pause.ts';

const ANSWER_WITHIN_MS = 10_000;
/** What was sent into a silence stays without an answer, also when the backend is well again a moment later. */
export const AGAIN_AFTER_MS = 5000;
/** A phone that was away for a while tells soon where it is now. */
const OLD_PLACE_MS = 10_000;
const NEW_PLACE_WITHIN_MS = 3000;
/** Later, a car may be anywhere. */
const KEPT_PLACE_MS = 600_000;
/** In a tunnel the route tells where the driver is, as long as helpers would find them there. */
const FOUND_WITHIN_M = 200;

export interface Alert extends Partial<LatLng> {
  /** The same moment says that it is the same call. */
  ts: number;
  /** The phone doesn't tell where it is, and was there so long ago. */
  placeAgeMs?: number;
}

/** Whether helpers find the driver there. */
export const tellsPlace = ({ lat, placeAgeMs }: Alert): boolean => lat !== undefined && placeAgeMs === undefined;

const isToldLately = () => Date.now() - (kt2().newestReading?.ts ?? 0) <= OLD_PLACE_MS;

/** What the phone tells now; null when it stays silent. */
async function placeNow(): Promise<LatLng | null> {
  const latest = Date.now() + NEW_PLACE_WITHIN_MS;
  const asked: { at?: LatLng | null } = {};
  // Pages without a map have nobody who follows the driver. Elsewhere news come by themselves, unless the phone stands still.
  const isFollowed = kt2().newestReading !== undefined;
  if (!isToldLately()) void readPosition({ maximumAge: OLD_PLACE_MS, timeout: NEW_PLACE_WITHIN_MS }).then((at) => (asked.at = at));
  const isKnown = () => isToldLately() || Boolean(!isFollowed && asked.at);
  while (!isKnown() && Date.now() < latest) await pause(100);
  return isToldLately() ? driverPlace()! : (asked.at ?? null);
}

function placeOnRoute(): LatLng | null {
  const guess = guessedPlace();
  return guess?.isSure && guess.withinM <= FOUND_WITHIN_M ? guess : null;
}

/** Where the driver was last, by this page or those before it. */
function oldPlace(): (LatLng & { ts: number }) | null {
  const { newestReading } = kt2();
  const kept = lastSeen();
  return newestReading && newestReading.ts >= (kept?.ts ?? 0) ? { ...driverPlace()!, ts: newestReading.ts } : kept;
}

/** For each attempt: since the one before, or since the driver called, the car may be a mile on. */
export async function alertFromHere(ts: number): Promise<Alert> {
  const place = (await placeNow()) ?? placeOnRoute();
  if (place) return { lat: place.lat, lng: place.lng, ts };
  const old = oldPlace();
  const placeAgeMs = Math.max(0, Date.now() - (old?.ts ?? 0));
  return old && placeAgeMs <= KEPT_PLACE_MS ? { lat: old.lat, lng: old.lng, ts, placeAgeMs } : { ts };
}

export type Outcome = 'sent' | 'refused' | 'unanswered';

export async function send(alert: Alert, timeoutMs = ANSWER_WITHIN_MS): Promise<Outcome> {
  try {
    const reply = await tellBackend<{ ok?: boolean }>('sos/alert', { body: alert, timeoutMs, turn: 'urgent' });
    return reply?.ok === true ? 'sent' : 'refused';
  } catch (error) {
    console.warn('[SOS] not sent', error);
    return 'unanswered';
  }
}

export interface FirstTry {
  outcome: Outcome;
  isPlaced: boolean;
}

/** Twice, as long as the first has no answer. */
export async function sendAlert(ts: number, isWanted: () => boolean): Promise<FirstTry> {
  const attempt = async (timeoutMs?: number): Promise<FirstTry> => {
    const alert = await alertFromHere(ts);
    return { outcome: isWanted() ? await send(alert, timeoutMs) : 'unanswered', isPlaced: tellsPlace(alert) };
  };
  let again: ReturnType<typeof setTimeout> | undefined;
  const answer = new Promise<FirstTry>((resolve) => {
    void attempt().then(resolve);
    // Only a yes counts here: the first may have been taken after all.
    const sendAgain = () => attempt(ANSWER_WITHIN_MS - AGAIN_AFTER_MS).then((reply) => reply.outcome === 'sent' && resolve(reply));
    again = setTimeout(() => void sendAgain(), AGAIN_AFTER_MS);
  });
  return answer.finally(() => clearTimeout(again));
}
