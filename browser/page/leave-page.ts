import { fetchInTime } from '../fetch-in-time.ts';

const ANSWER_WITHIN_MS = 4000;

/** What the phone itself says isn't enough: a server in the same house needs no network. */
export async function isConnected(): Promise<boolean> {
  return fetchInTime('/version', { cache: 'no-store', timeoutMs: ANSWER_WITHIN_MS, turn: 'leaving' }).then(
    () => true,
    () => false,
  );
}

let lastHop = 0;
let isKept = false;

/** Something runs here that would be lost with the page. Ways that are under way end, until the function that it gives is called. */
export function keepPage(): () => void {
  isKept = true;
  lastHop += 1;
  return () => void (isKept = false);
}

/**
 * Opens another page. Without a connection it answers false: the way would end in an empty page, and guidance with it.
 * Back doesn't lead to a page that is over, such as a form that was sent. Where two listeners take the same tap, the
 * later one's page opens, however soon either learns of the connection.
 */
export async function leaveFor(address: string, { isOver = false } = {}): Promise<boolean> {
  if (isKept) return true;
  const hop = ++lastHop;
  const canLeave = await isConnected();
  if (canLeave && hop === lastHop) {
    if (isOver) location.replace(address);
    else location.href = address;
  }
  return canLeave;
}
