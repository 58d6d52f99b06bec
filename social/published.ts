import type { KTContactsSync } from './contacts/contacts-sync.ts';

declare global {
  interface Window {
    /** Finds out which of the phone's contacts drive with Korvel Tambo, without telling anybody's number. */
    KTContactsSync?: typeof KTContactsSync;
  }
}
