import { type BatteryReading, watchBattery } from '../browser/battery.ts';
import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import type { PowerMode, PowerRules, PowerState } from '../lib/power-mode.ts';
import { seenSurface, shownSurface, type Surface, tappedControl } from './surface.ts';

export interface PowerGate {
  state: PowerState;
  lowBattery(): boolean;
  autoEyeAllowed(): boolean;
  cameraWarmAllowed(): boolean;
  /** Without an answer, the driver wants the view that they don't see. */
  noteManualEyeIntent(wantsEye?: boolean): void;
  /** Publishes the record afresh and returns it. */
  getStatus(): PowerMode;
}

const LOW_LEVEL = 0.6;
/** How long an unread battery may still turn out to be low. */
const BATTERY_ANSWERS_WITHIN_MS = 1400;
const PUBLISH_AGAIN_MS = 1500;
const REAPPLY_MS = 80;

/** What the battery and the driver's own choice allow. */
export function powerRules(state: PowerState, surface: Surface, now: number): PowerRules {
  const { batteryKnown, level, charging, userEyeOptIn, conservativeUntil } = state;
  const lowBattery = batteryKnown && !charging && level !== null && level < LOW_LEVEL;
  return {
    lowBattery,
    autoEyeAllowed: !lowBattery || userEyeOptIn,
    cameraWarmAllowed:
      userEyeOptIn || surface === 'eye' || (batteryKnown ? !lowBattery : now >= conservativeUntil),
  };
}

export function installPowerGate(): void {
  const state: PowerState = {
    batteryKnown: false,
    level: null,
    charging: null,
    userEyeOptIn: false,
    conservativeUntil: Date.now() + BATTERY_ANSWERS_WITHIN_MS,
    lastMode: 'unknown',
  };
  const rules = () => powerRules(state, shownSurface(), Date.now());

  const publish = (): PowerMode => {
    const { batteryKnown, level, charging, userEyeOptIn } = state;
    return (kt2().powerMode = { batteryKnown, level, charging, userEyeOptIn, ...rules() });
  };

  /** Runs before the surface changes, so a tap on the map is one that leads to the Eye. */
  const noteManualEyeIntent = (wantsEye = seenSurface() === 'map') => {
    state.userEyeOptIn = wantsEye;
    state.lastMode = state.userEyeOptIn ? 'manual-eye-opt-in' : 'manual-map-power-save';
    announce('kt:power-mode-change', { ...state, ...rules() });
  };

  const apply = (battery: BatteryReading | null) => {
    state.batteryKnown = battery !== null;
    if (!battery) {
      publish();
      return;
    }
    Object.assign(state, battery);
    state.lastMode = rules().lowBattery ? 'low-battery-map-first' : 'normal-power';
    const mode = publish();
    announce('kt:power-mode-change', mode);
    // Showing the same surface again starts a camera that had to wait for this answer.
    if (rules().cameraWarmAllowed && window.KTApplySurfaceBlendV15) {
      setTimeout(() => window.KTApplySurfaceBlendV15?.(shownSurface(), 'power-v18-battery-ready'), REAPPLY_MS);
    }
    console.log('[KT Power Performance V18]', mode);
  };

  window.KTPowerModeV18 = {
    state,
    lowBattery: () => rules().lowBattery,
    autoEyeAllowed: () => rules().autoEyeAllowed,
    cameraWarmAllowed: () => rules().cameraWarmAllowed,
    noteManualEyeIntent,
    getStatus: publish,
  };
  document.addEventListener('click', (event) => tappedControl(event) && noteManualEyeIntent(), true);
  watchBattery(apply);
  setTimeout(publish, PUBLISH_AGAIN_MS);
  console.log('[KT Power Performance Authority V18] loaded');
}
