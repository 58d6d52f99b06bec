/*
 * Keeps the Eye's current mode and mirrors it as a class on the body, with another on the Eye
 * itself while it listens or speaks. The named modes go through `set`, which clears the classes
 * and the timer of the mode before. Word pulses are short-lived classes on top and leave `mode` as
 * it is.
 */
import { byId } from '../../browser/dom.ts';
import { note } from '../state/diagnostics.ts';

/**
 * A new mode needs its class in this list, or the class would stay on the body after the mode has
 * ended.
 */
const MODES = ['kt-eye-idle', 'kt-eye-listening', 'kt-eye-speaking', 'kt-eye-hazard', 'kt-eye-navigation', 'kt-eye-word'];
const LISTENS_MS = 14_000;
const WARNS_MS = 7000;
const PULSE_MS = 155;

const eye = () => byId('eyePresence');

/** Lets the Eye beat once, also while it still does so from before. */
export function pulse(ms = PULSE_MS): void {
  const element = eye();
  if (!element) return;
  element.classList.remove('eye-word-pulse');
  void element.offsetWidth;
  element.classList.add('eye-word-pulse');
  setTimeout(() => element.classList.remove('eye-word-pulse'), ms);
}

/** What Korvel Eye is doing, for all that shows it. */
export const eyeState = {
  mode: 'idle',
  timer: null as ReturnType<typeof setTimeout> | null,

  set(mode = '', options: { timeout?: number } = {}): void {
    const next = mode || 'idle';
    eyeState.mode = next;
    document.body.classList.remove(...MODES);
    document.body.classList.add(`kt-eye-${next}`);
    eye()?.classList.remove('listening', 'speaking', 'eye-word-pulse');
    if (next === 'listening' || next === 'speaking') eye()?.classList.add(next);
    if (eyeState.timer) clearTimeout(eyeState.timer);
    const timeout = options.timeout ?? (next === 'listening' ? LISTENS_MS : 0);
    // A timeout of 0 sets no timer: `listen()` falls back to idle after 14 seconds, while
    // `speak()` lasts until somebody sets another mode.
    eyeState.timer = timeout ? setTimeout(() => eyeState.mode === next && eyeState.set('idle'), timeout) : null;
    note('EYE_STATE', 'set', { mode: next, opts: options });
  },
  idle: (): void => eyeState.set('idle'),
  listen: (ms = LISTENS_MS): void => eyeState.set('listening', { timeout: ms }),
  speak: (): void => eyeState.set('speaking'),
  hazard: (ms = WARNS_MS): void => eyeState.set('hazard', { timeout: ms }),
  wordPulse(): void {
    if (!eye()) return;
    pulse();
    document.body.classList.add('kt-eye-word');
    setTimeout(() => document.body.classList.remove('kt-eye-word'), PULSE_MS);
  },
};

export function installEyeState(): void {
  window.KTEyeState = eyeState;
}
