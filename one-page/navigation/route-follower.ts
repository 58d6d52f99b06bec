import { beginJourney, followerOf, keepJourney, theJourney } from '../../browser/journey.ts';
import { kt2, provide } from '../../browser/kt2.ts';
import { say } from '../../browser/voice/page-voice.ts';
import { forgetPick } from '../../browser/records/destination-pick.ts';
import { forgetRoute } from '../../browser/records/route-store.ts';
import { isSpeaking } from '../../browser/voice/speech.ts';
import type { LatLng } from '../../lib/geo.ts';
import type { GpsFix, PhoneReading } from '../../lib/gps-fix.ts';
import { placeReached } from '../../lib/open-drive.ts';
import type { NavRecord } from '../../lib/route/followed-route.ts';
import { placesOf } from '../../lib/route/joined-route.ts';
import { goOn, setOut } from '../../lib/route/journey.ts';
import { startWords } from '../../lib/guidance/start-wording.ts';
import { emptyNav, navStateOf, secondsLeft, wayOf } from '../../lib/route/nav-record.ts';
import type { LastDriven } from '../../lib/route/parking.ts';
import { lengthOf } from '../../lib/route/route-progress.ts';
import { moveToStep } from './route-state.ts';

/*
 * Differs from the main map page: the route comes from the page's route record and its bus, what is followed goes back
 * there, and a loop has a say in whether the driver has arrived.
 */

const SPEAKERS = ['ktSpeakOnce', 'voiceSpeak'] as const;
const STOP_AFTER_ARRIVAL_MS = 2500;
/** A place with a long name takes longer to be told, but not for ever. */
const LONGEST_ARRIVAL_MS = 10_000;
const LOOK_AGAIN_MS = 250;
/** The drive begins before it can end, also for a driver who is nearly there. */
const NO_ARRIVAL_MS = 4000;
/** Whoever starts a drive greets the driver; after so long the follower does. */
const GREET_MS = 800;

const nav = emptyNav();
/** The route as guidance reads it. */
export const followedRoute = (): NavRecord => nav;

let isGreeted = false;
let isVoiceOn = () => true;
/** Where somebody was last under way on the drive that begins now; null on a new one. */
let lastDriven: LastDriven | null = null;
/** On a drive that was under way when the phone ended the page. */
export const goOnFrom = (last: LastDriven | null) => void (lastDriven = last);
let stopping: ReturnType<typeof setTimeout> | undefined;

function takeRoute(): void {
  const { active, isResumed, routeSteps, routeGeometry, destination, duration, rawDirections } = kt2().routeGet!();
  const begin = { active, lastSpokenStep: -1, geometry: routeGeometry?.coordinates ?? [], steps: routeSteps, routeSeconds: duration };
  Object.assign(nav, begin, { destination, _routeStartedAt: Date.now() });
  const route = rawDirections?.routes[0];
  keepJourney(beginJourney(wayOf(nav), { via: route && placesOf(route), lastDriven, comesBack: isResumed }));
  Object.assign(nav, theJourney()!.where);
  // Until the next fix a driver who is moving would be told to set out.
  const { newestReading, gpsPosition } = kt2();
  const last = newestReading ?? gpsPosition;
  if (last) followReading(last);
}

const tellGuidance = (fix: Pick<GpsFix, 'lat' | 'lng' | 'speed'>) =>
  window.KTGuidanceEngine?.tick(fix, navStateOf(nav, kt2().rerouteState?.isWithoutRoute));

/** The drive has to begin first, and on a loop most of it must lie behind the driver. */
const mayArrive = ({ lat, lng }: LatLng, share: number): boolean =>
  Date.now() - nav._routeStartedAt! >= NO_ARRIVAL_MS && (kt2().odIsArrivalAllowed?.(lat, lng, share) ?? true);

function followReading(reading: PhoneReading | null): void {
  const shared = kt2();
  const before = theJourney()!;
  const journey = goOn(before, reading, Date.now(), { mayArrive });
  keepJourney(journey);
  if (journey.end === 'parked') {
    void shared.navStopRoute?.();
    return;
  }
  lastDriven = journey.lastDriven;
  Object.assign(nav, journey.where);
  // Who draws the next maneuver reads the distance as soon as the step changes.
  const isKnown = nav.weakSignal?.atLeastM != null || Number.isFinite(nav.distanceToManeuverM);
  shared._distanceToManeuverM = isKnown ? nav.distanceToManeuverM : undefined;
  moveToStep(nav.stepIndex);
  // The service's own length is what the driver was told.
  const length = lengthOf(journey.way.line);
  const whole = shared.routeGet!().distance || length;
  if (journey.end) shared.routeUpdateProgress?.(whole, 0);
  else shared.routeUpdateProgress?.((whole * (nav._lastRouteProgressM ?? 0)) / (length || 1), secondsLeft(nav) ?? undefined);
  // The drawing below the card's words has the new distance at once.
  shared.hudUpdate?.();
  if (journey.end && !before.end) arrive();
}

