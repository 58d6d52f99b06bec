import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { nextTask } from '../browser/page/next-task.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { say } from '../browser/voice/page-voice.ts';
import { whenReady } from '../browser/page/ready.ts';
import { askJson } from '../browser/requests.ts';
import { hasPosition, type LngLat } from '../lib/geo.ts';
import { type AnyFix, mphOf } from '../lib/gps-fix.ts';
import { lineOf, type RouteLine } from '../lib/route/route-line.ts';
import { lengthOf, pointAlong } from '../lib/route/route-progress.ts';
import { ASKED_AHEAD, findLimit, type SpeedLimitReply } from '../lib/speed-limit.ts';
import {
  distancePhrase,
  findBeginning,
  isChange,
  isHighSpeed,
  isTooLate,
  isTurnNear,
  type KnownLimit,
  limitOfStretch,
  pairGuard,
  samplesFor,
} from './speed-change.ts';

export interface SpeedLimitChange {
  currentLimitMph: number;
  upcomingLimitMph: number;
  deltaMph: number;
  /** Of the place ahead where the new limit was found; it may begin before. */
  distanceM: number;
  speedMph: number;
  highSpeedContext: boolean;
  source: 'gps-subscriber' | 'kt:gps' | 'fallback';
}

const TICK_EVERY_MS = 6500;
const FALLBACK_EVERY_MS = 24_000;
const LOOK_UP_LIMIT_MS = 4200;
const TRUSTED_MS = 120_000;
const SAID_LATER_WITHIN_M = 300;

let lastTickAt = 0;
const pairs = pairGuard();
const known = new Map<string, { mph: number; at: number }>();
let onRoute: { line?: RouteLine; limits: KnownLimit[] } = { limits: [] };

/** A lower limit that drivers weren't told of while a turn was near: they may still be driving too fast for it. */
let unsaid: { geometry: LngLat[]; from: number; to: number; lastAt: number } | null = null;

/** Where on their route a driver heard of a limit last: whoever still stands there knows of it, all night. */
let toldAt: { line: RouteLine; driven: number } | null = null;
const JITTER_M = 30;

async function tick(source: SpeedLimitChange['source'], given?: AnyFix): Promise<void> {
  const now = Date.now();
  if (Math.abs(now - lastTickAt) < TICK_EVERY_MS) return;
  lastTickAt = now;
  const shared = kt2();
  const route = shared.routeGet?.();
  const fix = given ?? shared.gpsPosition;
  if (!route?.active || !hasPosition(fix)) return;
  await nextTask();
  const line = lineOf(route.geometry);
  const driven = lengthOf(line) - route.remainingDistance;

  const speedMph = Math.max(0, shared.currentSpeedMph ?? mphOf(fix) ?? 0);
  const heading = fix.heading ?? shared.activeHeading ?? shared.compassHeading ?? 0;
  const accuracy = fix.accuracy ?? 0;
  const shown = currentLimit() ?? (await limitAt(fix.lat, fix.lng, speedMph, heading, accuracy));
  if (!shown) return;
  const limitAlong = async (metres: number) => {
    const limits = limitsOn(line);
    const ofStretch = limitOfStretch(limits, metres);
    if (ofStretch) return ofStretch;
    const point = pointAlong(line, metres);
    const mph = await limitAt(point.lat, point.lng, speedMph, point.heading, accuracy);
    if (mph) limits.push({ metres, mph, at: Date.now() });
    return mph;
  };

  if (unsaid && (unsaid.geometry !== route.geometry || driven > unsaid.lastAt)) unsaid = null;
  // Only what the sign shows by then: an estimate isn't worth a line of its own.
  if (unsaid && !isTurnNear(route.distanceToManeuverM, speedMph) && shared.currentRoadSpeedLimit === unsaid.to) {
    const { from, to } = unsaid;
    unsaid = null;
    if (pairs.take(from, to, Date.now())) say(`Speed limit decreases to ${to} miles per hour.`, ['ktSpeakOnce', 'voiceSpeak']);
    return;
  }

  if (toldAt?.line === line && Math.abs(driven - toldAt.driven) < JITTER_M) return;
  const highSpeedContext = isHighSpeed(speedMph, route.currentStep);
  for (const distanceM of samplesFor(speedMph, highSpeedContext)) {
    const target = driven + distanceM;
    if (target > lengthOf(line)) continue;
    const upcoming = await limitAlong(target);
    if (!upcoming || !isChange(shown, upcoming)) continue;
    // After a turn the sign still shows the road before it for a moment.
    const current = (await limitAlong(driven)) ?? shown;
    if (!isChange(current, upcoming)) continue;
    // The driver goes on meanwhile, perhaps on another route, and the turn may come near.
    const metresTo = (place: number) => {
      const now = shared.routeGet?.();
      const isFree = now?.geometry === route.geometry && !isTurnNear(now.distanceToManeuverM, speedMph);
      return isFree ? place - lengthOf(line) + now.remainingDistance : 0;
    };
    // What begins with a turn is said once that is done.
    const keepForLater = () =>
      void (
        upcoming < current &&
        (unsaid = { geometry: route.geometry, from: current, to: upcoming, lastAt: target + SAID_LATER_WITHIN_M })
      );
    if (!metresTo(target)) return keepForLater();
    if (!pairs.isDue(current, upcoming, Date.now())) return;
    const beginsAt = await findBeginning(driven, target, async (metres) => (await limitAlong(metres)) === upcoming);
    const metresLeft = () => metresTo(beginsAt);
    if (isTooLate(metresLeft(), speedMph)) return keepForLater();
    if (!pairs.take(current, upcoming, Date.now())) return;
    toldAt = { line, driven };
    const deltaMph = upcoming - current;
    warn({ currentLimitMph: current, upcomingLimitMph: upcoming, deltaMph, distanceM, speedMph, highSpeedContext, source }, metresLeft);
    return;
  }
}

