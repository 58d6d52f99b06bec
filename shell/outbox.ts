import { startSending } from '../browser/records/send-outbox.ts';

/** Whatever a driver has changed without a connection goes out from whichever page comes next. */
export function installOutbox(): void {
  startSending();
}
