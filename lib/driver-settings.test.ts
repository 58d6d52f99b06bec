/*
 * Takes settings to the backend's form and back, and checks what a partial reply or an odd value
 * does on the way.
 */
import { expect, test } from 'vitest';
import { EYE_DEFAULTS, fromBackend, NAV_DEFAULTS, toBackend } from './driver-settings.ts';

test('what was sent comes back as the same choices', () => {
  const nav = { ...NAV_DEFAULTS, avoidHighways: true, allowTolls: true };
  // Fields without a backend name must keep their defaults here, since they never make the trip.
  const eye = { ...EYE_DEFAULTS, listen: true, hazard: false, persona: 'direct' };
  expect(fromBackend(toBackend(nav, eye), NAV_DEFAULTS, EYE_DEFAULTS)).toEqual({ nav, eye });
});

test('a reply changes only the fields that it carries and the device shares', () => {
  // The reply's `voiceGuidance` is ignored: of the navigation block only route wishes are taken.
  const reply = { navSettings: { voiceGuidance: false, preferScenic: true }, eyeSettings: { listeningMode: 'passive' } };
  expect(fromBackend(reply, NAV_DEFAULTS, { ...EYE_DEFAULTS, listen: true, wake: false })).toEqual({
    nav: { ...NAV_DEFAULTS, preferScenic: true },
    eye: { ...EYE_DEFAULTS, listen: false, wake: false },
  });
});

test('odd values are sent as the backend expects them', () => {
  // Where a setting starts as true, only an explicit false turns it off, so null is sent as true.
  const nav = { ...NAV_DEFAULTS, voiceGuidance: null as never, preferScenic: 1 as never };
  const sent = toBackend(nav, { ...EYE_DEFAULTS, persona: '' });
  expect(sent.navSettings).toMatchObject({ voiceGuidance: true, preferScenic: true });
  expect(sent.eyeSettings).toMatchObject({ personality: 'calm' });
});
