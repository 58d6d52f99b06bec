import type { KTContactsSync } from './contacts/contacts-sync.ts';
import type { UnreadMessage } from './messages/read-aloud.ts';

declare module '../browser/kt2.ts' {
  interface KT2 {
    /** Lists the driver's conversations in an element; each opens by a tap. */
    messagesShow?: (element: HTMLElement) => void;
    messagesHide?: () => void;
  }
}

declare global {
  interface Window {
    /** Finds out which of the phone's contacts drive with Korvel Tambo, without telling anybody's number. */
    KTContactsSync?: typeof KTContactsSync;
    /** Reads a message to the driver, who must be driving. */
    KTEye?: {
      readMessage: (message: UnreadMessage) => void;
      readMessages: () => Promise<number>;
      /** Ends it at once; what was not heard stays new, and is read later by itself if that is only `isForNow`. */
      stopReading: (isForNow?: boolean) => void;
      skipMessage: () => void;
      /** The driver wants to talk. */
      giveWay: () => void;
      /** They hear one, or the offer to reply, or have just heard it. */
      isReading: () => boolean;
      /** They have dictated a message, and may regret it. */
      hasJustSent: () => boolean;
    };
  }
}
