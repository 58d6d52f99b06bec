/*
 * Keeps one shared record of what the phone lets the app do and offers it to the rest of the app
 * through window. Requests may prompt the driver and checks don't; both pass new answers to _set,
 * which updates the record, saves it and announces the change. Installation first lays the saved
 * answers over the defaults, then checks when the page has loaded and whenever it becomes visible
 * again.
 */
import { announce } from '../browser/events.ts';
import { kt2 } from '../browser/kt2.ts';
import { isInNativeShell } from '../browser/native-shell.ts';
import { deviceStore } from '../browser/storage.ts';
import { askPhone } from './permissions-ask.ts';
import { checkPhone } from './permissions-check.ts';

/** By kind: "granted", "denied", "prompt", "unavailable", "unknown", or "default" after a prompt that was dismissed. */
export type PermissionStates = Record<string, string>;

const KEY = 'kt_permissions';
const CHECKED = ['location', 'camera', 'microphone', 'notifications', 'contacts'];

/** As far as the app knows. */
const state: PermissionStates = {
  location: 'unknown',
  camera: 'unknown',
  microphone: 'unknown',
  contacts: 'unknown',
  notifications: 'unknown',
  media: 'unknown',
  storage: 'unknown',
};

const LABELS: Record<string, string | undefined> = { granted: 'ACTIVE', denied: 'BLOCKED', unavailable: 'NOT CONNECTED' };
const COLOURS: Record<string, string | undefined> = { granted: '#22c55e', denied: '#ef4444' };

const getState = (kind: string) => state[kind] || 'unknown';
const messageOf = (error: unknown) => (error instanceof Error ? error.message : error);

function _set(kind: string, answer: unknown): string {
  // True becomes "granted" and false "denied"; other answers are kept as text.
  const next = typeof answer === 'boolean' ? (answer ? 'granted' : 'denied') : String(answer);
  state[kind] = next;
  deviceStore.writeJson(KEY, state);
  announce('kt-permission-changed', { permission: kind, granted: next === 'granted', state: next });
  return next;
}

/** Asks the driver, and answers the new state. */
async function request(kind: string): Promise<string> {
  const ask = askPhone[kind];
  if (!ask) {
    console.log(`[Permissions] ${kind} — not a supported web permission`);
    return _set(kind, 'unavailable');
  }
  try {
    const answer = await ask();
    // Null means that the driver decided nothing, so the state is neither written nor announced.
    return answer === null ? getState(kind) : _set(kind, answer);
  } catch (error) {
    console.warn(`[Permissions] ${kind} error:`, messageOf(error));
    // An error while asking counts as a refusal, as when getUserMedia rejects.
    return _set(kind, 'denied');
  }
}

/** Finds out without asking the driver. */
async function check(kind: string): Promise<string> {
  try {
    return await checkPhone(kind, isInNativeShell(), { getState, set: _set });
  } catch (error) {
    console.warn(`[Permissions] check ${kind}:`, messageOf(error));
    return getState(kind);
  }
}

async function checkAll(): Promise<void> {
  // Each check catches its own errors, so one that fails doesn't hold back the others or the
  // announcement.
  await Promise.all(CHECKED.map(check));
  announce('kt-permissions-ready', state);
}

export const KTPermissions = {
  state,
  request,
  check,
  checkAll,
  _set,
  get: (kind: string) => state[kind] === 'granted',
  getState,
  // A copy, so changes to it don't reach the record; the state property above is the live object.
  getAll: () => ({ ...state }),
  label: (kind: string) => LABELS[getState(kind)] ?? 'TAP TO ENABLE',
  labelColor: (kind: string) => COLOURS[getState(kind)] ?? '#d4af37',
};

/** Keeps what the phone lets the app do. */
export function installPermissions(): void {
  // Merged into the same object, because KTPermissions.state already refers to it.
  Object.assign(state, deviceStore.readJson<PermissionStates>(KEY));
  window.KTPermissions = KTPermissions;
  kt2().permissions = KTPermissions;
  window.addEventListener('load', () => void checkAll());
  // Permissions can be changed in the system's settings while the page is hidden.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') void checkAll();
  });
  console.log('[KTPermissions] loaded — real permission checks active');
}
