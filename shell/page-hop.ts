import { isConnected } from '../browser/leave-page.ts';
import { showFailure } from '../ui/toast.ts';

/** Opens the page that a bar leads to. Asks for a connection only when the phone knows of none, and stays where that is so. */
export async function hopTo(address: string): Promise<void> {
  if (navigator.onLine || (await isConnected())) location.href = address;
  else showFailure('No connection. Tap again once there is one.');
}
