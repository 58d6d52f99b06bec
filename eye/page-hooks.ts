import { byId } from '../browser/dom.ts';
import { getDeviceId, storedDeviceId } from '../browser/records/device-id.ts';
import { EYE_KEY } from '../browser/records/driver-settings.ts';
import { deviceStore } from '../browser/storage.ts';
import { ktExtractDestinationCommand } from './destination-command.ts';
import type { HazardProposal } from './watch/hazard-proposal.ts';

/** The pace of what the Eye says and proposes by itself. */
export interface ProactiveState {
  enabled: boolean;
  /** Times in ms. */
  lastNarration: number;
  lastHazardCheck: number;
  narrationIntervalMs: number;
  hazardCheckMs: number;
  /** The hazard proposal that waits for the driver's answer. */
  pendingHazard: HazardProposal | null;
  /** The scenes narrated last. */
  spokenScenes: string[];
}

const LOOP_MS = 5000;
const NO_ENGINE_MS = 3000;

/** Only a stored and exact yes lets the Eye speak and propose by itself. */
function ktEyeAwarenessEnabled(): boolean {
  const settings = deviceStore.readJson<{ korvelEyeAwareness?: unknown }>(EYE_KEY);
  return settings?.korvelEyeAwareness === true;
}

/** Names the driver in reports. */
function currentDeviceId(): string {
  return storedDeviceId()?.trim() || 'unknown-driver';
}

/** Each step decides for itself whether it is time to say something. */
function takeProactiveTurn(): void {
  if (!window.KTState?.map || !window.ktEyeAwarenessEnabled?.()) return;
  void window.ktProactiveNarrate?.();
  void window.ktCheckForHazardWorthy?.();
}

/** What the map page offers the Eye, and how it drives it. */
export function installEyeHooks(): void {
  // A new driver's first report and first drive are theirs, too.
  getDeviceId();
  window.KTProactive = {
    enabled: true,
    lastNarration: 0,
    lastHazardCheck: 0,
    narrationIntervalMs: 38_000,
    hazardCheckMs: 15_000,
    pendingHazard: null,
    spokenScenes: [],
  };
  Object.assign(window, { ktEyeAwarenessEnabled, currentDeviceId, ktExtractDestinationCommand });
  setInterval(takeProactiveTurn, LOOP_MS);
  byId('ktMicOrb')?.addEventListener('click', () => {
    if (window.ktListen) window.ktListen();
    else window.ktBubble?.('Voice not supported', NO_ENGINE_MS);
  });
}
