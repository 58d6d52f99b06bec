import { leaveFor } from '../browser/leave-page.ts';
import { showFailure } from '../ui/toast.ts';

/** Opens the page that a bar leads to, or stays and says so where there is no connection. */
export async function hopTo(address: string): Promise<void> {
  if (!(await leaveFor(address))) showFailure('No connection. Tap again once there is one.');
}
