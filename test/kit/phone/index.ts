/**
 * The phone under the page: it takes the place of what a real one would bring, before any script of the page runs.
 * Tests reach it through `app.phone`, where every call is a promise.
 */
import type { Reading } from '../track.ts';
import { installBattery } from './battery.ts';
import { installCamera } from './camera.ts';
import { advance, attend, drawFrame, installClock, now, reach } from './clock.ts';
import { turnTo } from './compass.ts';
import { hasDrawn, look, lookAway } from './drawing.ts';
import { removeMissing } from './missing.ts';
import { installNetwork } from './network.ts';
import { installPosition } from './position.ts';
import { installRecogniser, mishear, say } from './recogniser.ts';
import { installSpeech } from './speech.ts';
import { type Feature, leaveBehind, type Permission, takeOver, type Tell } from './state.ts';
import { installStorage } from './storage.ts';

const state = takeOver();
const tell: Tell = (event) => window.phoneTells(event);

installClock(state.time, state.msPerFrame);
attend(state.attended);
installNetwork(state);
installCamera(state);
installStorage(state);
installRecogniser(state);
installSpeech(state, tell);
const battery = installBattery(state);
const moveTo = state.ownPosition ? () => {} : installPosition(state);
removeMissing(state);

window.addEventListener('pagehide', () => leaveBehind({ ...state, time: now() }));
window.navigation.addEventListener('navigate', ({ destination }) => tell({ kind: 'left for', address: destination.url }));

const phone = {
  moveTo,
  turnTo,
  battery,
  /** Says something to a page that listens. */
  say,
  /** Ends the listening as an engine does that hears nothing ("no-speech") or loses its network ("network"). */
  mishear,
  /** What the driver refuses, in place of what was refused before. */
  refuse: (...permissions: Permission[]) => void (state.refused = permissions),
  /** What the phone doesn't have, from the next page on. */
  lack: (...features: Feature[]) => void (state.missing = features),
  /** Keys that can't be written, or `*` for a full storage; none makes it whole again. */
  refuseToStore: (...keys: string[]) => void (state.unwritable = keys),
  /** Simulated seconds that replies take, by a part of their address. */
  delayReplies: (seconds: Record<string, number>) => void (state.delays = seconds),
  /** Takes positions from the browser instead of the test, from the next page on. */
  useOwnPosition: () => void (state.ownPosition = true),

  // What the kit itself needs.
  now,
  advance,
  reach,
  attend: (on: boolean) => attend((state.attended = on)),
  /** Draws one frame for somebody who looks; true once nothing is missing in it. */
  async draw() {
    look();
    await drawFrame();
    return hasDrawn();
  },
  /** Moves to a place, lets time pass until a moment, and reads what the driver sees then. */
  async drive(reading: Reading, until: number, selectors: string[], speed?: number) {
    if (!speed) lookAway();
    moveTo(reading);
    await advance(until - now(), speed);
    return selectors.map(readText);
  },
};

function readText(selector: string): string {
  const element = document.querySelector(selector);
  const isShown = element?.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  return isShown ? element!.textContent!.replace(/\s+/g, ' ').trim() : '';
}

export type Phone = typeof phone;

declare global {
  interface Window {
    phone: Phone;
    /** The way to the test, which the test's side provides. */
    phoneTells: Tell;
  }
}
window.phone = phone;
