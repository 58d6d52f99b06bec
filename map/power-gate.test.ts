/*
 * Tries `powerRules` around its limits: just under and at 60 %, on the charger, with the Eye shown
 * or chosen by hand, and before and after the wait for an unread battery ends.
 */
import { expect, test } from 'vitest';
import type { PowerState } from '../lib/power-mode.ts';
import { powerRules } from './power-gate.ts';
import type { Surface } from './surface.ts';

const START = 1000;
/**
 * The wait ends at 2400. A row with 1000 is judged at 2000, still too early to warm the camera,
 * and one with 1500 at 2500, when it may.
 */
const unread: PowerState = {
  batteryKnown: false,
  level: null,
  charging: null,
  userEyeOptIn: false,
  conservativeUntil: START + 1400,
  lastMode: 'unknown',
};
const battery = (level: number, charging = false): Partial<PowerState> => ({ batteryKnown: true, level, charging });

// A row's partial state is laid over `unread`, so `{}` means that the battery hasn't answered.
test.each<[string, Partial<PowerState>, Surface, number, [low: boolean, autoEye: boolean, warm: boolean]]>([
  ['59 %', battery(0.59), 'map', 0, [true, false, false]],
  ['59 %, Eye shown', battery(0.59), 'eye', 0, [true, false, true]],
  ['59 %, Eye chosen by hand', { ...battery(0.59), userEyeOptIn: true }, 'map', 0, [true, true, true]],
  ['59 %, charging', battery(0.59, true), 'map', 0, [false, true, true]],
  ['60 %', battery(0.6), 'map', 0, [false, true, true]],
  ['unread after 1 s', {}, 'map', 1000, [false, true, false]],
  ['unread after 1 s, Eye shown', {}, 'eye', 1000, [false, true, true]],
  ['unread after 1.5 s', {}, 'map', 1500, [false, true, true]],
])('battery %s', (_, state, surface, later, [lowBattery, autoEyeAllowed, cameraWarmAllowed]) => {
  const rules = powerRules({ ...unread, ...state }, surface, START + later);
  expect(rules).toEqual({ lowBattery, autoEyeAllowed, cameraWarmAllowed });
});