function warn(change: SpeedLimitChange, metresLeft: () => number): void {
  const trend = change.deltaMph < 0 ? 'decreases' : 'increases';
  const where = () => distancePhrase(metresLeft());
  const line = () => `${where()}, speed limit ${trend} to ${change.upcomingLimitMph} miles per hour.`;
  // The line may have to wait for others, and the new limit has come nearer by then.
  say(line(), ['ktSpeakOnce', 'voiceSpeak'], { anew: () => (isTooLate(metresLeft(), change.speedMph) ? '' : line()) });
  kt2().hudShowToast?.(`Speed limit ${trend} to ${change.upcomingLimitMph} mph ${where()}`);
  announce('kt:speed-limit-change-ahead', change);
}

/** What the sign shows, else the last posted limit that its owner published. */
const currentLimit = () => kt2().currentRoadSpeedLimit ?? window.KTRoadIntelligence?.speedLimitMph ?? null;

/** What was found along the route lately. */
function limitsOn(line: RouteLine): KnownLimit[] {
  const limits = onRoute.line === line ? onRoute.limits.filter(({ at }) => Date.now() - at < TRUSTED_MS) : [];
  onRoute = { line, limits };
  return limits;
}

/** Any limit counts here, an estimate's too, but not the speed at which traffic happens to flow. */
async function limitAt(lat: number, lng: number, mph: number, heading: number, accuracy: number): Promise<number | null> {
  const key = `${lat.toFixed(4)},${lng.toFixed(4)}`;
  const now = Date.now();
  for (const [point, { at }] of known) if (now - at >= TRUSTED_MS) known.delete(point);
  const cached = known.get(key);
  if (cached) return cached.mph;

  const speed = String(Math.round(mph));
  const query = new URLSearchParams({
    lat: lat.toFixed(6),
    lng: lng.toFixed(6),
    speed,
    speedMph: speed,
    heading: String(Number.isFinite(heading) ? heading : 0),
    accuracy: String(Number.isFinite(accuracy) ? accuracy : 0),
    reason: ASKED_AHEAD,
  });
  try {
    const reply = await askJson<SpeedLimitReply>(`/api/korvel-tambo/road/speed-limit?${query}`, {
      timeoutMs: LOOK_UP_LIMIT_MS,
      mustSucceed: true,
    });
    const isFlow = /traffic_flow/i.test(reply.source || reply.speedLimitSource || '');
    const limit = isFlow || reply.isPostedSpeedLimit === false ? null : findLimit(reply);
    if (limit) known.set(key, { mph: limit, at: Date.now() });
    return limit;
  } catch {
    return null;
  }
}

/** Warns before the posted limit changes along the route being driven. */
export function installSpeedChangeWarning(): void {
  markPage(
    'KT_SPEED_CHANGE_WARNING_V27',
    'KT_SPEED_CHANGE_WARNING_COOLDOWN_V27_1',
    'KT_SPEED_CHANGE_WARNING_ACTIVE_V28',
    'KT_SPEED_TRANSITION_ROUTE_AUTHORITY_V29',
  );
  whenReady(() => {
    (kt2()._gpsSubscribers ??= []).push((fix) => void tick('gps-subscriber', fix));
    window.addEventListener('kt:gps', ({ detail }) => void tick('kt:gps', detail));
    setInterval(() => void tick('fallback'), FALLBACK_EVERY_MS);
    console.log('[KT Speed Change Warning V27] loaded');
  });
}
