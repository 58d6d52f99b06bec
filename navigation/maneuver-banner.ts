import { byId, writeText } from '../browser/dom.ts';
import { isNextPast } from '../browser/journey.ts';
import { kt2 } from '../browser/kt2.ts';
import { guidanceDistance, watchedDistance, WEAK_GPS } from '../lib/distance-text.ts';
import type { GuidancePacket, GuidancePhase, GuidanceTick } from '../lib/guidance/guidance-packet.ts';
import { bannerInstruction, isLeaving } from '../lib/guidance/maneuver-wording.ts';
import { inOneLine, nearnessOf, phaseInstruction } from '../lib/guidance/phase-wording.ts';
import { arrowFor, arrowOf, isNameChange, maneuverType } from '../lib/route/route-step.ts';
import { MPH_PER_MPS } from '../lib/units.ts';

export interface ManeuverHud {
  show(arrow: string, instruction: string, distance: string, then: string, phase: GuidancePhase): void;
  hide(delayMs?: number): void;
  startCountdown(metres: number, metresPerSecond: number): void;
  stopCountdown(): void;
  fmtDist(metres: number): string;
  arrowFor(modifier?: string, type?: string): string;
}

interface View {
  phase: GuidancePhase;
  arrow: string;
  instruction: string;
  distance?: string;
  thenText?: string;
  /** What else the driver should know; on a line of its own, so that it never stands in the way of the maneuver. */
  note?: string;
}

/** What the banner does on a tick. */
export interface BannerChange {
  show?: View;
  /** Fades the banner away after so many ms. */
  hideAfter?: number;
  /** Runs the distance down between fixes; null ends that. */
  countdown: { metres: number; metresPerSecond: number } | null;
}

/** "0 ft" tells a driver who is about to leave nothing. */
const HERE_M = 10;

/** While a route is driven, the banner shows the next maneuver, whatever else there is to tell; who is past it stays on their road. */
export function bannerChange(tick: GuidanceTick, isPast = false, roadName?: string): BannerChange {
  const { currentStep, nextStep, phase, distanceToManeuverM: metres, weakSignal } = tick;
  if (!currentStep) return { hideAfter: 0, countdown: null };
  if (phase === 'reroute') return { show: { phase, arrow: '↻', instruction: 'Recalculating route…' }, countdown: null };
  if (isPast) return { show: { phase, arrow: '↑', instruction: bannerInstruction({ name: roadName }) }, countdown: null };

  const isUnknown = weakSignal?.atLeastM != null;
  const packet: Partial<GuidancePacket> | undefined = tick.guidancePacket;
  const instruction =
    packet?.instruction || tick.instruction || phaseInstruction(bannerInstruction(currentStep, nextStep), nearnessOf(phase, metres));
  const show: View = {
    // A new name needs no large banner.
    phase: isNameChange(currentStep) ? 'prepare' : phase,
    arrow: packet?.arrow || tick.arrow || arrowOf(currentStep),
    instruction,
    distance: isUnknown ? WEAK_GPS : watched(packet?.distanceText || tick.distanceText, metres),
    thenText: packet?.thenInstruction || tick.thenInstruction || bannerInstruction(nextStep),
    note: noteOf(tick, instruction),
  };
  if (packet?.routeStartPreview || tick.routeStartPreview || maneuverType(currentStep) === 'depart') {
    const here = isLeaving(tick.speedMph) ? 'START' : '';
    return { show: { ...show, distance: metres < HERE_M ? here : show.distance || here }, countdown: null };
  }
  if (isUnknown) return { show, countdown: null };
  return { show, countdown: { metres, metresPerSecond: tick.speedMph / MPH_PER_MPS } };
}

/** A text that somebody else has worded stays as it is. */
const watched = (text: string | undefined, metres: number) =>
  text && text !== guidanceDistance(metres) ? text : watchedDistance(metres);

function noteOf({ hazardOverride, longStretchMilestone, distanceToManeuverM, weakSignal }: GuidanceTick, instruction: string): string | undefined {
  if (hazardOverride) return `⚠️ ${hazardOverride.label || 'Hazard ahead'}`;
  if (longStretchMilestone === 'halfway') return `Halfway — ${guidanceDistance(distanceToManeuverM)} remaining`;
  if (longStretchMilestone) return `In ${longStretchMilestone === '5mi' ? 5 : 2} miles — ${instruction}`;
  return weakSignal && weakSignal.atLeastM === null ? WEAK_GPS : undefined;
}

