/*
 * Asks for up to 20 notices once the page is ready and then every minute, and shows a dot while
 * one of them is unread. A check without headers or without a reply leaves the dot as it was.
 */
import { byId } from '../../browser/dom.ts';
import { whenReady } from '../../browser/page/ready.ts';
import { askJson } from '../../browser/requests.ts';
import { noticeHeaders } from '../session.ts';
import { recordOf } from '../fields.ts';

const CHECK_MS = 60_000;

/** The dot on the vault button: something waits to be read. */
export function installUnreadDot(): void {
  whenReady(() => {
    void checkUnread();
    setInterval(() => void checkUnread(), CHECK_MS);
  });
}

async function checkUnread(): Promise<void> {
  const headers = noticeHeaders();
  if (!headers) return;
  const reply = await askJson('/notifications/?limit=20', { headers }).catch(() => undefined);
  const dot = byId('feedNotifDot');
  if (reply === undefined || !dot) return;
  const { notifications } = recordOf(reply);
  // A reply without a proper list counts as nothing unread.
  dot.hidden = !(Array.isArray(notifications) && notifications.some((one) => !recordOf(one).read));
}
