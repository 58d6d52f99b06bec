import { isNextPast, mustCallWait } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import type { NavRecord, WeakSignal } from '../lib/route/followed-route.ts';
import { type Approach, type Heard, heardAt, isJustHeard, isPlain, isTimeForLastWord, isTooLate, lastWord, uncapped, withoutRoad } from '../lib/guidance/last-word.ts';
import { type GuidanceTick, type Milestone, PHASE } from '../lib/guidance/guidance-packet.ts';
import { CALLED_S, paceTo } from '../lib/guidance/maneuver-timing.ts';
import { spokenInstruction } from '../lib/guidance/maneuver-wording.ts';
import { followsAtOnce, NOW_M } from '../lib/guidance/phase-wording.ts';
import { isNameChange, isRoundabout, isRoundaboutExit, maneuverType, type RouteStep } from '../lib/route/route-step.ts';
import { distanceWords } from '../lib/speech/spoken-distance.ts';
import { METRES_PER_MILE } from '../lib/units.ts';

/** A maneuver is announced three times at the most: from afar, when it is near, and when it is due. At the corner comes a last word. */
type Call = 'far' | 'near' | 'due' | 'last';

/** What has been said of one route's maneuvers, by step index. */
interface Said extends Heard {
  calls: Set<Call>;
}
export type SaidManeuvers = ReadonlyMap<number, Said>;

export interface Announcement {
  step: number;
  line: string;
  isUrgent: boolean;
  isLastWord?: boolean;
}

/** The maneuver that the driver has to hear of next, and how far it is by road. */
interface Target extends Approach {
  step: RouteStep;
  next: RouteStep | null;
  index: number;
  isStanding: boolean;
  weakSignal: WeakSignal | null;
}

/** Nobody knows how far the maneuver is, only that it is no nearer than some metres. */
const isGuessed = ({ weakSignal }: Target) => weakSignal !== null && weakSignal.atLeastM !== null;

/** A road that only changes its name is shown, not spoken. */
const isSilent = (step: RouteStep) => isNameChange(step) || maneuverType(step) === 'depart';

const STANDING_MPH = 2.5;

function targetOf(tick: GuidanceTick): Target | null {
  const { currentStep: step, nextStep: next, stepIndex: index, distanceToManeuverM, weakSignal = null, speedMph } = tick;
  if (!step || isSilent(step)) return null;
  const metres = weakSignal?.atLeastM ?? distanceToManeuverM;
  return { step, next, index, metres, mps: paceTo(speedMph), isStanding: speedMph < STANDING_MPH, weakSignal };
}

/** What is said shortly before the last call says nothing that it wouldn't. */
const LAST_CALL_SOON_S = 25;
const MUCH_NEARER = 0.5;
/** So many seconds before the maneuver its last call can't wait any more. */
const LATEST_S = 6;
/** In a roundabout the exit is called only once no other one lies before it. */
const EXIT_S = 2.5;
const EXIT_M = 30;

/** The call that is due now, if it has not been made. */
function callFor(target: Target, { said, isNextTold }: { said?: Said; isNextTold: boolean }, now: number): Call | null {
  const { step, metres, mps, isStanding, weakSignal } = target;
  const seconds = metres / mps;
  const isNew = (call: Call) => !said?.calls.has(call);
  const isMuchNearer = metres <= MUCH_NEARER * (said?.metres ?? Infinity);
  const isDue = isRoundaboutExit(step) ? metres <= Math.max(EXIT_M, EXIT_S * mps) : seconds <= CALLED_S.due;
  if (isGuessed(target)) return isDue && !weakSignal?.isNextUnsure && (isNew('due') || (!isNextTold && following(target))) ? 'due' : null;
  if (said && !isNew('due') && isNew('last') && !isStanding && !weakSignal && isTimeForLastWord(step, target, said, now)) return 'last';
  if (isDue) return isNew('due') && metres > 0 && (isMuchNearer || seconds <= LATEST_S) ? 'due' : null;
  if (isPlain(step) || seconds < LAST_CALL_SOON_S) return null;
  if (seconds <= CALLED_S.near) return isNew('near') && isMuchNearer ? 'near' : null;
  const isNews = isMuchNearer || said!.metres - metres >= METRES_PER_MILE;
  return seconds <= CALLED_S.far && !said?.calls.size && isNews ? 'far' : null;
}

