import { byId, writeText } from '../browser/dom.ts';
import { isKnownPlace, placeOnOwnRoad } from '../browser/driver-for-warnings.ts';
import { driverHeading } from '../browser/driver-heading.ts';
import { askAsDriver } from '../browser/driver-requests.ts';
import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { markPage } from '../browser/page/page-marks.ts';
import { pacedRead } from '../browser/page/paced-read.ts';
import { deviceStore } from '../browser/storage.ts';
import { angleBetween, distanceBetween, type LatLng } from '../lib/geo.ts';
import { type AnyFix, mphOf } from '../lib/gps-fix.ts';
import { isExactSource, type RoadIntelligence, type SpeedLimitReply, type SpeedLimitRoad, validMph } from '../lib/speed-limit.ts';

const LOOK_UP_LIMIT_MS = 10_000;
const PACE = { everyMs: 3000, orAfterM: 18 };
const TRUSTED_MS = 120_000;
const NAMED_FOR_M = 150;
const TURNED_DEG = 45;
/** Beside a bridge or a ramp the service may take the driver to be on a road without a limit, for an answer or a few. */
const DOUBTED_MS = 3000;
const RENDER_EVERY_MS = 1000;
const OVER_BY_MPH = 5;
const LEGACY_KEYS = ['kt_last_good_speed_limit_v3', 'kt_last_exact_speed_limit_v5'];

/** The limit that the sign shows while it is fresh. */
interface PostedLimit {
  mph: number;
  source: string;
  at: number;
  /** Where the driver was going; 0 when the phone didn't tell. */
  course: number;
  /** Since when answers have told of no limit. */
  doubtedSince?: number;
}

let posted: PostedLimit | null = null;
let namedAt: LatLng | null = null;

/** The number and its source are chosen apart: top-level values win over the road's. */
export function readReply(reply: SpeedLimitReply, fix: AnyFix | null): Omit<RoadIntelligence, 'update'> {
  const given = reply.road;
  const road: SpeedLimitRoad = typeof given === 'string' ? { name: given } : typeof given === 'object' && given ? given : {};
  const mph = validMph(reply.speed_limit) ?? validMph(road.speedLimitMph);
  const source = reply.source || road.speedLimitSource || '';
  const isExact = isExactSource(source);
  return {
    rawGps: fix,
    snappedPoint: reply.snap ?? null,
    roadName: road.name ?? '',
    roadRef: road.ref ?? '',
    highwayType: road.highway ?? '',
    speedLimitMph: mph !== null && isExact ? Math.round(mph) : null,
    speedLimitSource: isExact ? source : '',
    speedEstimateMph: validMph(road.speedEstimateMph),
    speedEstimateSource: road.speedEstimateSource ?? '',
    exactSpeedAvailable: mph !== null && isExact,
    confidence: Number(road.confidence) || 0,
    source: reply.source ?? '',
  };
}

function update(fix: AnyFix | null): void {
  const lat = Number(fix?.lat ?? Number.NaN);
  const lng = Number(fix?.lng ?? Number.NaN);
  if (!fix || !Number.isFinite(lat) || !Number.isFinite(lng)) return;
  const heading = courseIn(fix);
  forgetOtherRoad({ lat, lng, heading });
  void lookUp({ lat, lng, fix, heading });
}

const MOVING_MPH = 3;
/** While readings wander around who stands at a light, they seem to go anywhere. */
const courseIn = (fix: AnyFix) => ((mphOf(fix) ?? Infinity) > MOVING_MPH ? fix.heading : driverHeading()) || 0;

/** Without answers the driver is soon on another road, and after a turn surely so. */
function forgetOtherRoad({ lat, lng, heading }: LatLng & { heading: number }): void {
  if (!namedAt || distanceBetween(namedAt.lat, namedAt.lng, lat, lng) <= NAMED_FOR_M) return;
  delete kt2().currentRoadName;
  if (posted && hasTurned(posted, heading)) posted = null;
}