const FADE_MS = 500;
const NOTE_MS = 5000;
/** The countdown goes on only when a fix fails to come a second after the last, and not just before it. */
const IN_TIME_MS = 50;
/** Slower than this the car stands, and so does the distance. */
const MOVING_MPS = 0.3;
const ASLEEP_MS = 5000;
/** Longer instructions are set smaller. */
const LONG_TEXT = 34;
/** So near to the maneuver the banner is large; before that it leaves the top bar free. */
const NEAR: GuidancePhase[] = ['commit', 'action', 'reroute'];

let fading: ReturnType<typeof setTimeout> | undefined;
let leaving: ReturnType<typeof setTimeout> | undefined;
let counting: ReturnType<typeof setInterval> | undefined;
let starting: ReturnType<typeof setTimeout> | undefined;
let noting: ReturnType<typeof setTimeout> | undefined;

const write = (id: string, text: string) => writeText(byId(id), text);

function show(arrow: string, instruction: string, distance = '', then = '', phase: GuidancePhase = 'commit'): void {
  const banner = byId('ktManeuverBanner');
  if (!banner) return;
  clearTimeout(fading);
  clearTimeout(leaving);
  write('ktManeuverArrowEl', arrow || '↑');
  write('ktManeuverText', instruction || '');
  write('ktManeuverDist', distance);
  write('ktManeuverThen', then && `THEN  ${inOneLine(then)}`);
  banner.dataset.phase = phase;
  banner.classList.toggle('near', NEAR.includes(phase));
  banner.classList.toggle('long', instruction?.length > LONG_TEXT);
  banner.classList.toggle('unsure', distance === WEAK_GPS);
  banner.style.display = 'block';
  banner.style.opacity = '1';
}

/** People at the roadside are seen again and again; a note of them is worth reading once. */
const SIGHTING_MS = 10_000;
const FORGOTTEN_MS = 60_000;
let noted = { note: '', since: 0, lastAt: 0 };

function isNews(note: string): boolean {
  const now = Date.now();
  const isKnown = note === noted.note && now - noted.lastAt < FORGOTTEN_MS;
  noted = { note, since: isKnown ? noted.since : now, lastAt: now };
  return now - noted.since < SIGHTING_MS;
}

function showNote(note: string): void {
  write('ktManeuverNote', note);
  clearTimeout(noting);
  noting = setTimeout(() => write('ktManeuverNote', ''), NOTE_MS);
}

function hide(delayMs = 0): void {
  clearTimeout(fading);
  fading = setTimeout(() => {
    const banner = byId('ktManeuverBanner');
    if (!banner) return;
    banner.style.transition = `opacity ${FADE_MS}ms ease`;
    banner.style.opacity = '0';
    clearTimeout(leaving);
    leaving = setTimeout(() => (banner.style.display = 'none'), FADE_MS + 20);
  }, delayMs);
}

function stopCountdown(): void {
  clearInterval(counting);
  clearTimeout(starting);
}

function startCountdown(metres: number, metresPerSecond: number): void {
  stopCountdown();
  let left = metres;
  let countedAt = Date.now();
  counting = setInterval(() => {
    const now = Date.now();
    // Nobody knows how far a driver came while the phone was in a pocket.
    if (now - countedAt > ASLEEP_MS) {
      stopCountdown();
      write('ktManeuverDist', '');
      return;
    }
    countedAt = now;
    if (metresPerSecond > MOVING_MPS) left -= metresPerSecond;
    left = Math.max(0, left);
    write('ktManeuverDist', watchedDistance(left));
  }, 1000);
}

export function installManeuverBanner(): void {
  window.KTManeuverHUD = { show, hide, startCountdown, stopCountdown, fmtDist: guidanceDistance, arrowFor };
  window.addEventListener('kt:guidance:tick', ({ detail }) => {
    if (!window.KTGuidanceEngine?.PHASE || kt2().hasArrived) return;
    // After a route the ticks go on, with its last step.
    const { ktRouteActive, rerouteState, currentRoadName } = kt2();
    const isOver = ktRouteActive === false;
    const hidden: BannerChange = { hideAfter: 0, countdown: null };
    const { show: view, hideAfter, countdown } = isOver ? hidden : bannerChange(detail, isNextPast(), currentRoadName);
    const isCutOff = detail.phase === 'reroute' && rerouteState?.hasNoConnection;
    if (view) show(view.arrow, isCutOff ? 'No connection' : view.instruction, view.distance, view.thenText, view.phase);
    if (view?.note && (detail.hazardOverride?.id || view.note === WEAK_GPS || isNews(view.note))) showNote(view.note);
    if (hideAfter !== undefined) hide(hideAfter);
    stopCountdown();
    if (countdown) starting = setTimeout(() => startCountdown(countdown.metres, countdown.metresPerSecond), IN_TIME_MS);
  });
}