/** On a long way a driver hears of the maneuver at each distance that the banner names, and is called all the same. */
const isMilestoneDue = ({ longStretchMilestone: milestone }: GuidanceTick, { step }: Target, said: Said | undefined, now: number) =>
  milestone !== null && (!said || (!isPlain(step) && !isJustHeard(said, now)));

/** Readings don't wander so far. */
const TOO_EARLY_M = 60;

/** In a tunnel the way is guessed: a driver who stood there was told of the maneuver too early, and hears of it again. */
function withoutTooEarly(said: SaidManeuvers, { index, metres }: Target): SaidManeuvers {
  if (metres <= (said.get(index)?.metres ?? Infinity) + TOO_EARLY_M) return said;
  const others = new Map(said);
  others.delete(index);
  return others;
}

/** What is to be said of the next maneuver on a tick, and what has then been said altogether. */
export function announce(tick: GuidanceTick, before: SaidManeuvers, now = Date.now()): { due: Announcement | null; said: SaidManeuvers } {
  const target = targetOf(tick);
  if (!target || tick.phase === PHASE.REROUTE || tick.routeStartPreview) return { due: null, said: before };
  const { index } = target;
  const said = withoutTooEarly(before, target);
  const known = { said: said.get(index), isNextTold: said.has(index + 1) };
  const milestone = isMilestoneDue(tick, target, known.said, now) ? tick.longStretchMilestone : null;
  const call = milestone ? null : callFor(target, known, now);
  if (!call && !milestone) return { due: null, said };

  const after = new Map(said);
  after.set(index, { calls: new Set([...(known.said?.calls ?? []), ...(call ? [call] : [])]), ...heardAt(target, now) });
  if (call === 'last') return { due: { step: index, line: lastWord(spokenInstruction(target.step, target.next)), isUrgent: true, isLastWord: true }, said: after };
  const follows = !call || call === 'far' ? null : following(target);
  // The maneuver after this one has been heard of, and needs only its own last call.
  if (follows) after.set(index + 1, { calls: new Set(['far', 'near']), metres: Infinity, seconds: Infinity, at: now });
  // Whoever enters a small roundabout has no time for another line before the exit.
  if (call === 'due' && isRoundabout(target.step) && (target.step.distance ?? Infinity) < EXIT_M) {
    after.set(index + 1, { calls: new Set(['due']), metres: 0, seconds: 0, at: now });
  }
  return { due: { step: index, line: lineFor(target, follows, milestone), isUrgent: call === 'due' }, said: after };
}

/** The same announcement in the words that are true by now; empty when the maneuver is over. */
export function wordedAnew({ step, line, isLastWord }: Announcement, tick: GuidanceTick): string {
  const target = targetOf(tick);
  if (target?.index !== step || tick.phase === PHASE.REROUTE) return '';
  if (isLastWord) return isTooLate(target) ? '' : line;
  return lineFor(target, / then /.test(line) ? following(target) : null, null);
}

/** A hazard that comes back into reach sooner is the same one. */
const SAME_HAZARD_MS = 300_000;

/** What else the driver has to hear of, under the name by which it is said once. */
export function noticeOf(
  { phase, lastPhase, phaseChanged, hazardOverride }: GuidanceTick,
  hasNoConnection = false,
): { key: string; line: string; forMs: number } | null {
  if (phase === PHASE.REROUTE) {
    // Without a connection nothing is being worked out.
    const line = hasNoConnection ? "You've left the route." : 'Recalculating route.';
    return phaseChanged && lastPhase !== PHASE.REROUTE ? { key: 'reroute', line, forMs: 8000 } : null;
  }
  if (!hazardOverride) return null;
  const { id, type, label } = hazardOverride;
  return { key: `hazard_${id ?? type}`, line: label || 'Hazard ahead.', forMs: SAME_HAZARD_MS };
}

