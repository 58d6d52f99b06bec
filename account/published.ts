import type { PickedContact } from './contact-picker.ts';
import type { KTPermissions } from './permissions.ts';

/** By kind: "granted", "denied", "prompt", "unavailable", "unknown", or "default" after a prompt that was dismissed. */
export type PermissionStates = Record<string, string>;

declare module '../browser/kt2.ts' {
  interface KT2 {
    permissions?: typeof KTPermissions;
  }
}

declare global {
  interface Window {
    KTPermissions?: typeof KTPermissions;
  }
  interface WindowEventMap {
    'kt-permission-changed': CustomEvent<{ permission: string; granted: boolean; state?: string }>;
    /** All checks are through; the detail is the state of every permission. */
    'kt-permissions-ready': CustomEvent<PermissionStates>;
    'kt-contacts-synced': CustomEvent<{ contacts: PickedContact[] }>;
  }
}
