import { deviceStore } from '../browser/storage.ts';

const SWITCHED_OFF =
  'Your browser is set not to store anything for this page, so no drives or settings can be saved. Allow cookies and site data in its settings, then open the page again.';

/** Why the phone hasn't kept something, and what helps. `full` is what a phone without room is told. */
export const whyNotKept = (full: string): string => (deviceStore.isReadable() ? full : SWITCHED_OFF);