/** With a weak signal there may be no time between two maneuvers, so the second is told with the first from farther off. */
const SOON_AFTER_GUESSED_M = 500;
/** Whoever leaves one roundabout for another hears of that on the way there, unless it is as short as this. */
const NEXT_DOOR_M = 40;

/** The maneuver that comes so soon after this one that both belong into one line. */
function following(target: Target): RouteStep | null {
  const { step, next, mps } = target;
  if (!next || isSilent(next) || isRoundabout(step)) return null;
  const metres = step.distance ?? Infinity;
  if (isGuessed(target)) return metres < SOON_AFTER_GUESSED_M ? next : null;
  const isNextDoor = isRoundaboutExit(step) && isRoundabout(next);
  return (isNextDoor ? metres < NEXT_DOOR_M : followsAtOnce(metres, mps)) ? next : null;
}

function lineFor(target: Target, follows: RouteStep | null, milestone: Milestone | null): string {
  const { step, next, metres } = target;
  const words = spokenInstruction(step, next);
  if (!words) return '';
  const then = follows ? `, then ${uncapped(withoutRoad(spokenInstruction(follows)))}` : '';
  const lead = milestone === 'halfway' ? 'Halfway. ' : '';
  if (isGuessed(target)) return `Next, ${uncapped(words)}${then}.`;
  if (!Number.isFinite(metres)) return `${words}${then}.`;
  return `${lead}${metres < NOW_M ? 'Now' : `In ${distanceWords(metres)}`}, ${uncapped(words)}${then}.`;
}

const JITTER_M = 3;

/** Who drives away from a maneuver has missed it, or not come to its road yet. */
const isReceding = (before: GuidanceTick, now: GuidanceTick) =>
  before.currentStep === now.currentStep && now.weakSignal?.atLeastM == null && now.distanceToManeuverM > before.distanceToManeuverM + JITTER_M;

/** Who knows that the signal is weak needn't hear so with each turn. */
const WEAK_AGAIN_MS = 600_000;

/** Pages keep the route that is being followed in different places. */
export function installSpokenGuidance(followedRoute: () => NavRecord | undefined): void {
  const lastDue = new Map<string, number>();
  let said: SaidManeuvers = new Map();
  let steps: RouteStep[] | undefined;
  let latest: GuidanceTick | undefined;

  const canSpeak = (key: string, cooldownMs: number) => {
    const now = Date.now();
    // The phone's clock may be put back.
    if (Math.abs(now - (lastDue.get(key) ?? -Infinity)) < cooldownMs) return false;
    lastDue.set(key, now);
    return true;
  };
  const speak = (line: string, isUrgent = false) => {
    if (line) window.ktSpeakOnce?.(line, { isUrgent });
  };

  let isSpoken = true;
  kt2().guidanceSpeaks = (isOn) => void (isSpoken = isOn);
  window.KTAudioGuidance = { speak, canSpeak };
  window.addEventListener('kt:guidance:tick', ({ detail }) => {
    const before = latest;
    latest = detail;
    const route = followedRoute();
    if (!window.KTGuidanceEngine?.PHASE || !route?.active || route._arrivalFired) return;
    if (route.steps !== steps) said = new Map();
    steps = route.steps;
    const notice = noticeOf(detail, kt2().rerouteState?.hasNoConnection);
    if (notice && canSpeak(notice.key, notice.forMs)) speak(notice.line, true);
    if (mustCallWait() || (before && isReceding(before, detail))) return;
    const announced = announce(detail, said);
    said = announced.said;
    const { due } = announced;
    if (!due?.line || !isSpoken) return;
    route.lastSpokenStep = due.step;
    // The queue speaks it later when something else is being said.
    const { steps: driven } = route;
    const lead = detail.weakSignal && canSpeak('weak signal', WEAK_AGAIN_MS) ? 'GPS is weak. ' : '';
    const anew = () => {
      const line = route.steps === driven && !route._arrivalFired && !isNextPast() && wordedAnew(due, latest!);
      return line ? lead + line : '';
    };
    window.ktSpeakOnce?.(lead + due.line, { isUrgent: due.isUrgent, anew });
  });
}
