export interface PowerState {
  batteryKnown: boolean;
  /** 0 to 1. */
  level: number | null;
  charging: boolean | null;
  /** The driver chose the Eye by hand. */
  userEyeOptIn: boolean;
  /** Before this moment the camera waits for the battery to be read, ms. */
  conservativeUntil: number;
  lastMode: 'unknown' | 'low-battery-map-first' | 'normal-power' | 'manual-eye-opt-in' | 'manual-map-power-save';
}

export interface PowerRules {
  lowBattery: boolean;
  /** The page may switch to the Eye by itself. */
  autoEyeAllowed: boolean;
  cameraWarmAllowed: boolean;
}

export interface PowerMode extends PowerRules, Pick<PowerState, 'batteryKnown' | 'level' | 'charging' | 'userEyeOptIn'> {}
