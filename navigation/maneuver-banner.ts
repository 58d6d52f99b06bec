import { byId } from '../browser/dom.ts';
import { guidanceDistance } from '../lib/distance-text.ts';
import type { GuidancePacket, GuidancePhase, GuidanceTick, Milestone } from '../lib/guidance-packet.ts';
import { bannerInstruction } from '../lib/maneuver-wording.ts';
import { phaseInstruction } from '../lib/phase-wording.ts';
import { arrowFor, arrowOf } from '../lib/route-step.ts';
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
}

/** What the banner does on a tick. */
export interface BannerChange {
  /** Nothing leaves the banner as it is. */
  show?: View;
  /** Fades the banner away after so many ms. */
  hideAfter?: number;
  /** Runs the distance down between fixes; null ends that, nothing lets it go on. */
  countdown?: { metres: number; metresPerSecond: number } | null;
}

/** "0 ft" tells a driver who is about to leave nothing. */
const HERE_M = 10;

export function bannerChange(tick: GuidanceTick): BannerChange {
  const { currentStep, nextStep, phase, distanceToManeuverM: metres } = tick;
  if (!currentStep) return { hideAfter: 0, countdown: null };

  const packet: Partial<GuidancePacket> | undefined = tick.guidancePacket;
  const instruction =
    packet?.instruction || tick.instruction || phaseInstruction(bannerInstruction(currentStep), phase, metres);
  const thenText = packet?.thenInstruction || tick.thenInstruction || bannerInstruction(nextStep);
  const arrow = packet?.arrow || tick.arrow || arrowOf(currentStep);
  const distance = packet?.distanceText || tick.distanceText || guidanceDistance(metres);
  const maneuver: View = { phase, arrow, instruction, distance, thenText };

  if (packet?.routeStartPreview || tick.routeStartPreview) {
    return { show: { ...maneuver, distance: metres < HERE_M ? 'START' : distance || 'START' }, countdown: null };
  }
  if (tick.longStretchMilestone) {
    const text = milestoneText(tick.longStretchMilestone, distance, instruction);
    return { show: { phase: 'prepare', arrow: '↑', instruction: text }, hideAfter: 5000, countdown: null };
  }
  switch (phase) {
    case 'silent':
    case 'clear':
      return { hideAfter: 500, countdown: null };
    case 'prepare':
      return { show: maneuver, hideAfter: 4000, countdown: null };
    case 'commit':
      return { show: maneuver, countdown: { metres, metresPerSecond: tick.speedMph / MPH_PER_MPS } };
    case 'action':
      return { show: { ...maneuver, distance: '' }, countdown: null };
    case 'recovery':
      return {
        show: { phase, arrow: '↑', instruction: nextStep ? instruction : 'Continue straight.' },
        hideAfter: 4000,
        countdown: null,
      };
    case 'reroute':
      return { show: { phase, arrow: '↻', instruction: 'Recalculating route…' }, countdown: null };
    default:
      if (!tick.hazardOverride) return {};
      return { show: { phase, arrow: '⚠️', instruction: tick.hazardOverride.label || 'Hazard ahead' }, countdown: null };
  }
}

function milestoneText(milestone: Milestone, distance: string, instruction: string): string {
  if (milestone === 'halfway') return `Halfway — ${distance} remaining`;
  return `In ${milestone === '5mi' ? 5 : 2} miles — ${instruction}`;
}

const FADE_MS = 500;
/** Slower than this the car stands, and so does the distance. */
const MOVING_MPS = 0.3;
/** Longer instructions are set smaller. */
const LONG_TEXT = 34;

let fading: ReturnType<typeof setTimeout> | undefined;
let leaving: ReturnType<typeof setTimeout> | undefined;
let counting: ReturnType<typeof setInterval> | undefined;

function write(id: string, text: string): void {
  const cell = byId(id);
  if (cell) cell.textContent = text;
}

function show(arrow: string, instruction: string, distance = '', then = '', phase: GuidancePhase = 'commit'): void {
  const banner = byId('ktManeuverBanner');
  if (!banner) return;
  clearTimeout(fading);
  clearTimeout(leaving);
  write('ktManeuverArrowEl', arrow || '↑');
  write('ktManeuverText', instruction || '');
  write('ktManeuverDist', distance);
  write('ktManeuverThen', then && `THEN  ${then}`);
  banner.dataset.phase = phase;
  banner.classList.toggle('long', instruction?.length > LONG_TEXT);
  banner.style.display = 'block';
  banner.style.opacity = '1';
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
}

function startCountdown(metres: number, metresPerSecond: number): void {
  stopCountdown();
  let left = metres;
  counting = setInterval(() => {
    if (metresPerSecond > MOVING_MPS) left -= metresPerSecond;
    left = Math.max(0, left);
    write('ktManeuverDist', guidanceDistance(left));
  }, 1000);
}

export function installManeuverBanner(): void {
  window.KTManeuverHUD = { show, hide, startCountdown, stopCountdown, fmtDist: guidanceDistance, arrowFor };
  window.addEventListener('kt:guidance:tick', ({ detail }) => {
    if (!window.KTGuidanceEngine?.PHASE) return;
    const { show: view, hideAfter, countdown } = bannerChange(detail);
    if (view) show(view.arrow, view.instruction, view.distance, view.thenText, view.phase);
    if (hideAfter !== undefined) hide(hideAfter);
    if (countdown === null) stopCountdown();
    else if (countdown) startCountdown(countdown.metres, countdown.metresPerSecond);
  });
}
