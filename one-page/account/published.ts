import type { FullSettings, NavigationPreferences } from './setting-records.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    prefSet?: (key: string, value: unknown) => void;
    applySettings?: (settings?: Record<string, unknown>) => void;
    settingsRuntime?: FullSettings;
    fullSettings?: FullSettings;
    navSettings?: NavigationPreferences;
    _pilotNameOverride?: string;
    eyeListenStart?: (reason?: string) => void;
    eyeListenStop?: () => void;
    contactsRefresh?: () => void;
  }
}

declare global {
  interface WindowEventMap {
    'kt:full-settings-changed': CustomEvent<FullSettings>;
    'kt:navigation-settings-changed': CustomEvent<NavigationPreferences>;
  }
}
