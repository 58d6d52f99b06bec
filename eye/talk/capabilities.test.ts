/*
 * Checks the capability audits and the pilot's greeting on a stubbed page that has only a few of
 * the app's members.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { madeUp } from '../../test/kit/made-up-page.ts';
import { capabilityMembers } from './capabilities.ts';
import { pilotGreeting } from './pilot.ts';

const { eyeCapabilities, eyeStatus, eyeMemorySnapshot, eyeWhatCanIDo } = capabilityMembers;

beforeEach(() => {
  vi.stubGlobal('window', globalThis);
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('document', { querySelector: () => null, body: { dataset: {}, classList: { contains: () => false } } });
  // The list has to be put on KT2, because the audits read it from there.
  vi.stubGlobal('KT2', madeUp({ eyeCapabilities, hudShowToast: () => {}, navStopRoute: () => {}, gpsPosition: { lat: 42, lng: -71, speed: 12 } }));
  for (const kind of ['log', 'table'] as const) vi.spyOn(console, kind).mockImplementation(() => {});
});

test('the audits tell what is really there', () => {
  // The available entries hold 39 phrases; the two of sync are left out.
  expect(eyeWhatCanIDo()).toHaveLength(39);
  expect(eyeCapabilities['music']).toMatchObject({ available: true });
  // Music is declared available, but the stub has no musicCenterOpen, so the probe turns it to
  // false. Settings has no probe and keeps its declared true.
  expect(eyeStatus()).toMatchObject({ navigation: true, music: false, contacts: false, store: false, settings: true, sync: false });
  const snapshot = eyeMemorySnapshot();
  expect(Object.keys(snapshot)).toHaveLength(29);
  expect(snapshot).toMatchObject({ pilotName: 'unknown', gpsAvailable: true, speedMph: 12, transportMode: 'car', guideEnabled: true });
});

// The rows sit on the borders between greetings, and a blank name counts as none.
test.each([
  [11, 59, undefined, 'Good morning.'],
  [12, 0, '  ', 'Good afternoon.'],
  [17, 0, 'Ada', 'Good evening, Ada.'],
])('at %i:%i %s is greeted', (hour, minute, name, greeting) => {
  vi.useFakeTimers({ now: new Date(2026, 5, 1, hour, minute) });
  vi.stubGlobal('localStorage', { getItem: () => name ?? null });
  expect(pilotGreeting()).toBe(greeting);
});
