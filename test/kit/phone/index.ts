/**
 * The phone under the page: it takes the place of what a real one would bring, before any script of the page runs.
 * Tests reach it through `app.phone`, where every call is a promise.
 */
import type { LatLng } from '../../../lib/geo.ts';
import type { Reading } from '../track.ts';
import { installBattery } from './battery.ts';
import { installCamera, recorded } from './camera.ts';
import { advance, advanceAt, attend, freeze, installClock, nextFrame, now } from './clock.ts';
import { turnTo } from './compass.ts';
import { attendToMaps, hasLoadedMaps } from './drawing.ts';
import { removeMissing } from './missing.ts';
import { installNetwork } from './network.ts';
import { installPosition } from './position.ts';
import { installRecogniser, mishear, say } from './recogniser.ts';
import { installSpeech } from './speech.ts';
import { type Feature, leaveBehind, type Permission, takeOver, type Tell } from './state.ts';
import { installStorage } from './storage.ts';
import { drawView, installDetectorWork } from './view.ts';

const state = takeOver();
const tell: Tell = (event) => window.phoneTells(event);

installClock(state.time);
attend(state.attended);
installNetwork(state);
installCamera(state);
installDetectorWork();
installStorage(state);
installRecogniser(state);
installSpeech(state, tell);
const battery = installBattery(state);
const report = state.ownPosition ? () => {} : installPosition(state);
removeMissing(state);

window.addEventListener('pagehide', () => leaveBehind({ ...state, time: now() }));
window.navigation.addEventListener('navigate', ({ destination }) => destination.sameDocument || tell({ kind: 'left for', address: destination.url }));

const phone = {
  /** The phone's next reading; it stands there unless told otherwise. */
  moveTo: (place: LatLng & Partial<Reading>) => report({ speed: 0, heading: null, accuracy: 5, ...place }),
  turnTo,
  battery,
  /** Says something to a page that listens. */
  say,
  /** Ends the listening as an engine does that hears nothing ("no-speech") or loses its network ("network"). */
  mishear,
  /** Bytes of the latest video so far. */
  recorded,
  /** Puts things before the camera, such as 🚗, 🛑 and 🧍🏿‍♂️, in the next picture and all that follow. */
  see: (things: string) => drawView((state.view = things)),
  /** What the driver refuses, in place of what was refused before. */
  refuse: (...permissions: Permission[]) => void (state.refused = permissions),
  /** What the phone doesn't have, from the next page on. */
  lack: (...features: Feature[]) => void (state.missing = features),
  /** Keys that can't be written, or `*` for a full storage; none makes it whole again. */
  refuseToStore: (...keys: string[]) => void (state.unwritable = keys),
  /** Simulated seconds that replies take, by a part of their address. */
  delayReplies: (seconds: Record<string, number>) => void (state.delays = seconds),
  /** The backend takes what the phone sends, and the phone never hears of it. */
  loseAnswers: (path: string, times = 1) => void (state.losses[path] = times),
  /** Takes positions from the browser instead of the test, from the next page on. */
  useOwnPosition: () => void (state.ownPosition = true),

  /** The page stands still for some ms, and its phone may go anywhere. */
  freeze,

  /** Somebody looks at the screen: its maps load and draw while time passes. */
  watch: (on: boolean) => attendToMaps({ isSeen: (state.watched = on), isResting: false }),

  // What the kit itself needs.
  now,
  attend: (on: boolean) => attend((state.attended = on)),
  advance: move,
  /** Moves the clock to a moment of the page's life, unless that has passed. */
  reach: (ms: number) => move(Math.max(0, ms - performance.now())),
  /** Goes on by one frame; true once the maps have loaded. */
  async nextFrame() {
    attendToMaps({ isSeen: state.watched, isResting: false });
    await nextFrame();
    return hasLoadedMaps();
  },
  /** Moves to a place, lets time pass until a moment, and reads what the driver sees then. */
  async drive(reading: Reading, until: number, selectors: string[], speed?: number) {
    report(reading);
    await move(until - now(), speed);
    return selectors.map(readText);
  },
};

function move(ms: number, speed?: number): Promise<void> {
  attendToMaps({ isSeen: state.watched, isResting: true });
  return speed ? advanceAt(speed, ms) : advance(ms);
}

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
