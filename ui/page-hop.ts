import { isConnected, leaveFor } from '../browser/leave-page.ts';
import { showFailure } from './toast.ts';

const tellWhy = () => showFailure('No connection. Tap again once there is one.');

/** Opens another page of the app, or stays and says so where there is no connection. */
export async function hopTo(address: string): Promise<void> {
  if (!(await leaveFor(address))) tellWhy();
}

/** The same for the page before: a web view doesn't keep it, and would have to load it again. */
export async function hopBack(): Promise<void> {
  if (await isConnected()) history.back();
  else tellWhy();
}
