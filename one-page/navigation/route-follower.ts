import { kt2 } from '../../browser/kt2.ts';
import { say } from '../../browser/page-voice.ts';
import { forgetPick } from '../../browser/records/destination-pick.ts';
import { forgetRoute } from '../../browser/records/route-store.ts';
import { isSpeaking } from '../../browser/speech.ts';
import { asTold, isSilent, latestPlace, showGuessedPlace } from '../../browser/weak-signal.ts';
import type { GpsFix, PhoneReading } from '../../lib/gps-fix.ts';
import { placeReached } from '../../lib/open-drive.ts';
import { atStart, follow } from '../../lib/route/follow-route.ts';
import type { NavRecord } from '../../lib/route/followed-route.ts';
import { guessedPlaceOf } from '../../lib/route/guessed-place.ts';
import { followerInstruction, ownWords } from '../../lib/route/maneuver-wording.ts';
import { emptyNav, navStateOf, secondsLeft, wayOf } from '../../lib/route/nav-record.ts';
import { drivenBy, hasParked, type LastDriven } from '../../lib/route/parking.ts';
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
let lastDriven: LastDriven | null = null;
/** On a drive that was under way when the phone ended the page. */
export const goOnFrom = (last: LastDriven | null) => void (lastDriven = last);
let stopping: ReturnType<typeof setTimeout> | undefined;

function takeRoute(): void {
  const { active, routeSteps, routeGeometry, destination, duration } = kt2().routeGet!();
  const begin = { active, lastSpokenStep: -1, geometry: routeGeometry?.coordinates ?? [], steps: routeSteps, routeSeconds: duration };
  Object.assign(nav, atStart(), begin, { destination, _routeStartedAt: Date.now() });
  // Until the next fix a driver who is moving would be told to set out.
  const last = latestPlace();
  if (last) followReading(last);
}

function onFix(fix: GpsFix): void {
  if (nav.active && nav.steps.length) followReading(asTold(fix));
  tellGuidance(fix);
}

function onWeakReading(reading: PhoneReading): void {
  if (!nav.active || !nav.steps.length) return;
  followReading(reading);
  tellGuidance({ ...reading, speed: nav.speedMph });
}

const tellGuidance = (fix: Pick<GpsFix, 'lat' | 'lng' | 'speed'>) =>
  window.KTGuidanceEngine?.tick(fix, navStateOf(nav, kt2().rerouteState?.isWithoutRoute));

/** Follows the driver by a reading, or without one by the time that has passed. */
function followReading(reading: PhoneReading | null): void {
  const shared = kt2();
  const now = Date.now();
  const way = wayOf(nav);
  // A loop ends where it begins.
  if (!shared.odIsRunning?.() && hasParked(way.destination, lastDriven, now, way.line)) {
    void shared.navStopRoute?.();
    return;
  }
  lastDriven = drivenBy(reading, lastDriven, now);
  const { progress, arrived } = follow(way, nav, reading, now);
  const length = lengthOf(way.line);
  const share = length ? (progress._lastRouteProgressM ?? 0) / length : 0;
  const hasBegun = Date.now() - nav._routeStartedAt! >= NO_ARRIVAL_MS;
  const isAllowed = () => !reading || (shared.odIsArrivalAllowed?.(reading.lat, reading.lng, share) ?? true);
  const hasArrived = arrived && hasBegun && isAllowed();
  Object.assign(nav, progress, { _arrivalFired: nav._arrivalFired || hasArrived });
  // Who draws the next maneuver reads the distance as soon as the step changes.
  const isKnown = nav.weakSignal?.atLeastM != null || Number.isFinite(nav.distanceToManeuverM);
  shared._distanceToManeuverM = isKnown ? nav.distanceToManeuverM : undefined;
  showGuessedPlace(guessedPlaceOf(nav));
  moveToStep(nav.stepIndex);
  // The service's own length is what the driver was told.
  const whole = shared.routeGet!().distance || length;
  if (nav._arrivalFired) shared.routeUpdateProgress?.(whole, 0);
  else shared.routeUpdateProgress?.(whole * share, secondsLeft(nav) ?? undefined);
  // The drawing below the card's words has the new distance at once.
  shared.hudUpdate?.();
  if (hasArrived) arrive();
}

/** In a tunnel the driver goes on all the same. */
function goOnWithoutFix(): void {
  const { newestReading: last } = kt2();
  if (!nav.active || !last || !isSilent()) return;
  followReading(null);
  tellGuidance({ ...last, speed: nav.speedMph });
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

const SAYS_NOTHING = ['Depart', 'Start route'];

/** One line at a start: a greeting, and what to do first. */
function greet(greeting = 'Navigation started.'): void {
  if (isGreeted || !nav.active) return;
  isGreeted = true;
  if (!isVoiceOn()) return;
  // Whoever is moving hears of the first turn when it is due.
  const [first, second] = nav.stepIndex ? [] : nav.steps;
  const words = first && (ownWords(first) || followerInstruction(first, second));
  // Whoever sets out from a road without a name needs no word for it.
  const instruction = words && !SAYS_NOTHING.includes(words) ? words : '';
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
  showGuessedPlace(null);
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
  const listenWeak = ({ detail }: WindowEventMap['kt:gps:weak']) => onWeakReading(detail);
  Object.assign(shared, {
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
    routeResetAdvanceLock: () => void Object.assign(nav, atStart()),
  });
  shared.navStartGps?.();
  setInterval(goOnWithoutFix, 1000);
  shared.on?.('route:started', onStarted);
  shared.on?.('route:swapped', onSwapped);
  shared.on?.('route:stopped', onStopped);
}
