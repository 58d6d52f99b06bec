import { startSending } from '../browser/records/send-outbox.ts';
import { showFailure, showToast } from '../ui/toast.ts';
import { resumeSos } from './sos/tries.ts';

const READ_MS = 4000;

/** Whatever a driver has changed or reported without a connection goes out from whichever page comes next. */
export function installOutbox(): void {
  startSending(({ text, isRefused }) => (isRefused ? showFailure(text) : showToast(text, { ms: READ_MS })));
  resumeSos();
}