const lookUp = pacedRead(PACE, '[KT Single Speed Owner]', async ({ lat, lng, fix, heading }: LatLng & { fix: AnyFix; heading: number }) => {
  const onRoad = placeOnOwnRoad({ ...fix, lat, lng, heading });
  const query = new URLSearchParams({
    lat: String(onRoad?.lat ?? lat),
    lng: String(onRoad?.lng ?? lng),
    speed: String(mphOf(fix) ?? kt2().currentSpeedMph ?? 0),
    heading: String(onRoad?.heading || heading || kt2().activeHeading || 0),
    accuracy: String(fix.accuracy || 0),
  });
  // Named, since these requests are what a drive is measured by.
  const reply = await askAsDriver<SpeedLimitReply>(`road/speed-limit?${query}`, {
    cache: 'no-store',
    timeoutMs: LOOK_UP_LIMIT_MS,
  });
  if (reply?.ok !== true) return;
  const road = readReply(reply, fix);
  if (road.roadName) namedAt = { lat, lng };
  publish(road, heading);
});

function publish(road: Omit<RoadIntelligence, 'update'>, course: number): void {
  const intelligence: RoadIntelligence = { ...road, update };
  window.KTRoadIntelligence = intelligence;
  const shared = kt2();
  if (road.roadName) shared.currentRoadName = road.roadName;
  if (road.highwayType) shared.currentRoadHighway = road.highwayType;
  shared.currentRoadSpeedEstimate = road.speedEstimateMph;
  posted = limitAfter(posted, road, course, Date.now());
  for (const key of LEGACY_KEYS) deviceStore.remove(key);
  render();
  announce('kt:road-intelligence', intelligence);
}

/** An answer without a limit takes the number off the sign when the next ones agree, or when the driver has turned. */
export function limitAfter(
  before: PostedLimit | null,
  { speedLimitMph: mph, speedLimitSource: source }: Omit<RoadIntelligence, 'update'>,
  course: number,
  now: number,
): PostedLimit | null {
  if (mph !== null) return { mph, source, at: now, course };
  if (!before || hasTurned(before, course)) return null;
  const { doubtedSince = now } = before;
  return now - doubtedSince < DOUBTED_MS ? { ...before, doubtedSince } : null;
}

const hasTurned = ({ course }: PostedLimit, heading: number) => Boolean(course && heading) && angleBetween(course, heading) > TURNED_DEG;

function render(): void {
  const number = byId('ktLimitVal');
  if (!number) return;
  const shown = posted && Date.now() - posted.at < TRUSTED_MS ? posted : null;
  const shared = kt2();
  writeText(number, shown ? String(shown.mph) : '--');
  shared.currentRoadSpeedLimit = shown?.mph ?? null;
  shared.currentRoadSpeedLimitExact = shown !== null;
  shared.currentRoadSpeedLimitSource = shown?.source ?? '';
  shared._speedLimitAt = shown?.at ?? 0;
  const sign = byId('ktLimitSign');
  sign?.classList.remove('estimate');
  sign?.classList.toggle('unknown', shown === null);
  sign?.classList.toggle('over', shown !== null && (shared.currentSpeedMph ?? 0) > shown.mph + OVER_BY_MPH);
}

/** The only writer of the speed-limit sign, and of what is known of the road under the driver. */
export function installSpeedLimitSign(): void {
  markPage('KT_SINGLE_SPEED_OWNER_V1', 'KT_SPEED_OWNER_TOMTOM_SOURCE_ALLOWED_V3');
  window.KTRoadIntelligence = { ...readReply({}, null), update };
  window.addEventListener('kt:gps', ({ detail }) => {
    update(detail);
    render();
  });
  // With a weak signal nobody else tells which road the driver has come to.
  window.addEventListener('kt:guessed-place', ({ detail: place }) => {
    const at = { lat: place.lat, lng: place.lng, heading: place.heading, speed: place.mph };
    if (isKnownPlace(place)) update(at);
    else forgetOtherRoad(at);
  });
  setInterval(render, RENDER_EVERY_MS);
  render();
}
