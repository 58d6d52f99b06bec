/*
 * Paints a button for each phone permission and asks for the permission on a tap. States arrive in
 * three ways, all ending in the same painting step: the answer to a tap, the events that the
 * permission store sends, and the states it already knows at installation. Buttons and permissions
 * are tied by element id, so a state without a button on this page is passed over.
 */
import { byId } from '../browser/dom.ts';
import { showToast } from '../ui/toast.ts';
import type { PermissionStates } from './permissions.ts';

/**
 * Also stands in for any state that the table below doesn't list.
 */
const UNKNOWN = { text: 'TAP TO ENABLE', look: 'unknown' };
const PERM_LABELS: Record<string, typeof UNKNOWN | undefined> = {
  granted: { text: 'ACTIVE', look: 'granted' },
  denied: { text: 'BLOCKED', look: 'denied' },
  prompt: { text: 'TAP TO ENABLE', look: 'prompt' },
  default: { text: 'TAP TO ENABLE', look: 'prompt' },
  unavailable: { text: 'NOT AVAILABLE', look: 'unavailable' },
};

function paint(kind: string, { text, look }: typeof UNKNOWN): void {
  const button = byId(`perm-${kind}`);
  if (!button) return;
  button.textContent = text;
  // Replaces the whole class list, so the look of the previous state goes without being removed by
  // name.
  button.className = `perm-status ${look}`;
}

const updatePermBtn = (kind: string, state: string) => paint(kind, PERM_LABELS[state] ?? UNKNOWN);

function updateAll(states: PermissionStates): void {
  for (const [kind, state] of Object.entries(states)) updatePermBtn(kind, state);
}

async function requestPerm(kind: string): Promise<void> {
  const store = window.KTPermissions;
  paint(kind, { text: '…', look: 'unknown' });
  // Handled before the store is needed, so this button works without the permissions module.
  if (kind === 'media') {
    // The phone's file chooser asks by itself, each time.
    updatePermBtn(kind, 'granted');
    store?._set(kind, 'granted');
    showToast('Media access enabled');
    return;
  }
  if (!store) return alert('Permissions module not loaded.');
  const state = await store.request(kind);
  updatePermBtn(kind, state);
  if (state === 'granted') showToast(`${kind} permission granted`);
  if (state === 'denied') showToast(`${kind} blocked — check browser settings`);
  if (state === 'unavailable' && kind === 'contacts') {
    alert('Contact sync requires Chrome on Android. On other browsers, add contacts manually from your Profile page.');
  }
}

/** A button for each permission of the phone, which shows its state and asks for it. */
export function installPermissionButtons(): void {
  for (const button of document.querySelectorAll('.perm-status')) {
    // The id carries the kind: `perm-contacts` asks for `contacts`.
    button.addEventListener('click', () => void requestPerm(button.id.slice('perm-'.length)));
  }
  // Both listeners are in place before the checks start at the end, so their results can't be
  // missed.
  window.addEventListener('kt-permissions-ready', ({ detail }) => updateAll(detail));
  // An event without a state is read from its flag: granted true shows ACTIVE, false shows
  // BLOCKED.
  window.addEventListener('kt-permission-changed', ({ detail: { permission, granted, state } }) =>
    updatePermBtn(permission, state ?? (granted ? 'granted' : 'denied')),
  );
  updateAll(window.KTPermissions?.getAll() ?? {});
  void window.KTPermissions?.checkAll();
}
