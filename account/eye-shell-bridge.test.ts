/*
 * Runs the bridge against a stubbed `localStorage` and `window`, so no browser is needed. The
 * storage is a map of JSON texts: tests plant records with `keep`, call the bridge, and look with
 * `record` at what it wrote. Dispatched events leave their type in `events`. Everything is emptied
 * and the bridge installed anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { installEyeShellBridge } from './eye-shell-bridge.ts';

const stored = new Map<string, string>();
const events: string[] = [];
const record = (key: string) => JSON.parse(stored.get(key) ?? 'null');
const keep = (key: string, value: unknown) => stored.set(key, JSON.stringify(value));
/**
 * Looked up at each call, because `beforeEach` puts a new `window` in place.
 */
const bridge = () => window.KTKorvelEyeShellBridge!;

beforeEach(() => {
  stored.clear();
  events.length = 0;
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
  // The `load` listener is dropped here, so no snapshot is built unless a test asks for one.
  vi.stubGlobal('window', { addEventListener: () => {}, dispatchEvent: ({ type }: Event) => events.push(type) });
  installEyeShellBridge();
});

test('two profiles become one, and a handle and a username stand in for each other', () => {
  keep('profile', { displayName: 'A', handle: 'ann' });
  keep('kt_user_profile_v1', { displayName: 'B', username: 'bee' });
  bridge().normalizeProfile();
  // The handle from the older record stays, as a username fills in only for a handle that neither
  // record has.
  expect(record('profile')).toEqual({ displayName: 'B', handle: 'ann', username: 'bee' });
  expect(record('kt_user_profile_v1')).toEqual(record('profile'));
  stored.delete('profile');
  keep('kt_user_profile_v1', { username: 'bee' });
  expect(bridge().normalizeProfile()).toEqual({ username: 'bee', handle: 'bee' });
});

test('the one vehicle that a phone knew opens its garage, which holds five', () => {
  keep('vehicle', { make: 'Ford', model: 'F-150' });
  expect(bridge().buildSnapshot()).toMatchObject({ garage: [{ nickname: 'Ford F-150' }], activeVehicle: { model: 'F-150' } });
  // Four more beside the Ford make five. Ids are given because the default ones come from the
  // clock and could be equal within a millisecond.
  for (const nickname of ['', 'b', 'c', 'd']) expect(bridge().addVehicle({ id: nickname, nickname }).ok).toBe(true);
  expect(bridge().addVehicle()).toEqual({ ok: false, error: 'max_5_vehicles' });
  expect(bridge().getGarage().map(({ nickname }) => nickname)).toEqual(['Ford F-150', '', 'b', 'c', 'd']);
  expect(bridge().getActiveVehicle()).toMatchObject({ id: 'd' });

  expect(bridge().setActiveVehicle('f-150').ok).toBe(true);
  // Case is ignored in names, but a trailing space is not.
  expect(bridge().setActiveVehicle('F-150 ').ok).toBe(false);
  bridge().updateVehicle(bridge().getActiveVehicle()!.id, { odometer: '9' });
  expect(record('vehicle')).toMatchObject({ model: 'F-150', odometer: '9' });
  // Four additions and one successful switch; the snapshot, the refusals and the update announce
  // nothing.
  expect(events).toHaveLength(5);
});

test('an ability keeps its switch, and nothing else that was stored with it', () => {
  keep('kt_korvel_eye_permissions_v1', { autonomousAssistance: { label: 'x', enabled: 1 }, other: { enabled: true } });
  expect(Object.keys(bridge().getEyePermissions())).toHaveLength(11);
  expect(record('kt_korvel_eye_permissions_v1').autonomousAssistance).toEqual({ label: 'Autonomous assistance', enabled: true });
  expect(bridge().setEyePermission('other', true)).toEqual({ ok: false, error: 'unknown_permission' });
  expect(bridge().setEyePermission('voiceCommands', false)).toMatchObject({ ok: true, permission: { enabled: false } });
});
