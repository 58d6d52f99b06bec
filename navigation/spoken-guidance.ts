import type { GuidancePhase, GuidanceTick, Milestone } from '../lib/guidance-packet.ts';
import { announcedInstruction } from '../lib/maneuver-wording.ts';
import { maneuverType, type RouteStep, text } from '../lib/route-step.ts';
import { FEET_PER_METRE, METRES_PER_MILE } from '../lib/units.ts';
import { maneuverKey, noteSaid, wasSaid } from './said-maneuvers.ts';

/** A line that is due, unless one under any of its keys was due a short while ago. */
export interface DueLine {
  keys: string[];
  cooldownMs: number;
  /** Empty when there is nothing sensible to say. */
  line: string;
}

const COOLDOWN = {
  sameInstruction: 15_000,
  finalTurn: 5000,
  recovery: 10_000,
  reroute: 8000,
  hazard: 12_000,
  milestone: 20_000,
} as const;

/** The final call comes 12 seconds before the maneuver; what is said just before would run into it. */
const FINAL_CALL_SOON_S = 16;

export function dueLines(tick: GuidanceTick): DueLine[] {
  if (!tick.currentStep) return [];
  const lines = tick.phaseChanged ? [phaseLine(tick)] : [];
  return [...lines, milestoneLine(tick)].filter((due) => due !== null);
}

function phaseLine(tick: GuidanceTick): DueLine | null {
  const { phase, lastPhase, stepIndex, distanceToManeuverM, hazardOverride } = tick;
  const instruction = spokenText(tick.currentStep);
  const keyOf = (one: GuidancePhase) => maneuverKey(stepIndex, one);
  const keys = [keyOf(phase)];
  switch (phase) {
    case 'prepare':
    case 'commit':
      // Only the car has slowed down, as before a red light; what was said still holds.
      if (lastPhase === 'action' || (lastPhase === 'commit' && phase === 'prepare')) return null;
      if (tick.secondsToManeuver < FINAL_CALL_SOON_S) return null;
      return {
        // On a short stretch both phases begin within seconds.
        keys: phase === 'commit' ? [keyOf('prepare'), ...keys] : keys,
        cooldownMs: COOLDOWN.sameInstruction,
        line: sentence(spokenDistance(distanceToManeuverM), instruction),
      };
    case 'action':
      return { keys, cooldownMs: COOLDOWN.finalTurn, line: sentence('now', instruction) };
    case 'recovery': {
      // The turn just taken has moved the route on, so the current step is the one to come.
      const words = tick.nextStep && instruction ? instruction : 'Continue straight';
      const line = /^continue\b/i.test(words) ? `${words}.` : `Continue. ${words}.`;
      return { keys, cooldownMs: COOLDOWN.recovery, line };
    }
    case 'reroute':
      return { keys: ['reroute'], cooldownMs: COOLDOWN.reroute, line: 'Recalculating route.' };
    default:
      if (!hazardOverride) return null;
      return { keys: [`hazard_${hazardOverride.type}`], cooldownMs: COOLDOWN.hazard, line: hazardOverride.label || 'Hazard ahead.' };
  }
}

/** Milestones fall into quiet stretches, so they don't wait for a phase to begin. */
function milestoneLine({ longStretchMilestone: milestone, stepIndex, currentStep }: GuidanceTick): DueLine | null {
  if (!milestone) return null;
  const instruction = spokenText(currentStep);
  return {
    // The next phase may begin seconds later, and would say nearly the same.
    keys: [`milestone_${stepIndex}_${milestone}`, maneuverKey(stepIndex, 'prepare')],
    cooldownMs: COOLDOWN.milestone,
    line: instruction && MILESTONE_LINES[milestone](instruction),
  };
}

const MILESTONE_LINES: Record<Milestone, (instruction: string) => string> = {
  halfway: (instruction) => `Halfway. ${instruction} ahead.`,
  '5mi': (instruction) => `In five miles, ${instruction.toLowerCase()}.`,
  '2mi': (instruction) => `In two miles, ${instruction.toLowerCase()}.`,
};

/** Many route services give no text of their own, or one for the end that is true only once the driver is there. */
function spokenText(step: RouteStep | null): string {
  const own = text(step?.maneuver?.instruction);
  if (own && !/^you have arrived/i.test(own)) return own;
  return step && maneuverType(step) ? announcedInstruction(step) : text(step?.name);
}

/** Words for a distance; an unknown one is left out, as if the maneuver were here. */
function spokenDistance(metres: number): string {
  const feet = Math.round(metres * FEET_PER_METRE);
  const miles = metres / METRES_PER_MILE;
  if (!Number.isFinite(metres) || feet < 150) return 'now';
  if (miles < 0.5) return `in ${feet} feet`;
  if (miles < 0.75) return 'in half a mile';
  if (miles < 1) return 'in one mile';
  return `in ${miles.toFixed(miles < 10 ? 1 : 0)} miles`;
}

/** A driver can't follow a bare compass heading. */
const BARE_HEADING = /^head (north|south|east|west|northeast|northwest|southeast|southwest)$/i;

function sentence(distance: string, instruction: string): string {
  if (!instruction || BARE_HEADING.test(instruction)) return '';
  if (distance === 'now') return `${instruction}.`;
  return `${distance[0]!.toUpperCase()}${distance.slice(1)}, ${instruction.toLowerCase()}.`;
}

export function installSpokenGuidance(): void {
  /** For other modules, which ask and note in one. */
  const canSpeak = (key: string, cooldownMs: number) => {
    const isFree = !wasSaid(key, cooldownMs);
    if (isFree) noteSaid(key);
    return isFree;
  };
  const speak = (line: string, isUrgent = false) => {
    if (line) window.ktSpeakOnce?.(line, { isUrgent });
  };

  window.KTAudioGuidance = { speak, canSpeak };
  window.addEventListener('kt:guidance:tick', ({ detail }) => {
    if (!window.KTGuidanceEngine?.PHASE) return;
    const isUrgent = detail.phase === 'action' || detail.phase === 'hazard_override';
    for (const { keys, cooldownMs, line } of dueLines(detail)) {
      if (keys.some((key) => wasSaid(key, cooldownMs))) continue;
      noteSaid(...keys);
      speak(line, isUrgent);
    }
  });
}
