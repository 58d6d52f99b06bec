import type { GuidancePhase, GuidanceTick } from '../lib/guidance/guidance-packet.ts';

/** One violet that deepens as the maneuver nears; hazards, reroutes and leaving the route stand apart. */
const COLOURS = {
  clear: 'rgba(168,85,247,0.35)',
  prepare: 'rgba(168,85,247,0.55)',
  commit: 'rgba(168,85,247,0.75)',
  action: 'rgba(168,85,247,0.95)',
  hazard: 'rgba(245,158,11,0.85)',
  reroute: 'rgba(99,102,241,0.7)',
  offroute: 'rgba(239,68,68,0.7)',
} as const;

export type HoodState = keyof typeof COLOURS;

const SAME_NAMED: GuidancePhase[] = ['prepare', 'commit', 'action', 'reroute'];

export function hoodStateOf({ phase, hazardOverride }: Pick<GuidanceTick, 'phase' | 'hazardOverride'>): HoodState {
  if (SAME_NAMED.includes(phase)) return phase as HoodState;
  return phase === 'hazard_override' && hazardOverride ? 'hazard' : 'clear';
}

/** Shows how close the next maneuver is to whatever takes its colour from the page's style. */
function paint(state: string): void {
  const colour = COLOURS[state as HoodState] ?? COLOURS.clear;
  document.documentElement.style.setProperty('--kt-hood-color', colour);
}

export function installHoodColours(): void {
  window.KTHoodRenderer = { setState: paint };
  window.addEventListener('kt:guidance:tick', ({ detail }) => {
    if (detail.phaseChanged && window.KTGuidanceEngine?.PHASE) paint(hoodStateOf(detail));
  });
}
