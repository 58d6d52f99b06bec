import type { ContactFields } from './contact-fields.ts';
import type { FullSettings, NavigationPreferences } from './setting-records.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    prefSet?: (key: string, value: unknown) => void;
    applySettings?: (settings?: Record<string, unknown>) => void;
    settingsRuntime?: FullSettings;
    fullSettings?: FullSettings;
    navSettings?: NavigationPreferences;
    _pilotNameOverride?: string;
    profileSavedPlaces?: { read(): object[]; write(places: unknown): void; add(): void; clear(): void };
    profileSettings?: ContactFields;
    getProfileSettings?: () => ContactFields;
    saveProfileSettings?: (patch: ContactFields) => ContactFields;
    eyeListenStart?: (reason?: string) => void;
    eyeListenStop?: () => void;
    contactsRefresh?: () => void;
  }
}

declare global {
  interface WindowEventMap {
    'kt:full-settings-changed': CustomEvent<FullSettings>;
    'kt:settings-slider-change': CustomEvent<FullSettings>;
    'kt:profile-settings-changed': CustomEvent<ContactFields>;
    'kt:navigation-settings-changed': CustomEvent<NavigationPreferences>;
  }
}
