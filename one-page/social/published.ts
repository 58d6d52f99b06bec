/*
 * Adds to KT2 what the contacts and messaging modules provide; the members are optional, since
 * callers may run before those are installed.
 */
import type { SyncedContact } from '../../browser/phone-contacts.ts';

declare module '../../browser/kt2.ts' {
  interface KT2 {
    contactsPageOpen?: () => void;
    contactsRefresh?: () => void;
    syncContactsNow?: () => Promise<void>;
    getTrustedContacts?: () => SyncedContact[];
    findContactByName?: (name?: string) => SyncedContact | null;

    msgCenterOpen?: () => void;
    messageCenterOpen?: () => void;
    msgCenterClose?: () => void;
  }
}
