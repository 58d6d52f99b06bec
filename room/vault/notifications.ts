/*
 * Shows the signed-in person's notifications with a count of unread ones, and loads them again
 * every 30 seconds. Two variables are shared: `notifications`, which loading and marking as read
 * replace, and `selected`, which the tabs set. After either changes, `show` draws the badge and
 * the rows from them. Changing tabs therefore filters what is already here and sends no request.
 */
import { html, render } from 'lit-html';
import { byId } from '../../browser/dom.ts';
import { askJson } from '../../browser/requests.ts';
import { ageLabel } from '../../lib/ages.ts';
import { showToast } from '../../ui/toast.ts';
import { ANSWERS_WITHIN_MS } from '../patience.ts';
import { leadToSignIn, noticeHeaders } from '../session.ts';
import { webAddress } from '../web-address.ts';

interface PlatformNotification {
  type?: string;
  read?: boolean;
  url?: string;
  title?: string;
  body?: string;
  createdAt?: string;
}

const REFRESH_MS = 30_000;

/**
 * Shared by both calls. `leadToSignIn` looks at the answer's status and, on a 401 for somebody
 * signed in, forgets them and leaves the page.
 */
const asking = { mustSucceed: true, timeoutMs: ANSWERS_WITHIN_MS, onStatus: leadToSignIn };

/**
 * The keys are matched with the tabs' `data-type`. A type that is in none of these lists appears
 * under 'all' alone.
 */
const GROUPS: Record<string, string[] | undefined> = {
  messages: ['new_message', 'person_message_alert'],
  wallet: ['zanto_earned', 'zanto_sent', 'usd_stripe_earned', 'wallet_transaction', 'wallet_credit', 'wallet_debit', 'platform_fee_recorded'],
  friends: ['new_follower', 'friendship_requested', 'friendship_accepted'],
  sessions: ['session_requested', 'session_accepted', 'session_rejected', 'session_started', 'session_completed', 'session_expired'],
  // Both spellings are in use.
  posts: ['follower_post', 'friend_post', 'mirzo_received', 'mirZo_received'],
};

/** The signed-in person's notifications, in the platform's order. */
export function installNotificationCenter(): void {
  const list = byId('notifList')!;
  const badge = byId('notifUnreadBadge')!;
  const tabs = document.querySelectorAll<HTMLElement>('.notifTab');
  let notifications: PlatformNotification[] = [];
  let selected = 'all';
  // Goes into the same element as the rows, so a message replaces them and the next rows replace
  // the message.
  const say = (text: string) => void render(html`<p class="notifEmpty">${text}</p>`, list);

  for (const tab of tabs) {
    tab.addEventListener('click', () => {
      for (const one of tabs) one.classList.toggle('active', one === tab);
      selected = tab.dataset.type ?? 'all';
      show();
    });
  }
  byId('notifMarkAllRead')!.addEventListener('click', () => void markAllRead());
  say('Loading...');
  void load();
  setInterval(() => void load(), REFRESH_MS);

  async function load(): Promise<void> {
    // Built anew for each load, so a sign-in or sign-out in another tab is noticed at the next
    // refresh.
    const headers = noticeHeaders();
    if (!headers) return say('Sign in to view notifications');
    try {
      const reply = await askJson<{ notifications?: unknown } | null>('/notifications/?limit=50', { headers, ...asking });
      // An answer without an array counts as no notifications. Null entries are dropped because
      // `show` and `rowHtml` take each one apart, which would throw on null.
      notifications = Array.isArray(reply?.notifications) ? reply.notifications.filter(Boolean) : [];
      show();
    } catch {
      // The array is left as it was, so choosing a tab brings back what was loaded last.
      say('Could not load');
    }
  }

  async function markAllRead(): Promise<void> {
    try {
      await askJson('/notifications/read', { headers: noticeHeaders() ?? {}, body: { readAll: true }, ...asking });
      // Done only after the server has accepted it, which spares another load; if the call fails,
      // the rows stay unread.
      notifications = notifications.map((one) => ({ ...one, read: true }));
      show();
    } catch {
      showToast('Not marked as read. Try again.', { isWarning: true });
    }
  }

  function show(): void {
    // Counts across all the tabs, whichever is selected. A missing `read` counts as unread, as it
    // does for the row's class.
    const unread = notifications.filter(({ read }) => read !== true).length;
    badge.textContent = unread > 99 ? '99+' : String(unread);
    badge.hidden = unread === 0;
    // The default gives `includes` a text when the type is missing. A tab whose name has no group
    // matches nothing and ends in the message below.
    const shown = notifications.filter(({ type = '' }) => selected === 'all' || GROUPS[selected]?.includes(type));
    if (shown.length === 0) say('No notifications');
    else render(shown.map(rowHtml), list);
  }
}

/**
 * A click leads to '/vault' when `webAddress` gives back an empty text. A missing title gets a
 * general word, while a missing body leaves its place empty, as lit-html renders undefined as
 * nothing.
 */
const rowHtml = ({ read, url, title, body, createdAt }: PlatformNotification) => html`
  <button class="notifRow ${read === true ? 'read' : 'unread'}" @click=${() => void (location.href = webAddress(url ?? '') || '/vault')}>
    <b>${title || 'Notification'}</b><small>${ageLabel('notice', createdAt)}</small>
    <span>${body}</span>
  </button>
`;
