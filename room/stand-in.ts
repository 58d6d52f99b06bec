/*
 * Holds three separate installers: one describes the current page by an icon and a line of text,
 * one runs a button for push notifications, and one reveals a notice when a new version is
 * announced. The last two act through the clients on `window.KRPush` and `window.KRVersionWatch`,
 * which other scripts put there.
 */
import { byId } from '../browser/dom.ts';

const ABOUT: Record<string, [icon: string, text: string] | undefined> = {
  '/profile': ['👤', "Somebody's profile"],
  '/message-center': ['💬', 'Whispers and requests'],
  '/notifications': ['📬', 'What happened while you were away'],
  '/radar': ['📡', 'People nearby'],
  '/wallet': ['👛', 'ZANTO, gifts and earnings'],
  '/post/edit': ['✍️', 'Write and pin posts'],
  '/phone-line': ['📞', 'Your own number'],
  '/korvel-clips': ['🎬', 'Clips, full screen'],
  '/mirzo-knock': ['🔔', "Let somebody know you're there"],
};

export function installAbout(): void {
  // The path must match exactly: '/wallet' finds its entry, while '/wallet/' gets the fallback.
  const [icon, text] = ABOUT[location.pathname] ?? ['🌕', 'Korvel Room'];
  byId('aboutIcon')!.textContent = icon;
  byId('aboutText')!.textContent = text;
}

/** Turns push notifications on and off with the platform's client, which shows nothing by itself. */
export async function installPushSwitch(): Promise<void> {
  const button = byId('pushSwitch')!;
  const client = window.KRPush;
  // Before the client has its worker, it takes everybody for unsubscribed.
  const { supported = false, error } = (await client?.init()) ?? {};
  // Leaves before `paint` and the click handler, so a button that starts hidden stays hidden where
  // it could do nothing.
  if (!client || !supported || error) return;
  // Asks the client each time and keeps no flag, so the label is right after a failed change, too.
  const paint = async () => {
    button.textContent = (await client.isSubscribed()) ? 'Turn notifications off' : 'Turn notifications on';
    button.hidden = false;
  };
  void paint();
  button.addEventListener('click', async () => {
    const { success, error } = await ((await client.isSubscribed()) ? client.unsubscribe() : client.subscribe());
    window.KRNav?.toast?.(success ? 'Done.' : `Not changed: ${error}`);
    await paint();
  });
}

export function installUpdateNotice(): void {
  const notice = byId('updateNotice')!;
  window.addEventListener('kr:version-update', ({ detail }) => {
    notice.hidden = false;
    // The announced version is passed on to be stored before the reload; otherwise the next page
    // would take it for new again.
    notice.addEventListener('click', () => window.KRVersionWatch?.forceReload(detail.newVersion), { once: true });
  });
}
