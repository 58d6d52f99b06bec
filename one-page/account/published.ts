/*
 * Tells the type checker what the account screens publish on the shared KT2 object and which
 * window events they announce; nothing here exists at run time. The members are added to the KT2
 * interface by declaration merging and are optional, so code that reads them has to allow for
 * their absence until the installers have run. The event map gives listeners a typed detail.
 */
import type { TemplateResult } from 'lit-html';
import type { ContactFields } from './contact-fields.ts';
import type { ProfileRecord } from './profile-figures.ts';
import type { FullSettings, NavigationPreferences } from './setting-records.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    settings?: {
      data?: Record<string, unknown>;
      defaults?: Readonly<Record<string, unknown>>;
      init?: () => void;
      get?: (key: string) => unknown;
      set?: (key: string, value: unknown) => void;
      getRoutePrefs?: () => Record<string, unknown>;
      getDrivePrefs?: () => Record<string, unknown>;
      syncToDOM?: () => void;
      loadFromServer?: () => Promise<void>;
      saveToServer?: () => Promise<unknown>;
    };
    settingsRuntime?: FullSettings;
    fullSettings?: FullSettings;
    navSettings?: NavigationPreferences;
    /**
     * write takes anything: a value that isn't an array leaves the list empty.
     */
    profileSavedPlaces?: { read(): object[]; write(places: unknown): void; add(): void; clear(): void };
    profileSettings?: ContactFields;
    /**
     * data is null until a record has come, and may hold an older one while loaded is false.
     */
    profile?: { data?: ProfileRecord | null; loaded?: boolean; init?: () => void; load?: () => unknown };
    profileLoad?: () => unknown;
    profileRender?: (record: ProfileRecord) => void;
    getProfileSettings?: () => ContactFields;
    saveProfileSettings?: (patch: ContactFields) => ContactFields;
    getFullSettings?: () => FullSettings;
    saveFullSettings?: (patch: Partial<FullSettings>) => FullSettings;
    getNavigationPreferences?: () => NavigationPreferences;
    saveNavigationPreferences?: (patch: Partial<NavigationPreferences>) => NavigationPreferences;

    showInlinePanel?: (id: string, title: string, body: TemplateResult | string) => void;
    _openPrivacyPanel?: () => void;
    _openAccountPanel?: () => void;
    _openNotificationsPanel?: () => void;
    openSyncCenter?: () => void;
    closeSyncCenter?: () => void;
  }
}

/**
 * Needs the file to be a module, which its imports make it.
 */
declare global {
  interface WindowEventMap {
    'kt:full-settings-changed': CustomEvent<FullSettings>;
    'kt:settings-slider-change': CustomEvent<FullSettings>;
    'kt:profile-settings-changed': CustomEvent<ContactFields>;
    'kt:navigation-settings-changed': CustomEvent<NavigationPreferences>;
  }
}
