import { kt2 } from '../../browser/kt2.ts';
import { readPosition } from '../../browser/position.ts';
import { lastSeen } from '../../browser/records/runtime-state.ts';
import { askJson } from '../../browser/requests.ts';
import { driverPlace } from '../../browser/weak-signal.ts';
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

export interface Alert extends Partial<LatLng> {
  /** The same moment says that it is the same call. */
  ts: number;
  /** The phone doesn't tell where it is, and was there so long ago. */
  placeAgeMs?: number;
}

/** Whether helpers find the driver there. */
export const tellsPlace = ({ lat, placeAgeMs }: Alert): boolean => lat !== undefined && placeAgeMs === undefined;

/** For each attempt: since the one before, or since the driver called, the car may be a mile on. */
export async function alertFromHere(ts: number): Promise<Alert> {
  const latest = Date.now() + NEW_PLACE_WITHIN_MS;
  const asked: { at?: LatLng | null } = {};
  // Pages without a map have nobody who follows the driver.
  if (!kt2().newestReading) void readPosition({ maximumAge: OLD_PLACE_MS, timeout: NEW_PLACE_WITHIN_MS }).then((at) => (asked.at = at));
  while (!asked.at && Date.now() - (kt2().newestReading?.ts ?? 0) > OLD_PLACE_MS && Date.now() < latest) await pause(100);
  const place = driverPlace() ?? asked.at;
  if (place) return { lat: place.lat, lng: place.lng, ts };
  const kept = lastSeen();
  const placeAgeMs = Math.max(0, Date.now() - (kept?.ts ?? 0));
  return kept && placeAgeMs <= KEPT_PLACE_MS ? { lat: kept.lat, lng: kept.lng, ts, placeAgeMs } : { ts };
}

export type Outcome = 'sent' | 'refused' | 'unanswered';

export async function send(alert: Alert, timeoutMs = ANSWER_WITHIN_MS): Promise<Outcome> {
  try {
    const asking = { body: alert, timeoutMs, turn: 'urgent', mustSucceed: true } as const;
    const reply = await askJson<{ ok?: boolean } | null>('/api/korvel-tambo/sos/alert', asking);
    return reply?.ok === true ? 'sent' : 'refused';
  } catch (error) {
    console.warn('[SOS] not sent', error);
    return 'unanswered';
  }
}

interface FirstTry {
  outcome: Outcome;
  isPlaced: boolean;
}

/** Twice, as long as the first has no answer. */
export async function sendAlert(ts: number): Promise<FirstTry> {
  const attempt = async (timeoutMs?: number): Promise<FirstTry> => {
    const alert = await alertFromHere(ts);
    return { outcome: await send(alert, timeoutMs), isPlaced: tellsPlace(alert) };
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
