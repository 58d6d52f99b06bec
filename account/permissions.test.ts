import { beforeEach, expect, test, vi } from 'vitest';
import { KTPermissions } from './permissions.ts';

const stored = new Map<string, string>();
const announced: Array<[name: string, detail: unknown]> = [];

beforeEach(() => {
  stored.clear();
  // The state belongs to the module and outlives a test, so it is reset in place, key by key.
  for (const kind of Object.keys(KTPermissions.state)) KTPermissions.state[kind] = 'unknown';
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  vi.stubGlobal('localStorage', { setItem: (key: string, text: string) => stored.set(key, text) });
  vi.stubGlobal('window', { dispatchEvent: ({ type, detail }: CustomEvent) => announced.push([type, detail]) });
  vi.stubGlobal('navigator', {});
  announced.length = 0;
});

/** What the driver picks, or why the picker fails. */
const letPick = (pick: () => unknown) => vi.stubGlobal('navigator', { contacts: { select: () => Promise.resolve().then(pick) } });
const fail = (name: string) => () => {
  throw new DOMException('', name);
};

test('in the native shell only what a request has shown counts', async () => {
  Object.assign(window, { Capacitor: { isNativePlatform: () => true } });
  const devices = { getUserMedia: () => Promise.resolve({ getTracks: () => [] }) };
  vi.stubGlobal('navigator', { mediaDevices: devices, permissions: { query: () => Promise.resolve({ state: 'denied' }) } });
  // The stored state is still unknown, so the answer is "prompt"; the web view's "denied" is
  // passed over, and nothing is stored.
  expect(await KTPermissions.check('camera')).toBe('prompt');
  expect(KTPermissions.getState('camera')).toBe('unknown');
  // The request opens the camera without an error, and from then on its stored result is what a
  // check answers.
  expect(await KTPermissions.request('camera')).toBe('granted');
  expect(await KTPermissions.check('camera')).toBe('granted');
  expect(await KTPermissions.check('contacts')).toBe('unavailable');
});

test('a prompt for notifications that is dismissed can come again', async () => {
  vi.stubGlobal('Notification', { permission: 'default', requestPermission: () => Promise.resolve('default') });
  // The code looks for Notification in window but reads it as a global, so the stub has to be in
  // both places.
  Object.assign(window, { Notification });
  // The check answers the browser's own word, "default", while the state keeps it as "prompt".
  expect([await KTPermissions.check('notifications'), KTPermissions.getState('notifications')]).toEqual(['default', 'prompt']);
  expect(await KTPermissions.request('notifications')).toBe('default');
  expect([KTPermissions.get('notifications'), KTPermissions.label('notifications')]).toEqual([false, 'TAP TO ENABLE']);
});

test.for<[what: string, pick: () => unknown, state: string, contacts: string | undefined]>([
  ['some contacts', () => [{ name: ['Ada'] }], 'granted', '[{"name":["Ada"]}]'],
  ['nobody', () => [], 'unknown', undefined],
  ['no list', () => null, 'unavailable', undefined],
  ['a refusal', fail('SecurityError'), 'denied', undefined],
  ['a broken picker', fail('InvalidStateError'), 'unavailable', undefined],
])('a contact picker that gives %s', async ([, pick, state, contacts]) => {
  letPick(pick);
  // An empty pick answers null inside, which leaves the state at "unknown" instead of writing a
  // refusal.
  expect(await KTPermissions.request('contacts')).toBe(state);
  expect(stored.get('kt_synced_contacts')).toBe(contacts);
  // Looked up by name, because a change of state is announced as well.
  expect(announced.some(([name]) => name === 'kt-contacts-synced')).toBe(Boolean(contacts));
});

test('what the web view does not know is no crash', async () => {
  // The empty navigator has no permissions to query; the error is caught and the stored state
  // answered. A request that fails in the same way is stored as "denied".
  expect(await KTPermissions.check('camera')).toBe('unknown');
  expect(await KTPermissions.request('camera')).toBe('denied');
  expect(await KTPermissions.request('bluetooth')).toBe('unavailable');
  await KTPermissions.checkAll();
  // The checks find nothing new about the camera, so the "denied" of the earlier request is still
  // there.
  expect(announced.at(-1)).toEqual(['kt-permissions-ready', expect.objectContaining({ camera: 'denied', contacts: 'unavailable' })]);
});

test('every change is kept and told', () => {
  expect(KTPermissions._set('camera', true)).toBe('granted');
  expect(KTPermissions._set('contacts', false)).toBe('denied');
  expect(JSON.parse(stored.get('kt_permissions')!)).toMatchObject({ camera: 'granted', contacts: 'denied', media: 'unknown' });
  expect(announced).toEqual([
    ['kt-permission-changed', { permission: 'camera', granted: true, state: 'granted' }],
    ['kt-permission-changed', { permission: 'contacts', granted: false, state: 'denied' }],
  ]);
});
