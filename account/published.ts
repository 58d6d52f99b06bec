import type { KTPermissions, PermissionStates } from './permissions.ts';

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
    'kt-contacts-synced': CustomEvent<{ contacts: object[] }>;
  }
}
