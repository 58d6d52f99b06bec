/*
 * Feeds the hook one label and score at a time and compares what comes out, with toast texts and
 * event types caught in one list.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { madeUp } from '../../test/kit/made-up-page.ts';
import { eyeVisionHook } from './vision-hook.ts';

let events: string[] = [];
beforeEach(() => {
  events = [];
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('KT2', madeUp({ hudShowToast: (text: string) => void events.push(text) }));
  vi.stubGlobal('dispatchEvent', ({ detail }: CustomEvent<{ type: string }>) => void events.push(detail.type));
});

// The two stop signs lie on either side of the 0.55 that a sign needs.
test.each([
  ['stop sign', 0.6, ['stop']],
  ['stop sign', 0.5, []],
  ['traffic light', 0.9, ['traffic_signals']],
  ['railroad crossing', 0.9, ['level_crossing']],
  ['pothole', 0.8, ['👁️ pothole detected — say "report pothole" to flag it']],
  ['person', 0.9, []],
])('the camera sees a %s at %s', (label, score, told) => {
  eyeVisionHook(label, score);
  expect(events).toEqual(told);
});
