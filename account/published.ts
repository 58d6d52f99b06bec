import type { ShellSettings } from '../browser/records/shell-settings.ts';
import type { KTPermissions, PermissionStates } from './permissions.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    permissions?: typeof KTPermissions;

    /** Puts the settings to the page: its own record, unless it is given one. */
    applySettings?: (settings?: ShellSettings) => void;
    /** Keeps one setting and lets the page follow it. */
    prefSet?: (key: string, value: unknown) => void;
    /** Without a value the setting changes from on to off, or back. */
    prefToggle?: (key: string, value?: unknown) => void;
    realSettingSet?: (key: string, value: unknown) => void;
    /** Another module has wired the preferences already. */
    _settingsFullWireLoaded?: boolean;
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
