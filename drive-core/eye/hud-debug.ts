/*
 * Writes into a probe box what the maneuver panel's elements contain, what guidance holds and
 * which waypoints come now and next. The timer runs for the life of the page, and each tick asks
 * `isOn` first, so the probe can be switched on without a reload. Either a stored '1' or
 * `hudDebug=1` in the address turns it on.
 */
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { deviceStore } from '../../browser/storage.ts';
import { drive } from '../state/drive.ts';

const KEY = 'ktHudDebug';
const EVERY_MS = 700;
const FIRST_MS = 800;
const CLASS = 'kt-hud-debug';

/**
 * The word boundary accepts `hudDebug=1&x=2` and refuses `hudDebug=10`.
 */
const isOn = () => /[?&]hudDebug=1\b/.test(location.search) || deviceStore.readText(KEY) === '1';
/**
 * An element without text gives an empty string, so it can be told from one that is missing.
 */
const textOf = (id: string) => byId(id)?.textContent?.trim() ?? '[missing]';
const displayOf = (id: string) => (byId(id) ? getComputedStyle(byId(id)!).display : '[missing]');

function lines(): string[] {
  const { guidance } = drive;
  const { _wps: waypoints = [], _idx: index, current } = window.KTWaypoints ?? {};
  // Called apart from its object, so `current` can't rely on `this`.
  const here = current?.();
  const next = waypoints[(index ?? 0) + 1];
  return [
    'HUD DEBUG V1',
    `DOM label: ${textOf('topManeuverLabel')}`,
    `DOM distance/blue: ${textOf('topManeuverDistance')}`,
    `DOM text/white: ${textOf('topManeuverText')}`,
    `DOM next: ${textOf('topManeuverNext')}`,
    `display label: ${displayOf('topManeuverLabel')}`,
    `display blue: ${displayOf('topManeuverDistance')}`,
    `display text: ${displayOf('topManeuverText')}`,
    `guidance.current: ${guidance.currentInstruction || ''}`,
    `guidance.next: ${guidance.nextInstruction || ''}`,
    `guidance.label: ${guidance.maneuverLabel || ''}`,
    `wp.idx: ${index ?? '[none]'} / ${waypoints.length}`,
    `wp.inst: ${here?.instruction || ''}`,
    `wp.name: ${here?.name || ''}`,
    `next.inst: ${next?.instruction || ''}`,
    `next.name: ${next?.name || ''}`,
  ];
}

/** For developers: what the maneuver panel shows, beside what guidance holds. */
export const hudDebug = {
  enable(): void {
    deviceStore.writeText(KEY, '1');
    hudDebug.tick();
  },
  // While the address still says `hudDebug=1`, the next tick puts the class back.
  disable(): void {
    deviceStore.remove(KEY);
    document.body?.classList.remove(CLASS);
  },
  tick(): void {
    if (!isOn()) return;
    document.body?.classList.add(CLASS);
    const box = byId('ktHudDebugProbe');
    if (box) box.textContent = lines().join('\n');
  },
};

export function installHudDebug(): void {
  window.KTHudDebugProbe = hudDebug;
  setInterval(hudDebug.tick, EVERY_MS);
  whenReady(() => {
    if (!isOn()) return;
    document.body.classList.add(CLASS);
    setTimeout(hudDebug.tick, FIRST_MS);
  });
}