function arrive(): void {
  // The phone may be put away before the end has been told.
  forgetRoute();
  forgetPick();
  const place = placeReached(kt2().routeGetDestination?.() ?? {});
  if (isVoiceOn()) say(`You have arrived at ${place}.`, SPEAKERS, { isUrgent: true });
  kt2().hudUpdate?.();
  const latest = Date.now() + LONGEST_ARRIVAL_MS;
  const stop = () => {
    // The end of a drive silences whatever is being said.
    if (isSpeaking() && Date.now() < latest) {
      stopping = setTimeout(stop, LOOK_AGAIN_MS);
      return;
    }
    void kt2().navStopRoute?.();
    kt2().hudShowToast?.(`Arrived at ${place} 🎉`);
  };
  stopping = setTimeout(stop, STOP_AFTER_ARRIVAL_MS);
}

/** One line at a start: a greeting, and what to do first. */
function greet(greeting = 'Navigation started.'): void {
  if (isGreeted || !nav.active) return;
  isGreeted = true;
  if (!isVoiceOn()) return;
  // Whoever is moving hears of the first turn when it is due.
  const instruction = nav.stepIndex ? '' : startWords(nav.steps);
  say(instruction ? `${greeting} ${instruction}.` : greeting, SPEAKERS);
}

function onStarted(): void {
  // The last drive's end must not end this one.
  clearTimeout(stopping);
  const { routeGeometry, isResumed } = kt2().routeGet!();
  if (!isResumed) lastDriven = null;
  takeRoute();
  isGreeted = isResumed;
  setTimeout(greet, GREET_MS);
  kt2().mapDrawRoute?.(routeGeometry);
  kt2().hudStartNavigation?.();
}

function onSwapped(): void {
  takeRoute();
  kt2().mapDrawRoute?.(kt2().routeGet!().routeGeometry);
}

function onStopped(): void {
  nav.active = false;
  kt2()._distanceToManeuverM = undefined;
  keepJourney(null);
  kt2().mapClearRoute?.();
  kt2().voiceStop?.();
}

/** Tells of the start and the end while the driver wants to hear guidance. */
export function installRouteFollower(wantsVoice: () => boolean): void {
  isVoiceOn = wantsVoice;
  const shared = kt2();
  let isFollowing = false;
  // The owner of the positions is the only one on this page who sends them.
  const listen = ({ detail }: WindowEventMap['kt:gps']) => shared.navOnGpsUpdate?.(detail as GpsFix);
  const { onFix, onWeakReading, onSecond } = followerOf({ follow: followReading, tell: tellGuidance });
  const listenWeak = ({ detail }: WindowEventMap['kt:gps:weak']) => onWeakReading(detail);
  provide({
    navOnGpsUpdate: onFix,
    navCheckStepProgress(fix: GpsFix | number, lng?: number) {
      onFix(typeof fix === 'number' ? { lat: fix, lng: lng!, speed: 0, heading: Number.NaN, accuracy: 0, ts: Date.now() } : fix);
    },
    navStartGps() {
      if (!isFollowing) {
        window.addEventListener('kt:gps', listen);
        window.addEventListener('kt:gps:weak', listenWeak);
      }
      isFollowing = true;
    },
    navStopGps() {
      window.removeEventListener('kt:gps', listen);
      window.removeEventListener('kt:gps:weak', listenWeak);
      isFollowing = false;
    },
    voiceStart: greet,
    /** Forgets where on the line the driver was, who may then be anywhere. */
    routeResetAdvanceLock() {
      const journey = theJourney();
      if (journey) keepJourney({ ...journey, where: setOut(journey.way, { comesBack: true }).where });
    },
  });
  shared.navStartGps?.();
  setInterval(onSecond, 1000);
  shared.on?.('route:started', onStarted);
  shared.on?.('route:swapped', onSwapped);
  shared.on?.('route:stopped', onStopped);
}
