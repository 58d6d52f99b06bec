import type { KTContactsSync } from './contacts/contacts-sync.ts';
import type { UnreadMessage } from './messages/read-aloud.ts';

declare global {
  interface Window {
    /** Finds out which of the phone's contacts drive with Korvel Tambo, without telling anybody's number. */
    KTContactsSync?: typeof KTContactsSync;
    /** Reads a message to the driver, who must be driving. */
    KTEye?: { readMessage: (message: UnreadMessage) => void; readMessages: () => Promise<number> };
  }
}
